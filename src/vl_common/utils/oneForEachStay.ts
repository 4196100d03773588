import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';

/** Returns a function that makes an object when a stay in a circle first needs it, and returns the same one from then on. */
export function oneForEachStay<Made extends object, Needs extends unknown[]>(
  make: (core: ChatCoreManager, ...needs: Needs) => Made,
): (core: ChatCoreManager, ...needs: Needs) => Made {
  const made = new WeakMap<ChatCoreManager, Made>();
  return (core, ...needs) => {
    const one = made.get(core) ?? make(core, ...needs);
    made.set(core, one);
    return one;
  };
}
