import type { RunningWork } from '../common/thread/RunningWork.ts';

const HEARTBEAT = 15_000;
/** In milliseconds. The members of a group are wanted one after the other, and asked for together. */
const GATHERING = 100;
/** Relays refuse longer questions. */
export const MOST_ASKED = 500;

interface Profiles {
  hasProfile(pubKey: string): boolean;
  /** Returns whether a relay has sent all that it has. */
  fetch(pubKeys: string[]): Promise<boolean>;
}

/** People whose profile is not known yet. Relays are asked for many at once. */
export class ProfileQueue {
  private readonly pQueue = new Set<string>();
  private readonly asked = new Set<string>();
  private isSyncing = false;

  constructor(
    private readonly profiles: Profiles,
    private readonly work: RunningWork,
  ) {
    const heartBeat = setInterval(() => this.sync(), HEARTBEAT);
    work.signal.addEventListener('abort', () => clearInterval(heartBeat));
  }

  /** Asks soon, or with the next heartbeat when this person was asked for in vain. */
  add(pubKey: string): void {
    this.pQueue.add(pubKey);
    if (!this.asked.has(pubKey)) this.sync();
  }

  sync(): void {
    if (this.isSyncing || !this.pQueue.size) return;
    this.isSyncing = true;
    this.work.start('Asking for profiles', this.syncProfilesFromRelay());
  }

  private async syncProfilesFromRelay(): Promise<void> {
    await new Promise((resolve) => setTimeout(resolve, GATHERING));
    try {
      while (await this.askForSome());
    } finally {
      this.isSyncing = false;
    }
  }

  /** Returns whether to go on. A relay may send only some of the profiles: the others are asked for until no more come. */
  private async askForSome(): Promise<boolean> {
    const { hasProfile, fetch } = this.profiles;
    for (const pubKey of this.pQueue) if (hasProfile(pubKey)) this.pQueue.delete(pubKey);
    const pubKeys = [...this.pQueue].slice(0, MOST_ASKED);
    if (!pubKeys.length || !(await fetch(pubKeys))) return false;
    const isOver = !pubKeys.some(hasProfile);
    for (const pubKey of pubKeys) {
      this.asked.add(pubKey);
      if (isOver) this.pQueue.delete(pubKey);
    }
    return true;
  }
}
