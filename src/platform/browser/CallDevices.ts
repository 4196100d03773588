import type { CallMedia } from '../CallLine.ts';
import { Failure } from '../Failure.ts';
import { nameOfError } from '../nameOfError.ts';

/**
 * Names for errors that people can do something about. The browser's own names are not clear enough: other things than
 * calls fail with them, too.
 */
const FAILURES: Record<string, Record<CallMedia, string>> = {
  NotAllowedError: { audio: 'MicrophoneRefusedError', video: 'CallDevicesRefusedError' },
  NotFoundError: { audio: 'NoMicrophoneError', video: 'NoCallDevicesError' },
  NotReadableError: { audio: 'BusyCallDevicesError', video: 'BusyCallDevicesError' },
};

/** Camera and microphone of one call. */
export class CallDevices {
  private isClosed = false;

  private constructor(
    readonly stream: MediaStream,
    private readonly cameras: string[],
    private camera: string | undefined,
  ) {}

  static async open(media: CallMedia): Promise<CallDevices> {
    const video = media === 'video' && { facingMode: 'user' };
    const stream = await openStream({ audio: true, video });
    const [picture] = stream.getVideoTracks();
    // Browsers name the cameras only after the user has allowed one.
    const devices = picture ? await navigator.mediaDevices.enumerateDevices() : [];
    const cameras = devices.filter(({ kind }) => kind === 'videoinput');
    const ids = cameras.map(({ deviceId }) => deviceId);
    return new CallDevices(stream, ids, picture?.getSettings().deviceId);
  }

  get hasSeveralCameras(): boolean {
    return this.cameras.length > 1;
  }

  setMicrophone(isOn: boolean): void {
    for (const track of this.stream.getAudioTracks()) track.enabled = isOn;
  }

  chooseNextCamera(): void {
    const next = this.cameras.indexOf(this.camera ?? '') + 1;
    this.camera = this.cameras[next % this.cameras.length];
  }

  /**
   * Opens the camera, with a new track in the same stream. Many phones open only one camera, so the last one is closed
   * first.
   */
  async openCamera(): Promise<MediaStreamTrack | null> {
    this.closeCamera();
    const video = this.camera ? { deviceId: { exact: this.camera } } : { facingMode: 'user' };
    const [track = null] = (await openStream({ video })).getVideoTracks();
    if (track) this.stream.addTrack(track);
    if (this.isClosed) this.close(); // the call has ended meanwhile
    return track;
  }

  closeCamera(): void {
    for (const track of this.stream.getVideoTracks()) {
      track.stop();
      this.stream.removeTrack(track);
    }
  }

  close(): void {
    this.isClosed = true;
    for (const track of this.stream.getTracks()) track.stop();
  }
}

/** Asks the user, unless they have allowed it before. */
async function openStream(wanted: MediaStreamConstraints): Promise<MediaStream> {
  const { mediaDevices } = navigator as { mediaDevices?: MediaDevices };
  const media = wanted.video ? 'video' : 'audio';
  try {
    if (!mediaDevices) throw new Failure('NotFoundError', 'Calls need a page served over https');
    return await mediaDevices.getUserMedia(wanted);
  } catch (error) {
    const name = FAILURES[nameOfError(error)]?.[media];
    throw name ? new Failure(name, 'Camera or microphone stay off', { cause: error }) : error;
  }
}
