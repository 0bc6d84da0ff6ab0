import { compareNatural } from '../../shared/compare-natural';

interface Version {
  numbers: number[];
  /** The name of a version before the release, such as "rc2"; empty for the release itself. */
  label: string;
}

function parseVersion(text: string): Version {
  const [core = '', label = ''] = text.trim().replace(/^v/, '').split('-');
  return { numbers: core.split('.').map((part) => Number(/^\d+/.exec(part)?.[0] ?? 0)), label };
}

/** Whether the candidate comes after the current version; 1.3.0-rc2 comes before 1.3.0. */
export function isVersionNewer(candidateText: string, currentText: string): boolean {
  const candidate = parseVersion(candidateText);
  const current = parseVersion(currentText);
  const places = Math.max(candidate.numbers.length, current.numbers.length);
  for (let place = 0; place < places; place++) {
    const difference = (candidate.numbers[place] ?? 0) - (current.numbers[place] ?? 0);
    if (difference !== 0) return difference > 0;
  }
  if (!candidate.label || !current.label) return !candidate.label && current.label !== '';
  return compareNatural(candidate.label, current.label) > 0;
}
