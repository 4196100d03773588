/** What the device shows while nobody looks at the app. All of it is plain text. */
export interface LocalNotice {
  /** The device shows only the last notice of each thread. */
  thread: string;
  title: string;
  body: string;
}

/** The notices of a device. */
export interface LocalPushKit {
  /** `default` until people have decided. */
  readonly permission: NotificationPermission;
  /** Asks people, unless they have decided before. Only after a tap: browsers refuse anything else. */
  requestPermission(): Promise<boolean>;
  /** Makes a sound also when the notice takes the place of another one. */
  showInstant(notice: LocalNotice): Promise<void>;
  cancel(thread: string): Promise<void>;
  cancelAll(): Promise<void>;
  /** `tapped` returns whether this page has the app: several may be open. */
  onTap(tapped: (thread: string) => boolean): void;
}
