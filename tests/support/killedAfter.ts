import type { Host } from '../../src/app/Host.ts';
import { withResolvers } from '../../src/platform/threads/withResolvers.ts';

/**
 * The same device for an app whose process ends after so many steps, or with `kill`: nothing that it begins then has an
 * effect.
 */
export function killedAfter(
  steps: number,
  device: Host,
): { host: Host; isDead: Promise<void>; kill: () => void } {
  let left = steps;
  const { promise: isDead, resolve: die } = withResolvers();
  const mortal = <Part extends object>(part: Part): Part =>
    new Proxy(part, {
      get(target, name) {
        const value: unknown = Reflect.get(target, name);
        return typeof value === 'function' ? mortal(value) : value;
      },
      async apply(target, self, values) {
        if (left-- <= 0) {
          die();
          return new Promise(() => {});
        }
        const answer = await Reflect.apply(target as () => unknown, self, values);
        return typeof answer === 'function' ? mortal(answer) : answer;
      },
    });
  const { preferences, secureStore, storage } = device;
  const host = {
    ...device,
    storage: mortal(storage),
    secureStore: mortal(secureStore),
    preferences: { ...preferences, set: mortal(preferences).set },
  };
  const kill = () => {
    left = 0;
  };
  return { host, isDead, kill };
}
