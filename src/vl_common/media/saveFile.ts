/** Into the device's downloads. A browser shows by itself what it saves, and nobody else hears whether it did. */
export function saveFile(file: Blob, name: string): void {
  const link = document.createElement('a');
  link.download = name;
  link.href = URL.createObjectURL(file);
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000); // the browser may ask for the place first
}
