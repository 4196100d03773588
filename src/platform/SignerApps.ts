/** Apps on this phone that hold people's keys: https://github.com/nostr-protocol/nips/blob/master/55.md */
export interface SignerApps {
  /** Whether any app here signs for others. */
  isNostrSignerSupported(): Promise<boolean>;
  isAppInstalled(packageName: string): Promise<boolean>;
  /** Asks without showing the app. No answer means that the user has to decide. */
  query(request: SignerQuery): Promise<SignerAnswer | undefined>;
  /** Opens the app, where the user decides. No answer means that they did not. */
  open(request: SignerRequest): Promise<SignerAnswer | undefined>;
}

export interface SignerQuery {
  type: SignerOperation;
  packageName: string;
  contentProviderUri: string;
  data: string[];
}

export interface SignerRequest {
  type: SignerOperation;
  packageName: string;
  /** Comes back with the answer. */
  id?: string;
  /** With whom the user shares the text. */
  pubKey?: string;
  current_user?: string;
  /** The event or the text. */
  extendParse?: string;
  /** What the user may allow once and for all, in JSON. */
  permissions?: string;
}

export type SignerOperation =
  | 'get_public_key'
  | 'sign_event'
  | 'nip04_encrypt'
  | 'nip04_decrypt'
  | 'nip44_encrypt'
  | 'nip44_decrypt';

/** An app sends only some of these. */
export interface SignerAnswer {
  result?: string;
  signature?: string;
  /** The signed event, in JSON. */
  event?: string;
  /** "true" when the user has said no for good. */
  rejected?: string;
  rejected_kind?: string;
}
