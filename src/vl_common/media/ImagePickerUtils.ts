type Camera = 'user' | 'environment';

/** Opens the device's own dialog for choosing files. The result is empty when people cancel it. */
export const ImagePickerUtils = {
  /** One picture from the album, as large as it is there. */
  pickImage: async (): Promise<File | undefined> => (await pick({}))[0],
  /** As many as people like, in the order in which the album gives them. */
  pickImages: (): Promise<File[]> => pick({ multiple: true }),
  pickVideos: (): Promise<File[]> => pick({ multiple: true, accept: 'video/*' }),
  /** A new photo, where the device has a camera app; elsewhere it is the album again. */
  openCamera: async (capture: Camera = 'user'): Promise<File | undefined> =>
    (await pick({ capture }))[0],
};

interface Options {
  accept?: string;
  capture?: Camera;
  multiple?: boolean;
}

function pick({ accept = 'image/*', ...options }: Options): Promise<File[]> {
  return new Promise((resolve) => {
    const input = Object.assign(document.createElement('input'), {
      type: 'file',
      accept,
      hidden: true,
      ...options,
    });
    const end = () => {
      input.remove();
      resolve([...(input.files ?? [])]);
    };
    input.onchange = end;
    input.oncancel = end;
    document.body.append(input); // or an iPhone may not tell what was chosen
    input.click();
  });
}
