/** `Promise.withResolvers`, which Node 20 and older browsers lack: a promise, and what keeps it. */
export function withResolvers(): { promise: Promise<void>; resolve: () => void } {
  let resolve = () => {};
  const promise = new Promise<void>((keep) => {
    resolve = keep;
  });
  return { promise, resolve };
}
