import { useState } from 'react';
import type { SessionKeeper } from '../vl_common/hub/SessionKeeper.ts';
import { useApp } from '../vl_common/VLApp.ts';

/** The list of the circle in which the component was first drawn. */
export function useSessionKeeper(): SessionKeeper | undefined {
  const { hub } = useApp().client;
  const [keeper] = useState(() => hub.sessions);
  return keeper;
}
