const SYMBOLS =
  'abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789!@#$%^&*()_+-=[]{}|;:,.<>?';
const LENGTH = 16;

/** Returns a password for a stored private key. Every symbol is as likely as any other. */
export function generateStrongPassword(): string {
  let password = '';
  while (password.length < LENGTH) {
    const [byte = 0] = crypto.getRandomValues(new Uint8Array(1));
    // Larger bytes are left out: with them the first symbols would come more often.
    if (byte < 256 - (256 % SYMBOLS.length)) password += SYMBOLS[byte % SYMBOLS.length];
  }
  return password;
}
