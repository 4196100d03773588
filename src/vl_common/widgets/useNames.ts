import { createContext, useContext, useState } from 'react';
import type { Names } from '../hub/Names.ts';
import { useApp } from '../VLApp.ts';

/** Provides names for rows that are shown before there is a core. */
export const NamesContext = createContext<Names | undefined>(undefined);

/** Returns the names in the circle in which the component was first drawn, or those of a `NamesContext` around it. */
export function useNames(): Names {
  const { login } = useApp().client;
  const [core] = useState(() => login.state.value.core);
  const names = useContext(NamesContext) ?? core;
  if (!names) throw new Error('Nobody knows the names of people outside of a circle');
  return names;
}
