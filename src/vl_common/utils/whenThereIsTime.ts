import { whenIdle } from '../../platform/whenIdle.ts';

/** How long a slow phone takes to show the chats. It also pauses then, while it waits for the databases. */
const START = 1500;

/** For what is not on the screen yet, and should be there when somebody taps. Gives the function that prevents it. */
export function whenThereIsTime(run: () => void): () => void {
  let prevent = () => clearTimeout(timer);
  const timer = setTimeout(() => {
    prevent = whenIdle(run);
  }, START);
  return () => prevent();
}
