import { type ComponentType, lazy } from 'react';

/** In milliseconds. */
const PAUSE = 2000;

/**
 * Returns a component that is loaded when it is first drawn. If the network is gone it comes later: to fail would empty
 * the whole page.
 */
export function loadedLater<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  return lazy(async () => {
    for (;;) {
      try {
        return { default: await load() };
      } catch (error) {
        console.error(error);
        await new Promise((resolve) => setTimeout(resolve, PAUSE));
      }
    }
  });
}
