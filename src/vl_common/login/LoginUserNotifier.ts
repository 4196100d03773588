import { shortEncodedPubkey, type UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { LoginState } from './LoginState.ts';

/** The signed-in user, for screens that stay when the circle changes. Until the next one is open nothing changes. */
export class LoginUserNotifier {
  readonly user = new ValueNotifier<UserDBISAR | undefined>(undefined);
  /** Never empty while there is a user. */
  readonly name = new ValueNotifier('');
  readonly bio = new ValueNotifier('');
  readonly encodedPubkey = new ValueNotifier('');
  private source: ValueNotifier<UserDBISAR> | undefined;
  private leaveSource = () => {};

  constructor(state: ValueNotifier<LoginState>) {
    state.subscribe(() => {
      const { circle, core } = state.value;
      if (core) this.updateUserSource(core.account.getUserNotifier(core.account.currentPubKey));
      else if (!circle) this.updateUserSource(undefined);
    });
  }

  /** Shows another name before it is published. For other modules: nobody here calls it yet. */
  updateNickname(name: string): void {
    const user = this.user.value;
    if (user) this.show({ ...user, name });
  }

  private updateUserSource(source: ValueNotifier<UserDBISAR> | undefined): void {
    if (source === this.source) return;
    this.leaveSource();
    this.source = source;
    this.leaveSource = source?.subscribe(() => this.show(source.value)) ?? (() => {});
    this.show(source?.value);
  }

  private show(user: UserDBISAR | undefined): void {
    this.user.value = user;
    this.name.value = user ? user.name || shortEncodedPubkey(user.pubKey) : '';
    this.bio.value = user?.about ?? '';
    this.encodedPubkey.value = user ? Nip19.encodePubkey(user.pubKey) : '';
  }
}
