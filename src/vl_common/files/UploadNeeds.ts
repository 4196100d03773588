import type { CoreNeeds } from '../../chatcore/CoreNeeds.ts';
import type { AlgorithmTasks } from '../../chatcore/common/thread/AlgorithmTasks.ts';
import type { Signer } from '../../nostr/Signer.ts';

/** What it takes to bring a file to a server. */
export interface UploadNeeds
  extends Pick<CoreNeeds, 'httpFetch' | 'httpUpload'>,
    Pick<AlgorithmTasks, 'sha256Hex'> {
  /** Servers want to know who uploads. */
  readonly signer: Signer;
  /** Ends what is under way. */
  readonly signal: AbortSignal;
  /** What NIP-96 servers have said of themselves, by their addresses. */
  readonly nip96Servers: Map<string, Nip96ServerAdaptation>;
}

export interface Nip96ServerAdaptation {
  /** Where it takes files. */
  apiUrl: string;
  /** Whether it wants to know who uploads. */
  isSigned: boolean;
}

export type OnProgress = (share: number) => void;

export interface UploadOptions {
  onProgress?: OnProgress;
  /** Whether the file belongs to a message: hosted storage marks those. */
  isChatFile?: boolean;
}

/** Returns the link under which others find the file. Fails with what the server says. */
export type Uploader = (
  serverUrl: string,
  file: File,
  needs: UploadNeeds,
  onProgress?: OnProgress,
) => Promise<string>;
