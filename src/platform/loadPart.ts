/** Only a new start of the app helps. */
export class LostPartError extends Error {
  override name = 'LostPartError';
}

/**
 * Loads a part of the app. Firefox never asks again for a file that it has missed once, also when the network is back:
 * then this fails with LostPartError.
 */
export async function loadPart<Part>(load: () => Promise<Part>): Promise<Part> {
  try {
    return await load();
  } catch (error) {
    if (!(await isServerThere())) throw error;
  }
  return load().catch((cause) => {
    throw new LostPartError('The browser does not load this part of the app again', { cause });
  });
}

/** The service worker's own file is the only one that it never answers for itself. */
function isServerThere(): Promise<boolean> {
  return fetch('/serviceWorker.js', { method: 'HEAD', cache: 'no-store' }).then(
    ({ ok }) => ok,
    () => false,
  );
}
