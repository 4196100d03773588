import type { FeatureModules } from '../../src/vl_common/FeatureModules.ts';

const nothing = async () => {};

/** The chats as other features know them. Only `made` does something. */
export function chatModule(made: Partial<FeatureModules['vl_chat']>): FeatureModules['vl_chat'] {
  return {
    ChatMessagePage: nothing,
    prepareChat: nothing,
    ContactUserInfoPage: nothing,
    GroupInfoPage: nothing,
    KnNewMessagePage: nothing,
    ChatChooseSharePage: nothing,
    sendTemplateMessage: nothing,
    sendSystemMsg: nothing,
    getTryDecodeNostrScheme: async () => undefined,
    ...made,
  };
}
