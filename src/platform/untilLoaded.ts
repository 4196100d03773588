/** In milliseconds. */
const PAUSE = 2000;

/** Loads a part of the app. While the network is gone it tries again: for 20 seconds, if nothing else is said. */
export async function untilLoaded<Part>(load: () => Promise<Part>, tries = 10): Promise<Part> {
  try {
    return await load();
  } catch (error) {
    if (tries <= 1) throw error;
  }
  await new Promise((resolve) => setTimeout(resolve, PAUSE));
  return untilLoaded(load, tries - 1);
}
