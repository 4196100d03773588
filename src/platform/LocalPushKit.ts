/** What the device says for an app that nobody looks at. All of it is plain text. */
export interface LocalNotice {
  /** Of one thread only the last notice is there. */
  thread: string;
  title: string;
  body: string;
}

/** The notices of a device. */
export interface LocalPushKit {
  /** `default` until people have decided. */
  readonly permission: NotificationPermission;
  /** Asks them, unless they have decided before. For a tap only: browsers refuse anything else. */
  requestPermission(): Promise<boolean>;
  /** Sounds again when it takes the place of another one. */
  showInstant(notice: LocalNotice): Promise<void>;
  cancel(thread: string): Promise<void>;
  cancelAll(): Promise<void>;
  /** `tapped` answers whether this page has the app: several may be open. */
  onTap(tapped: (thread: string) => boolean): void;
}
