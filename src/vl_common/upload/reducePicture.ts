/** See `AlgorithmTasks`. */
export async function reducePicture(picture: Blob, size: number): Promise<Blob> {
  const whole = await createImageBitmap(picture);
  const isSmall = Math.min(whole.width, whole.height) <= size;
  return isSmall ? picture : redrawPicture(whole, size);
}

/** Only what can be seen: files of photos also tell where and when they were taken. */
export async function redrawPicture(whole: ImageBitmap, size: number): Promise<Blob> {
  const scale = Math.min(1, size / Math.min(whole.width, whole.height));
  const canvas = new OffscreenCanvas(whole.width * scale, whole.height * scale);
  const context = canvas.getContext('2d');
  if (context) context.imageSmoothingQuality = 'high';
  context?.drawImage(whole, 0, 0, canvas.width, canvas.height);
  whole.close();
  return canvas.convertToBlob({ type: 'image/webp', quality: 0.9 });
}
