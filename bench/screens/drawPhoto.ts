/** Returns a photo that looks different each time, and takes as long to read as one from a camera. */
export async function drawPhoto(width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('Nothing to draw on');
  for (let i = 0; i < 300; i++) {
    context.fillStyle = `hsl(${Math.random() * 360} 60% ${Math.random() * 100}%)`;
    const [x, y, radius] = [Math.random() * width, Math.random() * height, Math.random() * 0.1];
    context.beginPath();
    context.arc(x, y, radius * width, 0, 7);
    context.fill();
  }
  return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 });
}
