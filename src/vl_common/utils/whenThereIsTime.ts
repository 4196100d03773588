/** How long a slow phone takes to show the chats. It also pauses then, while it waits for the databases. */
const START = 1500;

/** For what is not on the screen yet, and should be there when somebody taps. Gives the function that prevents it. */
export function whenThereIsTime(run: () => void): () => void {
  let idle = 0;
  const timer = setTimeout(() => {
    idle = requestIdleCallback(run);
  }, START);
  return () => {
    clearTimeout(timer);
    cancelIdleCallback(idle);
  };
}
