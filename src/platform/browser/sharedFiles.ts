/** The cache in which `serviceWorker.js` keeps what another app hands over. */
const CACHE = 'shared';

export const sharedFiles = {
  /** Returns the files that were just handed over, if this is their path. */
  async read(path: string): Promise<File[]> {
    const kept = await (await caches.open(CACHE)).match(`/${CACHE}/${encodeURIComponent(path)}`);
    const form = await kept?.formData();
    return (form?.getAll('photo') ?? []).filter((value) => value instanceof File);
  },

  async forget(): Promise<void> {
    await caches.delete(CACHE);
  },
};
