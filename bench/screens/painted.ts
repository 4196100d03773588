/** Resolves after the next frame has been drawn. */
export function painted(): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => resolve();
      port2.postMessage(0);
    });
  });
}

/** Resolves when something like that is on the screen. */
export async function shown(selector: string): Promise<Element> {
  for (;;) {
    const element = document.querySelector(selector);
    await painted();
    if (element) return element;
  }
}

/** As soon as there is such a button. Answers when that was. */
export async function tap(label: string): Promise<number> {
  for (;;) {
    const buttons = [...document.querySelectorAll('button')];
    const button = buttons.findLast(({ textContent }) => textContent?.trim() === label);
    if (button) {
      const time = performance.now();
      button.click();
      return time;
    }
    await painted();
  }
}

/** How long each frame took, in milliseconds, as long as `draw` wants another one. */
export async function frames(draw: () => boolean): Promise<number[]> {
  const times: number[] = [];
  const nextFrame = () => new Promise<number>(requestAnimationFrame);
  let last = await nextFrame();
  while (draw()) {
    const now = await nextFrame();
    times.push(now - last);
    last = now;
  }
  return times;
}

/** Until what follows has come to rest. */
export async function rest(): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, 600));
}
