const SYMBOLS =
  'abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789!@#$%^&*()_+-=[]{}|;:,.<>?';
const LENGTH = 16;

/** For stored private keys. Every symbol is as likely as any other. */
export function generateStrongPassword(): string {
  let password = '';
  while (password.length < LENGTH) {
    const [byte = 0] = crypto.getRandomValues(new Uint8Array(1));
    // Beyond the last whole row of symbols the first ones would come more often.
    if (byte < 256 - (256 % SYMBOLS.length)) password += SYMBOLS[byte % SYMBOLS.length];
  }
  return password;
}
