/** What the buttons of the login page lead to, in one part of the built app. */
export { AccountKeyLoginPage } from './AccountKeyLoginPage.tsx';
export { loginWithSigner } from './loginWithSigner.ts';
export { ProfileSetupPage } from './ProfileSetupPage.tsx';
