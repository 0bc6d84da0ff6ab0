// Reads the build's configuration: the file named by ZULVO_BUILD_CONFIG, kept outside the source tree
// because it holds secrets, or the sandbox's own for a development checkout.
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const root = new URL('..', import.meta.url);

function commitOfCheckout() {
  try {
    return execFileSync('git', ['rev-parse', 'HEAD'], {
      cwd: fileURLToPath(root),
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
    }).trim();
  } catch {
    return ''; // a source archive has no history
  }
}

/** The constants that the build writes into the scripts; the page must only get `pageDefines`. */
export function readBuildDefines() {
  const file = process.env.ZULVO_BUILD_CONFIG || new URL('sandbox/build-values.json', root);
  const { secrets, ...values } = JSON.parse(readFileSync(file, 'utf8'));
  const { version } = JSON.parse(readFileSync(new URL('package.json', root), 'utf8'));
  const pageDefines = { __ZULVO_BUILD__: JSON.stringify({ version, commit: commitOfCheckout(), ...values }) };
  return { pageDefines, mainDefines: { ...pageDefines, __ZULVO_SECRETS__: JSON.stringify(secrets) } };
}
