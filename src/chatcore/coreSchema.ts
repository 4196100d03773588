import { UserDBISAR } from './account/UserDBISAR.ts';
import { CallMessage } from './chat/calls/CallMessage.ts';
import { ChannelDBISAR } from './chat/channels/ChannelDBISAR.ts';
import { SecretSessionDBISAR } from './chat/contacts/SecretSessionDBISAR.ts';
import { MessageDBISAR } from './chat/messages/MessageDBISAR.ts';
import { GroupDBISAR } from './chat/privateGroups/GroupDBISAR.ts';
import { KeyPackageDBISAR } from './chat/privateGroups/keyPackages/KeyPackageDBISAR.ts';
import { JoinRequestDBISAR } from './chat/relayGroups/JoinRequestDBISAR.ts';
import { ModerationDBISAR } from './chat/relayGroups/ModerationDBISAR.ts';
import { RelayGroupDBISAR } from './chat/relayGroups/RelayGroupDBISAR.ts';
import { CircleConfigISAR } from './circle/CircleConfigISAR.ts';
import { CircleDBISAR } from './circle/CircleDBISAR.ts';
import { ConfigDBISAR } from './common/config/ConfigDBISAR.ts';
import { schemaOf } from './common/database/recordType.ts';
import { EventDBISAR } from './common/network/EventDBISAR.ts';
import { MarkDBISAR } from './common/network/MarkDBISAR.ts';
import { BadgeAwardDBISAR } from './moment/BadgeAwardDBISAR.ts';
import { BadgeDBISAR } from './moment/BadgeDBISAR.ts';
import { NoteDBISAR } from './moment/NoteDBISAR.ts';
import { NotificationDBISAR } from './moment/NotificationDBISAR.ts';
import { ZapRecordsDBISAR } from './moment/ZapRecordsDBISAR.ts';
import { ZapsDBISAR } from './moment/ZapsDBISAR.ts';

/** The tables of a circle's database: one line for each type of record. */
export const coreSchema = [
  schemaOf(BadgeAwardDBISAR),
  schemaOf(BadgeDBISAR),
  schemaOf(CallMessage),
  schemaOf(ChannelDBISAR),
  schemaOf(CircleConfigISAR),
  schemaOf(CircleDBISAR),
  schemaOf(ConfigDBISAR),
  schemaOf(EventDBISAR),
  schemaOf(GroupDBISAR),
  schemaOf(JoinRequestDBISAR),
  schemaOf(KeyPackageDBISAR),
  schemaOf(MarkDBISAR),
  schemaOf(MessageDBISAR),
  schemaOf(ModerationDBISAR),
  schemaOf(NoteDBISAR),
  schemaOf(NotificationDBISAR),
  schemaOf(RelayGroupDBISAR),
  schemaOf(SecretSessionDBISAR),
  schemaOf(UserDBISAR),
  schemaOf(ZapRecordsDBISAR),
  schemaOf(ZapsDBISAR),
];
