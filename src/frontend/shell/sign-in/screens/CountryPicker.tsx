/*
 * Lets the user choose a country calling code from a searchable menu. `CountryPicker` owns only
 * whether the menu is open; the selected country belongs to its parent, which hears of a choice
 * through `onSelect`. `CountryMenu` is mounted only while open, so its search text and highlighted
 * row start afresh each time. Focus stays in the search field while arrow keys or the pointer move
 * the highlight, and `useMenuPlacement` fits the menu into the window above or below the picker.
 */
import {
  type CSSProperties,
  type KeyboardEvent,
  type RefObject,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { CaretDown, Check } from '../../../foundation/icons';
import { focusFirst, SearchBar } from '../../../foundation/ui';
import styles from './CountryPicker.module.css';
import { COUNTRY_CALLING_CODES, type Country, rankCountryMatches } from './countries';

/**
 * Kept free between the menu and the edge of the window.
 */
const EDGE_SPACE_PX = 24;
/** With less space below, the menu opens upwards if there is more space above. */
const ROOM_WANTED_PX = 160;
/**
 * Wins over the measured space: in a very low window the menu keeps this height, even if it then
 * reaches past the edge.
 */
const MIN_HEIGHT_PX = 120;
const MAX_HEIGHT_PX = 260;

interface CountryPickerProps {
  selected: Country;
  disabled: boolean;
  onSelect(country: Country): void;
}

/** The calling code before the phone number. Its menu is as wide as the nearest positioned ancestor. */
export function CountryPicker({ selected, disabled, onSelect }: CountryPickerProps) {
  const picker = useRef<HTMLDivElement>(null);
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);

  // The document has these listeners only while the menu is open.
  useEffect(() => {
    if (!isOpen) return;
    // The toggle button lies inside `picker`, so pressing it does not close the menu here. If it
    // did, the click that follows would open the menu again.
    const closeIfOutside = ({ target }: Event) => {
      if (!picker.current?.contains(target as Node)) setIsOpen(false);
    };
    const closeOnEscape = ({ key }: globalThis.KeyboardEvent) => {
      if (key !== 'Escape') return;
      setIsOpen(false);
      // The focused search field disappears with the menu, so the focus goes back to the button
      // that opened it.
      focusFirst([button.current!]);
    };
    // One abort removes all three listeners, on closing as well as on unmounting.
    const listening = new AbortController();
    const { signal } = listening;
    document.addEventListener('pointerdown', closeIfOutside, { signal });
    // Closes the menu when the focus leaves by keyboard, where there is no pointer event.
    document.addEventListener('focusin', closeIfOutside, { signal });
    document.addEventListener('keydown', closeOnEscape, { signal });
    return () => listening.abort();
  }, [isOpen]);

  return (
    <div ref={picker}>
      <button
        ref={button}
        type="button"
        className={styles.button}
        aria-label="Country calling code"
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        disabled={disabled}
        onClick={() => setIsOpen(!isOpen)}
      >
        <span>
          {selected.callingCode}&nbsp;<span className={styles.region}>{selected.iso2}</span>
        </span>
        <CaretDown size={14} />
      </button>
      {isOpen && (
        <CountryMenu
          anchor={picker}
          selected={selected}
          onChoose={(country) => {
            setIsOpen(false);
            onSelect(country);
          }}
        />
      )}
    </div>
  );
}

interface CountryMenuProps {
  anchor: RefObject<HTMLElement | null>;
  selected: Country;
  onChoose(country: Country): void;
}

