export { buildContentSecurityPolicy, installContentSecurityPolicy } from './content-security-policy';
export {
  isExternalUrl,
  isTrustedAppUrl,
  resolveWindowEnvironment,
  type WindowEnvironment,
} from './environment';
export { MainWindows } from './main-windows';
