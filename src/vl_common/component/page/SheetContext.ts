import { createContext } from 'react';

/** Whether the component's page is the first of a sheet. */
export const SheetContext = createContext(false);
