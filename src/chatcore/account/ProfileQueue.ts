import type { RunningWork } from '../common/thread/RunningWork.ts';

const HEARTBEAT = 15_000;
/** Whoever opens a group wants to know all of its members. */
const GATHERING = 100;
/** Relays refuse longer questions. */
export const MOST_ASKED = 500;

interface Profiles {
  hasProfile(pubKey: string): boolean;
  /** Answers whether a relay has told all it has. */
  fetch(pubKeys: string[]): Promise<boolean>;
}

/** People whose profile nobody has seen yet: they are asked for together. */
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

  /** Who has been asked for in vain waits for the next heartbeat. */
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

  /** Answers whether to go on. A relay may tell of some only: the others are asked for until nobody comes any more. */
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
