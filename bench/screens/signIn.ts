import type { VLApp } from '../../src/vl_common/VLApp.ts';

/** Signs somebody new in, and joins the circle of that relay. */
export async function signIn({ client: { login } }: VLApp, relay: string) {
  const { generate64RandomHexChars } = await import('../../src/nostr/Keychain.ts');
  await login.loginWithPrivateKey(generate64RandomHexChars());
  await login.joinCircle(relay);
  const { core } = login.state.value;
  if (!core) throw new Error('Not in a circle');
  return core;
}
