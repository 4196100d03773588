/** An address of a device; or, once the network has changed, a new description. Without `sdp` it asks for one. */
export type Candidate = RTCIceCandidateInit & Partial<RTCSessionDescriptionInit>;

export type CallMedia = 'audio' | 'video';

/** Sound and picture between this device and one other. What the two have to know of each other travels elsewhere. */
export interface CallLine {
  /** What the camera sees and the microphone hears. It stays the same one, whatever the user switches. */
  readonly ownStream: MediaStream;
  readonly hasSeveralCameras: boolean;
  /** What the other side has to know, with the addresses that are found at once. */
  describe(): Promise<string>;
  /** What the other side has described: before `describe` it is an offer, afterwards an answer. */
  meet(description: string): Promise<void>;
  /** Fails before the two have met. */
  addCandidate(candidate: Candidate): Promise<void>;
  setMicrophone(isOn: boolean): void;
  /** Nobody else sees the user while it is off, and its light is off, too. */
  setCamera(isOn: boolean): Promise<void>;
  /** To the next one of the device. One that is off stays so. */
  switchCamera(): Promise<void>;
  /** Ends the connection, and switches camera and microphone off. */
  close(): void;
}

export interface LineListener {
  /** Found after `describe`. */
  candidateFound(candidate: Candidate): void;
  streamCame(stream: MediaStream): void;
  /** Who is interrupted may be connected again; who is lost is not. */
  stateChanged(state: 'connected' | 'interrupted' | 'lost'): void;
}

/** Fails when there is no camera or microphone for it, or the user does not allow them. */
export type OpenLine = (
  media: CallMedia,
  iceServers: RTCIceServer[],
  listener: LineListener,
) => Promise<CallLine>;
