/** Lets the browser draw, and hear what has come, before a long row of short steps goes on. */
export function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    // A timer would wait for some milliseconds each time.
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(undefined);
  });
}
