export type NoticeKind =
  | 'selfChatStarted'
  | 'chatStarted'
  | 'groupStarted'
  | 'invitedToChat'
  | 'invitedToGroup'
  | 'joined'
  /** They said that they leave. */
  | 'left'
  /** An admin removed them, or the user was away when they went. */
  | 'gone'
  /** They say that they leave the circle, and nobody can remove them from the group. They could read on. */
  | 'saidGoodbye'
  | 'removed'
  | 'notInvited'
  /** The relay has refused what people had read would go later. */
  | 'notChanged'
  | 'notDeleted'
  | 'renamed'
  | 'everybodyNearby'
  | 'newKeys'
  | 'closedPrivateGroup'
  | 'closedPublicGroup'
  | 'openPrivateGroup'
  | 'openPublicGroup'
  | 'deletedByAdmin'
  | 'photosNotOpened'
  | 'filmsNotOpened'
  /** The app was closed before they were stored. */
  | 'photosNotSent'
  | 'filmsNotSent'
  | 'filmsTooLarge';

/** What the app tells between the messages. Its words are found when it is drawn, and so are people's names. */
export interface Notice {
  readonly kind: NoticeKind;
  /** The public keys of those whom it names. */
  readonly people?: readonly string[];
  /** In the place of `people`: earlier versions stored names without keys. */
  readonly name?: string;
  /** The group's, where the notice tells of it. */
  readonly groupName?: string;
  /** The names of the files that it tells of. One may have none. */
  readonly files?: readonly string[];
}

/** How notices are stored. */
export const noticeContent = {
  write(notice: Notice): string {
    return JSON.stringify(notice);
  },

  /** Returns nothing for notices of older versions, which were sentences. */
  read(content: string): Notice | undefined {
    try {
      return content.startsWith('{') ? JSON.parse(content) : undefined;
    } catch {
      return undefined;
    }
  },
};
