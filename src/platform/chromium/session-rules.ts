import type { Protocol } from 'devtools-protocol';
import type { SchemeRequest, SchemeResponse, ShellPermissionRules, ShellSession } from '../shell';
import type { ProtocolSession } from './protocol';

type SchemeHandler = (request: SchemeRequest) => Promise<SchemeResponse>;
type Headers = Record<string, string[]>;

/**
 * The browser's permissions, under the name by which the program knows each. What the browser asks its user
 * for and is missing here (a USB device, for one) is refused by its preferences.
 */
const permissions: Array<{
  descriptor: Protocol.Browser.PermissionDescriptor;
  permission: string;
  mediaType?: 'audio' | 'video';
}> = [
  { descriptor: { name: 'microphone' }, permission: 'media', mediaType: 'audio' },
  { descriptor: { name: 'camera' }, permission: 'media', mediaType: 'video' },
  { descriptor: { name: 'geolocation' }, permission: 'geolocation' },
  { descriptor: { name: 'clipboard-write' }, permission: 'clipboard-sanitized-write' },
  { descriptor: { name: 'clipboard-read' }, permission: 'clipboard-read' },
  { descriptor: { name: 'display-capture' }, permission: 'display-capture' },
  { descriptor: { name: 'idle-detection' }, permission: 'idle-detection' },
  { descriptor: { name: 'keyboard-lock' }, permission: 'keyboardLock' },
  { descriptor: { name: 'local-fonts' }, permission: 'local-fonts' },
  { descriptor: { name: 'midi' }, permission: 'midi' },
  { descriptor: { name: 'midi', sysex: true }, permission: 'midiSysex' },
  { descriptor: { name: 'pointer-lock' }, permission: 'pointerLock' },
  { descriptor: { name: 'storage-access' }, permission: 'storage-access' },
  { descriptor: { name: 'window-management' }, permission: 'window-management' },
];

const nothingAllowed: ShellPermissionRules = {
  request: () => false,
  check: () => false,
  device: () => false,
};

/** What the program has laid down for all its pages. */
export class SessionRules {
  private readonly schemes = new Set<string>();
  private readonly fetchable = new Set<string>();
  private readonly handlers = new Map<string, SchemeHandler>();
  private rewrite: (headers: Headers) => Headers = (headers) => headers;
  private permissionRules: ShellPermissionRules = nothingAllowed;
  private spellChecker = true;

  constructor(private readonly changed: (what: 'permissions' | 'spell-checker') => void) {}

  /** The part that the program sees. */
  readonly session: ShellSession = {
    registerScheme: (scheme, { corsEnabled, supportFetch }) => {
      this.schemes.add(scheme);
      if (corsEnabled && supportFetch) this.fetchable.add(scheme);
    },
    handleScheme: (scheme, handler) => {
      this.schemes.add(scheme);
      this.handlers.set(scheme, handler);
      return () => {
        if (this.handlers.get(scheme) === handler) this.handlers.delete(scheme);
      };
    },
    rewriteResponseHeaders: (rewrite) => {
      this.rewrite = rewrite;
    },
    setPermissionRules: (rules) => {
      this.permissionRules = rules;
      this.changed('permissions');
    },
    setSpellChecker: (enabled) => {
      this.spellChecker = enabled;
      this.changed('spell-checker');
      return 'done';
    },
    // Only the browser's own menu can add words to its dictionary.
    addToDictionary: () => 'unsupported',
  };

  get ownSchemes(): string[] {
    return [...this.schemes];
  }

  get fetchableSchemes(): string[] {
    return [...this.fetchable];
  }

  get checksSpelling(): boolean {
    return this.spellChecker;
  }

  handlerOf(scheme: string): SchemeHandler | null {
    return this.handlers.get(scheme) ?? null;
  }

  /** The headers of a page's document, by the program's rules. */
  documentHeaders(headers: Headers): Headers {
    const rewritten = this.rewrite(headers);
    return Object.fromEntries(
      Object.entries(rewritten).map(([name, values]) => [
        name,
        name.toLowerCase() === 'content-security-policy'
          ? values.map((policy) => nameAliases(policy, this.schemes))
          : values,
      ]),
    );
  }

  /** Settles every permission ahead, so that the browser never asks its user. */
  async applyPermissions(browser: ProtocolSession, pageUrl: string): Promise<void> {
    const rules = this.permissionRules;
    const isAllowed = ({ permission, mediaType }: (typeof permissions)[number]) =>
      rules.request({ permission, url: pageUrl, ...(mediaType && { mediaTypes: [mediaType] }) }) &&
      rules.check({ permission, url: pageUrl, ...(mediaType && { mediaType }) });
    await Promise.all([
      ...permissions.map((entry) => setPermission(browser, pageUrl, entry.descriptor, isAllowed(entry))),
      // For the program's own notifications; the page's end keeps them from the page.
      setPermission(browser, pageUrl, { name: 'notifications' }, true),
    ]);
  }

  /** Holds until the permissions are applied again. */
  async allowClipboard(browser: ProtocolSession, pageUrl: string): Promise<void> {
    await setPermission(browser, pageUrl, { name: 'clipboard-write' }, true);
  }
}

async function setPermission(
  browser: ProtocolSession,
  pageUrl: string,
  permission: Protocol.Browser.PermissionDescriptor,
  isAllowed: boolean,
): Promise<void> {
  const { protocol, origin } = new URL(pageUrl);
  await browser
    .send('Browser.setPermission', {
      permission,
      setting: isAllowed ? 'granted' : 'denied',
      origin: protocol === 'file:' ? 'file:///' : origin,
    })
    .catch(() => {}); // a permission that this version of the browser does not know needs no answer
}

// ------------------------------------------------------------------------------------------------- aliases

/**
 * Browsers take ranges of a medium and fetches by script only from addresses that they know. So a scheme of
 * the program's own has a second address, on a host that exists nowhere: no such request leaves the browser.
 */
export const aliasOf = (scheme: string) => `https://${scheme}.invalid/`;

/** A policy that lets a scheme of ours through lets its second address through as well. */
export function nameAliases(policy: string, schemes: Iterable<string>): string {
  const ours = new Set([...schemes].map((scheme) => `${scheme}:`));
  return policy.replace(/[^\s;]+/g, (source) =>
    ours.has(source) ? `${source} ${aliasOf(source.slice(0, -1)).slice(0, -1)}` : source,
  );
}
