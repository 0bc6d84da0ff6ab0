/** Signing in: Telegram's authorisation, the Zulvo account, and the link between them. */
export { SignInFlow } from './SignInFlow';
