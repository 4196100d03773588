import type { LocalNotice, LocalPushKit } from '../LocalPushKit.ts';
import { serviceWorkers } from './serviceWorkers.ts';

const ICON = '/app-icon-192.png';

/** The service worker shows notices, since they outlive the page. Without one, as with `npm start`, the page does. */
export class BrowserPushKit implements LocalPushKit {
  private readonly ofPage = new Map<string, Notification>();
  private tapped = (_thread: string) => false;

  constructor() {
    serviceWorkers?.addEventListener('message', ({ data, ports: [answer] }) => {
      const thread: unknown = data?.tappedThread;
      if (typeof thread === 'string') answer?.postMessage(this.tapped(thread));
    });
  }

  get permission(): NotificationPermission {
    return Notification.permission;
  }

  async requestPermission(): Promise<boolean> {
    return (await Notification.requestPermission()) === 'granted';
  }

  async showInstant({ thread, title, body }: LocalNotice): Promise<void> {
    const options = { body, tag: thread, renotify: true, icon: ICON };
    const registration = await serviceWorkers?.getRegistration();
    if (registration?.active) return registration.showNotification(title, options);
    const notice = new Notification(title, options);
    this.ofPage.set(thread, notice);
    notice.onclick = () => {
      window.focus();
      notice.close();
      this.tapped(thread);
    };
  }

  async cancel(thread: string): Promise<void> {
    this.ofPage.get(thread)?.close();
    this.ofPage.delete(thread);
    await this.close({ tag: thread });
  }

  async cancelAll(): Promise<void> {
    for (const notice of this.ofPage.values()) notice.close();
    this.ofPage.clear();
    await this.close();
  }

  onTap(tapped: (thread: string) => boolean): void {
    this.tapped = tapped;
  }

  private async close(which?: GetNotificationOptions): Promise<void> {
    const registration = await serviceWorkers?.getRegistration();
    for (const notice of (await registration?.getNotifications(which)) ?? []) notice.close();
  }
}
