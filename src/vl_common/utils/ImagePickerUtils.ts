/** The device's own way to choose files. */
export const ImagePickerUtils = {
  /** One picture from the album, as large as it is there. Nothing when people change their mind. */
  pickImage: (): Promise<File | undefined> => pick({}),
  /** A new photo, where the device has a camera app; elsewhere it is the album again. */
  openCamera: (): Promise<File | undefined> => pick({ capture: 'user' }),
};

function pick(options: { capture?: string }): Promise<File | undefined> {
  return new Promise((resolve) => {
    const input = Object.assign(document.createElement('input'), { type: 'file', ...options });
    input.accept = 'image/*';
    input.onchange = () => resolve(input.files?.[0]);
    input.oncancel = () => resolve(undefined);
    input.click();
  });
}
