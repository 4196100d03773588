/** An address of a device; or, once the network has changed, a new description. Without `sdp` it asks for one. */
export type Candidate = RTCIceCandidateInit & Partial<RTCSessionDescriptionInit>;

export type CallMedia = 'audio' | 'video';

/**
 * Sound and picture between this device and another one. What the two have to know of each other is sent as messages.
 */
export interface CallLine {
  /** What the camera sees and the microphone hears. It stays the same object, whatever the user switches. */
  readonly ownStream: MediaStream;
  readonly hasSeveralCameras: boolean;
  /** Returns what the other side has to know, with the addresses that are found at once. */
  describe(): Promise<string>;
  /** Takes the description of the other side: before `describe` it is an offer, afterwards an answer. */
  meet(description: string): Promise<void>;
  /** Fails before the two have met. */
  addCandidate(candidate: Candidate): Promise<void>;
  setMicrophone(isOn: boolean): void;
  /** While the camera is off, the other side does not see the user, and its light is off, too. */
  setCamera(isOn: boolean): Promise<void>;
  /** Switches to the next camera of the device. If the camera is off, it stays off. */
  switchCamera(): Promise<void>;
  /** Ends the connection, and switches camera and microphone off. */
  close(): void;
}

export interface LineListener {
  /** An address was found after `describe`. */
  candidateFound(candidate: Candidate): void;
  streamCame(stream: MediaStream): void;
  /** Whether anything comes from the other side. A line counts as interrupted only some seconds after nothing does. */
  flowChanged(isFlowing: boolean): void;
  /** An interrupted line may be connected again, a lost one is not. */
  stateChanged(state: 'connected' | 'interrupted' | 'lost'): void;
}

/** Fails when there is no camera or microphone for it, or the user does not allow them. */
export type OpenLine = (
  media: CallMedia,
  iceServers: RTCIceServer[],
  listener: LineListener,
) => Promise<CallLine>;
