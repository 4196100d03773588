import type { CallLine, Candidate, LineListener, OpenLine } from '../CallLine.ts';
import { inTime } from '../threads/inTime.ts';
import { oneAfterTheOther } from '../threads/oneAfterTheOther.ts';
import { whenNetworkChanges } from '../whenNetworkChanges.ts';
import { CallDevices } from './CallDevices.ts';

/** How long a description waits for addresses, in milliseconds. The device's own are there after ten. */
const PATIENCE = 50;
/**
 * How long it takes until the other side sees black, in milliseconds. Without this time the last picture would stay
 * there.
 */
const FADING = 200;
/** How often the line looks whether anything has come, in milliseconds. Sound comes fifty times in a second. */
const HEARTBEAT = 1000;

const states: Partial<Record<RTCPeerConnectionState, 'connected' | 'interrupted' | 'lost'>> = {
  connected: 'connected',
  disconnected: 'interrupted',
  failed: 'lost',
};

export function browserLines(configuration: RTCConfiguration = {}): OpenLine {
  return async (media, iceServers, listener) => {
    // Before the camera opens: some browsers are set to make no connection.
    const connection = new RTCPeerConnection({
      bundlePolicy: 'max-bundle',
      iceServers: iceServers.filter(isUsable),
      ...configuration,
    });
    try {
      return new BrowserLine(connection, await CallDevices.open(media), listener);
    } catch (error) {
      connection.close();
      throw error;
    }
  };
}

class BrowserLine implements CallLine {
  private isDescribed = false;
  private isCaller = true;
  private received = 0;
  private readonly heartbeat = setInterval(() => void this.lookForNews(), HEARTBEAT);
  private readonly leaveNetwork = whenNetworkChanges(() => this.renew());
  private readonly picture: RTCRtpSender | undefined;
  private readonly inTurn = oneAfterTheOther();

  constructor(
    private readonly connection: RTCPeerConnection,
    private readonly devices: CallDevices,
    private readonly listener: LineListener,
  ) {
    connection.onicecandidate = ({ candidate }) => {
      // Browsers call by TCP, but none answers.
      if (!candidate || candidate.protocol === 'tcp') return;
      if (this.isDescribed) listener.candidateFound(candidate.toJSON());
    };
    connection.ontrack = ({ streams: [stream] }) => stream && listener.streamCame(stream);
    connection.onconnectionstatechange = () => {
      const state = states[connection.connectionState];
      if (state) listener.stateChanged(state);
      if (state === 'interrupted') this.renew();
      if (state === 'connected') this.noticeEnd();
    };
    connection.onnegotiationneeded = () => {
      if (this.isDescribed) this.describeAnew().catch(console.error);
    };
    const { stream } = devices;
    const senders = stream.getTracks().map((track) => connection.addTrack(track, stream));
    this.picture = senders.find(({ track }) => track?.kind === 'video');
  }

  get ownStream(): MediaStream {
    return this.devices.stream;
  }

  get hasSeveralCameras(): boolean {
    return this.devices.hasSeveralCameras;
  }

  async describe(): Promise<string> {
    const { connection } = this;
    const areAllFound = new Promise<void>((resolve) => {
      connection.onicegatheringstatechange = () =>
        connection.iceGatheringState === 'complete' && resolve();
    });
    await connection.setLocalDescription();
    await inTime(areAllFound, PATIENCE);
    this.isDescribed = true;
    return connection.localDescription?.sdp ?? '';
  }

  async meet(sdp: string): Promise<void> {
    this.isCaller = this.isDescribed;
    await this.connection.setRemoteDescription({ type: this.isCaller ? 'answer' : 'offer', sdp });
  }

  async addCandidate({ type, sdp, ...candidate }: Candidate): Promise<void> {
    const { connection } = this;
    if (!type) return connection.addIceCandidate(candidate);
    if (!sdp) return this.renew();
    await connection.setRemoteDescription({ type, sdp });
    if (type === 'offer') await this.describeAnew();
  }

  setMicrophone(isOn: boolean): void {
    this.devices.setMicrophone(isOn);
  }

  setCamera(isOn: boolean): Promise<void> {
    return this.change(async (picture) => {
      if (isOn) return this.showCamera(picture);
      if (picture.track) picture.track.enabled = false;
      await new Promise((resolve) => setTimeout(resolve, FADING));
      // Firefox would send the last picture again each second. The camera closes in any case.
      await setSending(picture, false).catch(console.error);
      this.devices.closeCamera();
      await picture.replaceTrack(null);
    });
  }

  switchCamera(): Promise<void> {
    return this.change(async (picture) => {
      this.devices.chooseNextCamera();
      if (picture.track) await this.showCamera(picture);
    });
  }

  private async showCamera(picture: RTCRtpSender): Promise<void> {
    await picture.replaceTrack(await this.devices.openCamera());
    await setSending(picture, true);
  }

  /**
   * Runs one change of the picture after the other. Does nothing in calls without a picture, and ignores failures after
   * the end of the call.
   */
  private change(run: (picture: RTCRtpSender) => Promise<void>): Promise<void> {
    const isOver = () => this.connection.signalingState === 'closed';
    return this.inTurn(async () => {
      if (!this.picture || isOver()) return;
      await run(this.picture).catch((error) => {
        if (!isOver()) throw error;
      });
    });
  }

  /**
   * Looks for a new way to the other device. Only the caller makes offers, so that two never cross: the other side asks
   * for one.
   */
  private renew(): void {
    const { connection, isCaller, listener } = this;
    if (!isCaller) listener.candidateFound({ type: 'offer' });
    else if (connection.signalingState === 'stable') connection.restartIce();
  }

  /** A browser says goodbye when the other side closes the line or its page. Without that, looking for it takes long. */
  private noticeEnd(): void {
    const [transport] = this.connection.getSenders().map((sender) => sender.transport);
    if (!transport) return;
    transport.onstatechange = () => {
      if (transport.state === 'closed') this.listener.stateChanged('lost');
    };
  }

  private async lookForNews(): Promise<void> {
    const { connection, listener, received } = this;
    if (connection.connectionState !== 'connected') return;
    const stats = [...(await connection.getStats()).values()];
    const streams = stats.filter(({ type }) => type === 'inbound-rtp');
    this.received = streams.reduce((sum, { packetsReceived }) => sum + packetsReceived, 0);
    if (received) listener.flowChanged(this.received !== received);
  }

  private async describeAnew(): Promise<void> {
    const { connection, listener } = this;
    await connection.setLocalDescription();
    if (connection.localDescription) listener.candidateFound(connection.localDescription.toJSON());
  }

  close(): void {
    this.leaveNetwork();
    clearInterval(this.heartbeat);
    this.devices.close();
    this.connection.close();
  }
}

async function setSending(sender: RTCRtpSender, active: boolean): Promise<void> {
  const parameters = sender.getParameters();
  const encodings = parameters.encodings.map((encoding) => ({ ...encoding, active }));
  await sender.setParameters({ ...parameters, encodings });
}

/** One server that the browser does not understand would make every call fail. */
function isUsable(server: RTCIceServer): boolean {
  try {
    new RTCPeerConnection({ iceServers: [server] }).close();
    return true;
  } catch {
    return false;
  }
}
