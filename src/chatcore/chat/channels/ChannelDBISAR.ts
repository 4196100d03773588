import { newRecord, type RecordWith, recordType } from '../../common/database/recordType.ts';

/** A public channel. Times are in seconds. */
export const ChannelDBISAR = recordType('ChannelDBISAR', 'channelId', {
  /** Of the event that created it. */
  channelId: 'text',
  /** 0 while it is not known. */
  createTime: 'integer',
  /** Of its newest description; 0 while there is none. */
  updateTime: 'integer',
  creator: 'text',
  name: 'text',
  about: 'text',
  picture: 'text',
  badges: 'text',
  /** Where its creator says that it is. */
  relayURL: 'text',
  /** Where the user has opened it from a link; empty when it only stands in their list. */
  openedOn: 'text',
  mute: 'truth',
  /** The user has deleted it here, and other apps still list it. */
  hasLeft: 'truth',
});
export type ChannelDBISAR = RecordWith<typeof ChannelDBISAR.fields>;

/** A channel of which nothing else is known than `values`. */
export function newChannel(
  values: Partial<ChannelDBISAR> & Pick<ChannelDBISAR, 'channelId'>,
): ChannelDBISAR {
  return newRecord(ChannelDBISAR, values);
}
