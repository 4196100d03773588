import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import type { ChannelDBISAR } from '../../chatcore/chat/channels/ChannelDBISAR.ts';
import type { GroupDBISAR } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import type { RelayGroupDBISAR } from '../../chatcore/chat/relayGroups/RelayGroupDBISAR.ts';
import type { SecureStore } from '../../platform/SecureStore.ts';
import { oneAfterTheOther } from '../../platform/threads/oneAfterTheOther.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { ChatSessionModelISAR } from './ChatSessionModelISAR.ts';

const ENTRY = 'last_chats';

/** Records of another version may look otherwise. Each build has its own address. */
const BUILD = import.meta.url;

/** The rows of the list of chats, with what they show of the people and groups that they name. */
export interface ShownChats {
  /** The user whose chats these are. */
  owner: string;
  circleId: string;
  hasRelay: boolean;
  rows: readonly ChatSessionModelISAR[];
  /** By public key. */
  users: Readonly<Record<string, Partial<UserDBISAR>>>;
  groups: Readonly<Record<string, Partial<GroupDBISAR>>>;
  channels: Readonly<Record<string, Partial<ChannelDBISAR>>>;
  relayGroups: Readonly<Record<string, Partial<RelayGroupDBISAR>>>;
}

/**
 * The chats that were on the screen when the app ended. The next start shows them until the databases are open. They are
 * stored encrypted, beside the databases' key, and deleted when the user leaves the circle.
 */
export class LastChats {
  /** Empty once the list itself is there, or will not come. */
  readonly shown = new ValueNotifier<ShownChats | undefined>(undefined);
  private isOver = false;
  private readonly inTurn = oneAfterTheOther();

  constructor(private readonly secureStore: SecureStore) {}

  /** Shows the chats if `owner` is their user. Those of somebody else are deleted. */
  async recall(owner: Promise<string>): Promise<void> {
    const [text, pubkey] = await Promise.all([this.secureStore.get(ENTRY), owner]);
    if (!text || this.isOver) return;
    const { build, chats } = JSON.parse(text);
    if (build !== BUILD || chats.owner !== pubkey) return this.forget();
    this.shown.value = chats;
  }

  giveWay(): void {
    this.isOver = true;
    this.shown.value = undefined;
  }

  keep(chats: ShownChats): Promise<void> {
    const text = JSON.stringify({ build: BUILD, chats });
    return this.change(() => this.secureStore.set(ENTRY, text));
  }

  forget(): Promise<void> {
    return this.change(() => this.secureStore.remove(ENTRY));
  }

  /** Does not fail: without these chats, a start only takes longer. */
  private change(change: () => Promise<void>): Promise<void> {
    return this.inTurn(change).catch(console.error);
  }
}
