/** What the buttons of the login page lead to, in one part of the built app. */
export { AccountKeyLoginPage } from './AccountKeyLoginPage.tsx';
export { loginWithSigner } from './loginWithSigner.tsx';
export { ProfileSetupPage } from './ProfileSetupPage.tsx';
