import { type ComponentType, lazy } from 'react';
import { throughGaps } from '../../platform/throughGaps.ts';

/**
 * Returns a component that is loaded when it is first drawn. If the network is gone it comes later: to fail would empty
 * the whole page.
 */
export function loadedLater<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  return lazy(async () => ({
    default: await throughGaps(load, { patience: Number.POSITIVE_INFINITY }),
  }));
}
