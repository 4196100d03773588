type Camera = 'user' | 'environment';

/** The device's own way to choose files. None when people change their mind. */
export const ImagePickerUtils = {
  /** One picture from the album, as large as it is there. */
  pickImage: async (): Promise<File | undefined> => (await pick({}))[0],
  /** As many as people like, in the order in which the album gives them. */
  pickImages: (): Promise<File[]> => pick({ multiple: true }),
  /** A new photo, where the device has a camera app; elsewhere it is the album again. */
  openCamera: async (capture: Camera = 'user'): Promise<File | undefined> =>
    (await pick({ capture }))[0],
};

function pick(options: { capture?: Camera; multiple?: boolean }): Promise<File[]> {
  return new Promise((resolve) => {
    const input = Object.assign(document.createElement('input'), { type: 'file', ...options });
    input.accept = 'image/*';
    input.onchange = () => resolve([...(input.files ?? [])]);
    input.oncancel = () => resolve([]);
    input.click();
  });
}
