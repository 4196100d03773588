import { createContext } from 'react';

/** Closes the page that the component lies on. The navigator provides it; the first page has none. */
export const ClosePageContext = createContext<((result?: unknown) => void) | undefined>(undefined);
