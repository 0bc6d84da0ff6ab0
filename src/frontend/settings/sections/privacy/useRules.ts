/*
 * Reads one setting's rules and pushes later updates into the same reading, passing over those for
 * other settings, so that open views follow without asking again.
 */
import { useTelegramUpdate } from '../../../telegram/data';
import { useReading } from '../common/reading';
import type { PrivacyKey } from './privacyRules';
import { readRules } from './requests';

/** The rules of a privacy setting, including changes made elsewhere. */
export function useRules(key: PrivacyKey) {
  const reading = useReading(`getUserPrivacySettingRules ${key} failed`, () => readRules(key));
  useTelegramUpdate('updateUserPrivacySettingRules', 'all', ({ setting, rules }) => {
    if (setting._ === key) reading.push(rules);
  });
  return reading;
}
