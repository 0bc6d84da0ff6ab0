// The script that a window runs before its page.
import type { ShellPageEnd } from '../../platform/page-end';
import { exposeBridge } from './bridge';

declare const shellPageEnd: ShellPageEnd;

exposeBridge(shellPageEnd);
