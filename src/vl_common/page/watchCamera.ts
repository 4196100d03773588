import { Failure } from '../../platform/Failure.ts';

const PERIOD = 250;

/** Browsers use these names for errors of all kinds, so for the camera they are translated. */
const NAMES: Record<string, string> = {
  NotAllowedError: 'CameraRefusedError',
  NotFoundError: 'NoCameraError',
  NotReadableError: 'BusyCameraError',
};

/** Shows the picture of the phone's back camera and looks for a code in it. The returned function ends it. */
export function watchCamera(
  video: HTMLVideoElement,
  read: (picture: ImageBitmap) => Promise<string | undefined>,
  found: (code: string) => void,
  failed: (error: Error) => void,
): () => void {
  const ending = new AbortController();
  const { signal } = ending;

  async function open(): Promise<void> {
    const { mediaDevices } = navigator as { mediaDevices?: MediaDevices };
    if (!mediaDevices)
      throw new Failure('NoCameraError', 'The camera needs a page served over https');
    const stream = await mediaDevices.getUserMedia({
      video: { facingMode: 'environment', width: { ideal: 1920 }, height: { ideal: 1080 } },
    });
    const stop = () => {
      for (const track of stream.getTracks()) track.stop();
    };
    signal.addEventListener('abort', stop);
    if (signal.aborted) return stop();
    video.srcObject = stream;
    await video.play();
  }

  async function look(): Promise<void> {
    while (!signal.aborted) {
      const code = await read(await createImageBitmap(video));
      if (signal.aborted) return;
      if (code) return found(code);
      await new Promise((resolve) => setTimeout(resolve, PERIOD));
    }
  }

  open()
    .then(look)
    .catch((error: Error) => {
      const name = NAMES[error.name];
      if (!signal.aborted)
        failed(name ? new Failure(name, 'The camera shows nothing', { cause: error }) : error);
    });
  return () => ending.abort();
}
