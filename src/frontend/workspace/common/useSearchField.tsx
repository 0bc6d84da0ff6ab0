/*
 * Holds the typed text in state and gives the caller a ready search bar together with a query that
 * lags behind the typing.
 */
import { type ReactNode, useState } from 'react';
import { useDebouncedValue } from '../../foundation/kit';
import { SearchBar } from '../../foundation/ui';

const SEARCH_DELAY_MS = 300;

/** A tab's search field, and the debounced query, trimmed. */
export function useSearchField(placeholder: string): { field: ReactNode; query: string } {
  const [text, setText] = useState('');
  // Trimming happens after the delay, and only the query is trimmed: the field keeps the spaces
  // the user typed.
  const query = useDebouncedValue(text, SEARCH_DELAY_MS).trim();
  const field = (
    <SearchBar
      fullWidth
      showClearButton
      aria-label={placeholder}
      placeholder={placeholder}
      value={text}
      onSearch={setText}
      onClear={() => setText('')}
    />
  );
  return { field, query };
}
