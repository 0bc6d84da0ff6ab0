import { getCountries, getCountryCallingCode } from 'libphonenumber-js/min';
import numberingPlan from 'libphonenumber-js/min/metadata';
import { foldText } from '../../../../shared/fold';
import { digitsOf } from '../authorizationStates';

export interface Country {
  /** The two-letter region code in capitals. */
  iso2: string;
  name: string;
  /** Including the plus sign. */
  callingCode: string;
}

const FIRST_REGION = 'US';
const regionNames = new Intl.DisplayNames(['en'], { type: 'region' });

/** The United States, then every other region by name. */
export const COUNTRY_CALLING_CODES: readonly Country[] = getCountries()
  .map((iso2) => ({
    iso2,
    name: regionNames.of(iso2) ?? iso2,
    callingCode: `+${getCountryCallingCode(iso2)}`,
  }))
  .sort(
    (a, b) =>
      Number(b.iso2 === FIRST_REGION) - Number(a.iso2 === FIRST_REGION) || a.name.localeCompare(b.name),
  );

function countryByIso(iso2: string): Country {
  const country = COUNTRY_CALLING_CODES.find((entry) => entry.iso2 === iso2) ?? COUNTRY_CALLING_CODES[0];
  if (!country) throw new Error('Country calling code metadata is unavailable.');
  return country;
}

export const defaultCountry = countryByIso(FIRST_REGION);

/**
 * The country whose calling code an international number starts with; the largest one if several share it.
 */
export function countryOfNumber(digits: string): Country | undefined {
  const regions = [1, 2, 3].flatMap(
    (length) => numberingPlan.country_calling_codes[digits.slice(0, length)] ?? [],
  );
  return COUNTRY_CALLING_CODES.find(({ iso2 }) => iso2 === regions[0]);
}

/** What people call a country whose region code is another. */
const abbreviations: Readonly<Record<string, string>> = { uk: 'gb', usa: 'us', uae: 'ae' };

/** The ways in which a query can match a country, best first. */
const matchClasses: ReadonlyArray<(query: string, name: string, iso2: string) => boolean> = [
  (query, _name, iso2) => iso2 === (abbreviations[query] ?? query),
  (query, name) => name.startsWith(query),
  (query, name) => name.split(/[\s,()'-]+/).some((word) => word.startsWith(query)),
  (query, name) => name.includes(query),
];

/** The countries that match a name, a region code or a calling code, best matches first. */
export function rankCountryMatches(text: string, countries = COUNTRY_CALLING_CODES): readonly Country[] {
  const query = foldText(text.trim());
  if (!query) return countries;
  const digits = /^\+?\p{Nd}+$/u.test(query) && digitsOf(query);
  if (digits) return countries.filter(({ callingCode }) => callingCode.startsWith(`+${digits}`));
  return countries
    .map((country) => {
      const name = foldText(country.name);
      return {
        country,
        rank: matchClasses.findIndex((matches) => matches(query, name, country.iso2.toLowerCase())),
      };
    })
    .filter(({ rank }) => rank >= 0)
    .sort((a, b) => a.rank - b.rank)
    .map(({ country }) => country);
}
