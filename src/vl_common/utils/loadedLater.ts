import { type ComponentType, lazy } from 'react';
import { untilLoaded } from '../../platform/untilLoaded.ts';

/**
 * Returns a component that is loaded when it is first drawn. If the network is gone it comes later: to fail would empty
 * the whole page.
 */
export function loadedLater<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  return lazy(async () => ({ default: await untilLoaded(load, Number.POSITIVE_INFINITY) }));
}
