/** Its shorter side gets this many pixels. A smaller picture, or one drawn by numbers, stays as it is. */
export async function reducePicture(picture: Blob, size: number): Promise<Blob> {
  if (picture.type === 'image/svg+xml') return picture;
  const whole = await createImageBitmap(picture);
  const scale = size / Math.min(whole.width, whole.height);
  if (scale >= 1) return picture;
  const canvas = new OffscreenCanvas(whole.width * scale, whole.height * scale);
  const context = canvas.getContext('2d');
  if (context) context.imageSmoothingQuality = 'high';
  context?.drawImage(whole, 0, 0, canvas.width, canvas.height);
  whole.close();
  return canvas.convertToBlob({ type: 'image/webp', quality: 0.9 });
}
