import { GroupActionKind } from './GroupActionKind.ts';

/** What an admin has done to a relay group, or is about to do. Each action uses some of the fields. */
export interface GroupModeration {
  moderationId: string;
  groupId: string;
  pubkey: string;
  createdAt: number;
  content: string;
  actionKind: GroupActionKind;
  /** The first characters of the ids of recent events. */
  previous: string[];
  users: string[];
  permissions: string[];
  eventId: string;
  private: boolean;
  closed: boolean;
  name: string;
  about: string;
  picture: string;
}

const blank = {
  moderationId: '',
  pubkey: '',
  createdAt: 0,
  content: '',
  previous: [],
  users: [],
  permissions: [],
  eventId: '',
  private: false,
  closed: false,
  name: '',
  about: '',
  picture: '',
};

export const GroupModeration = {
  editMetadata({ groupId, about }: { groupId: string; about: string }): GroupModeration {
    return {
      ...blank,
      actionKind: GroupActionKind.editMetadata,
      groupId,
      about,
      name: 'Sovna',
      private: true,
      closed: true,
    };
  },

  deleteEvent({ groupId, eventId }: { groupId: string; eventId: string }): GroupModeration {
    return { ...blank, actionKind: GroupActionKind.deleteEvent, groupId, eventId };
  },
};
