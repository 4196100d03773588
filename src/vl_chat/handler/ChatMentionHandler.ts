import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { Nip27 } from '../../nostr/codecs/identifiers/Nip27.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { TextField } from '../../vl_chat_ui/input/TextField.ts';
import { searchable } from '../../vl_common/search/searchable.ts';
import { mentionText, nameMentions } from '../../vl_common/utils/nameMentions.ts';
import { encodeMentions, MentionedText } from './MentionedText.ts';

type People = readonly UserDBISAR[];

const NOBODY: People = [];

/** Knows whom the user names in the text that they are writing. Only members of groups can be named. */
export class ChatMentionHandler {
  /** The members whose names match what is typed after an "@". */
  readonly candidates = new ValueNotifier(NOBODY);
  private readonly typed = new MentionedText();
  private hasReadMembers = false;

  constructor(
    private readonly core: ChatCoreManager,
    private readonly groupId: string | undefined,
    private readonly inputController: ValueNotifier<string>,
    private readonly field: () => TextField | null | undefined,
  ) {
    inputController.subscribe(() => {
      this.typed.change(inputController.value, this.field()?.selectionEnd);
      this.showUserListIfNeeded();
    });
  }

  /** The text in the field as others would get it. */
  get encoded(): string {
    return encodeMentions(this.typed.text, this.typed.mentions);
  }

  /** Returns the same for a text that has just left the field. `keep` remembers whom it names, in case it comes back. */
  take(text: string): { encoded: string; keep: () => void } {
    const mentions = this.typed.mentionsOf(text);
    return {
      encoded: encodeMentions(text, mentions),
      keep: () => this.typed.remember(text, mentions),
    };
  }

  /** Puts an encoded text into the field. */
  showDraft(draft: string): void {
    const { account } = this.core;
    const { text, mentions } = this.groupId
      ? nameMentions(draft, account)
      : { text: draft, mentions: [] };
    this.typed.replace(0, this.typed.text.length, text, mentions);
    this.inputController.value = text;
  }

  /** Fetches the names in a draft, which would otherwise show keys. */
  async readNames(draft: string): Promise<void> {
    const people = Nip27.decodeProfileMention(draft).map(({ pubkey }) => pubkey);
    if (people.length) await this.core.account.getUserInfos(people);
  }

  /** Puts the name of a person in the place of the "@" that is being typed. */
  readonly mentionUserListOnPressed = ({ pubKey }: UserDBISAR): void => {
    const place = this.placeOfTyping();
    if (place) this.insert(pubKey, place.at, place.cursor);
  };

  /** Puts the name of a person where the cursor is. */
  addMentionText(pubKey: string): void {
    const cursor = this.field()?.selectionEnd;
    if (this.groupId && cursor !== undefined) this.insert(pubKey, cursor, cursor);
  }

  /** Is called whenever the text changes or the cursor moves. */
  readonly showUserListIfNeeded = (): void => {
    const found = this.findCandidates();
    this.candidates.value = found.length ? found : NOBODY;
  };

  private insert(pubKey: string, start: number, end: number): void {
    const name = mentionText(pubKey, this.core.account);
    const mention = { start: 0, end: name.length, pubkey: pubKey, relays: [] };
    this.typed.replace(start, end, `${name} `, [mention]);
    this.inputController.value = this.typed.text;
    const cursor = start + name.length + 1;
    this.field()?.focus(); // a screen reader was on the name in the list, which goes
    this.field()?.setSelectionRange(cursor, cursor);
    this.showUserListIfNeeded();
  }

  private findCandidates(): People {
    const place = this.placeOfTyping();
    if (!this.groupId || !place) return NOBODY;
    const { account, groups } = this.core;
    const { members } = groups.getPrivateGroupNotifier(this.groupId).value;
    this.readMembers(members);
    const keyword = searchable(this.typed.text.slice(place.at + 1, place.cursor));
    const placeIn = ({ name, dns, nickName }: UserDBISAR) => {
      const places = [name, dns, nickName].map((one) => searchable(one).indexOf(keyword));
      return Math.min(...places.map((place) => (place < 0 ? Infinity : place)));
    };
    // Names that begin with the typed letters are meant most often.
    return members
      .map((pubKey) => account.getUserNotifier(pubKey).value)
      .filter((user) => placeIn(user) < Infinity)
      .sort((a, b) => Number(placeIn(a) > 0) - Number(placeIn(b) > 0));
  }

  /** Returns where the "@" stands after which a name is being typed. Names that are chosen already do not count. */
  private placeOfTyping(): { at: number; cursor: number } | undefined {
    const { selectionStart, selectionEnd: cursor = 0 } = this.field() ?? {};
    if (!cursor || selectionStart !== cursor) return undefined;
    const { text, mentions } = this.typed;
    const at = text.lastIndexOf('@', cursor - 1);
    return at < 0 || mentions.some(({ start }) => start === at) ? undefined : { at, cursor };
  }

  private readMembers(members: readonly string[]): void {
    if (this.hasReadMembers) return;
    this.hasReadMembers = true;
    const { account, circle } = this.core;
    const reading = account.getUserInfos([...members]).then(this.showUserListIfNeeded);
    circle.work.start('Reading the members', reading);
  }
}