function CountryMenu({ anchor, selected, onChoose }: CountryMenuProps) {
  const listId = useId();
  const placement = useMenuPlacement(anchor);
  const [search, setSearch] = useState('');
  // Compares by identity, so `selected` must be an object from `COUNTRY_CALLING_CODES` for its row
  // to start highlighted.
  const [activeIndex, setActiveIndex] = useState(() => COUNTRY_CALLING_CODES.indexOf(selected));
  const matches = rankCountryMatches(search);
  // Undefined when nothing matches; then there is no active descendant and Enter chooses nothing.
  const active = matches[activeIndex];
  const rowId = ({ iso2 }: Country) => `${listId}-${iso2}`;
  const activeId = active && rowId(active);

  // The highlighted row never has the focus, so the browser does not scroll to it by itself.
  // `nearest` leaves the list alone if the row is already in view.
  useEffect(() => {
    if (activeId) document.getElementById(activeId)?.scrollIntoView({ block: 'nearest' });
  }, [activeId]);

  function handleKey(event: KeyboardEvent): void {
    // Other keys give undefined and keep their normal effect in the search field.
    const step = { ArrowDown: 1, ArrowUp: -1, Enter: 0 }[event.key];
    if (step === undefined) return;
    // Keeps the arrows from moving the caret and Enter from submitting a surrounding form, also
    // when there are no matches.
    event.preventDefault();
    if (!active) return;
    // Adding the length before the remainder wraps in both directions. With 5 matches, up from row
    // 0 gives (0 - 1 + 5) % 5 = 4, and down from row 4 gives (4 + 1 + 5) % 5 = 0.
    if (step === 0) onChoose(active);
    else setActiveIndex((activeIndex + step + matches.length) % matches.length);
  }

  return (
    <div className={styles.menu} style={placement}>
      <SearchBar
        autoFocus
        fullWidth
        className={styles.search}
        role="combobox"
        aria-label="Search countries"
        aria-expanded
        aria-controls={listId}
        aria-activedescendant={activeId}
        placeholder="Search country or code"
        value={search}
        onSearch={(text) => {
          setSearch(text);
          // The old index would point to an unrelated row in the new matches, or past their end.
          // Row 0 is the best-ranked match, ready for Enter.
          setActiveIndex(0);
        }}
        onKeyDown={handleKey}
      />
      <div id={listId} className={styles.list} role="listbox" aria-label="Country calling code">
        {matches.map((country, index) => (
          <button
            key={country.iso2}
            id={rowId(country)}
            type="button"
            role="option"
            tabIndex={-1}
            className={styles.row}
            aria-selected={country === selected}
            data-active={country === active}
            onPointerMove={() => setActiveIndex(index)}
            onClick={() => onChoose(country)}
          >
            <span className={styles.code}>{country.callingCode}</span>
            <span className={styles.name}>{country.name}</span>
            {country === selected && <Check size={14} />}
            <span className={styles.region}>{country.iso2}</span>
          </button>
        ))}
      </div>
      {matches.length === 0 && (
        <p className={styles.empty} role="status">
          No countries found
        </p>
      )}
    </div>
  );
}

/**
 * Measures the space around the anchor and returns the side and height of the menu, again after
 * each resize of the window. The layout effect runs before the browser paints, so the provisional
 * placement is not seen.
 */
function useMenuPlacement(anchor: RefObject<HTMLElement | null>): CSSProperties {
  const [placement, setPlacement] = useState<CSSProperties>({ top: '100%', maxHeight: MIN_HEIGHT_PX });
  useLayoutEffect(() => {
    const place = () => {
      const box = anchor.current?.getBoundingClientRect();
      if (!box) return;
      const below = window.innerHeight - box.bottom - EDGE_SPACE_PX;
      const above = box.top - EDGE_SPACE_PX;
      // Opening upwards needs both conditions. In a window 700 high with a picker from 550 to 600,
      // `below` is 76 and `above` is 526, so the menu opens upwards, with its height capped at
      // 260. With 200 below, it opens downwards and is 200 high.
      const opensUpwards = below < ROOM_WANTED_PX && above > below;
      const maxHeight = Math.min(MAX_HEIGHT_PX, Math.max(MIN_HEIGHT_PX, opensUpwards ? above : below));
      // Replaces the whole style, so `top` and `bottom` are never set together after a change of
      // side.
      setPlacement({ [opensUpwards ? 'bottom' : 'top']: '100%', maxHeight });
    };
    place();
    window.addEventListener('resize', place);
    return () => window.removeEventListener('resize', place);
  }, [anchor]);
  return placement;
}
