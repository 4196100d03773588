/** Saves a file in the device's downloads. The browser shows it, and does not tell the app whether it worked. */
export function saveFile(file: Blob, name: string): void {
  const link = document.createElement('a');
  link.download = name;
  link.href = URL.createObjectURL(file);
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000); // the browser may ask for the place first
}
