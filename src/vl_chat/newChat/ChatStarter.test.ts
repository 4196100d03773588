import { afterEach, expect, onTestFinished, vi } from 'vitest';
import { extendedTest, test } from '../../../tests/clients/clients.ts';
import { areTogether, join, keysOf, meet } from '../../../tests/clients/groups.ts';
import { appOf, keepChats } from '../../../tests/clients/openChat.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import { chatModule } from '../../../tests/support/chatModule.ts';
import { eventually } from '../../../tests/support/eventually.ts';
import { OtherApp } from '../../../tests/support/OtherApp.ts';
import { KeyPackageError } from '../../chatcore/chat/privateGroups/keyPackages/KeyPackageError.ts';
import { Nip104 } from '../../nostr/codecs/chats/Nip104.ts';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import type { ChatSessionModelISAR } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import { ChatStarter } from './ChatStarter.ts';
import { KeyPackageSelectionDialog } from './KeyPackageSelectionDialog.tsx';

afterEach(() => {
  vi.restoreAllMocks();
});

/** Returns a starter whose user agrees to every question, with the questions and the number of opened chats. */
function starterOf(person: Person) {
  const app = appOf(person);
  const questions: string[] = [];
  vi.spyOn(KnAlertDialog, 'show').mockImplementation(
    async (_overlays, _actions, { title } = {}) => {
      questions.push(/vl_\w+\.\w+/.exec(title ?? '')?.[0] ?? ''); // no texts are loaded here
      return true;
    },
  );
  const open = vi.fn(async (_session: ChatSessionModelISAR) => {});
  void app.modules.registerFeatureModule('vl_chat', chatModule({ ChatMessagePage: open }));
  return { app, questions, open, starter: new ChatStarter(app, person.core) };
}

/** Publishes a key package as another app would: this app has no preference among those. */
async function publishKeyPackage({ core, signer }: Person, client: string): Promise<string> {
  const { connect, engine, relay } = core.circle;
  const made = await engine.createKeyPackageForEvent(signer.publicKey, [relay], client, 1000);
  const keyPackage = { encodedKeyPackage: made.encoded_key_package, tags: made.tags };
  await connect.sendEvent(await Nip104.encodeKeyPackageEvent(keyPackage, signer));
  return made.encoded_key_package;
}

test('whoever uses several other apps is invited in the chosen one', async ({ ann, bob }) => {
  const { open, starter } = starterOf(ann);
  await publishKeyPackage(bob, 'One');
  const second = await publishKeyPackage(bob, 'Two');
  const select = vi.spyOn(KeyPackageSelectionDialog, 'show').mockResolvedValueOnce(second);
  const [bobsKey = ''] = keysOf([bob]);
  const remarked = await ann.core.account.saveUserToDB(bobsKey, { nickName: 'Never on time' });
  await starter.createSecretChatWithConfirmation(remarked);
  const [, , candidates = []] = select.mock.calls[0] ?? [];
  expect(candidates.map(({ client }) => client).sort()).toEqual(['One', 'Two']);
  expect(open).toHaveBeenCalledOnce();
  const [chat] = [...ann.core.groups.myGroups.values()];
  if (!chat) throw new Error('There is no chat');
  expect(chat.value.name).not.toContain('Never on time'); // he gets the name, too
  await starter.createSecretChatWithConfirmation(remarked);
  expect(open).toHaveBeenCalledTimes(2);
  expect([...ann.core.groups.myGroups.values()]).toEqual([chat]);
  await join(bob, chat.value);
  await areTogether(chat.value, ann, bob);
});

test('without a key package people are asked to invite the other one', async ({ ann, bob }) => {
  const { app, open, questions, starter } = starterOf(ann);
  const QRCodeDisplayPage = vi.fn(async () => {});
  await app.modules.registerFeatureModule('vl_usercenter', {
    NicknameSettingsPage: async () => {},
    settingSliderBuilder: () => null,
    QRCodeDisplayPage,
    FileServerPage: async () => {},
  });
  const [bobsKey = ''] = keysOf([bob]);
  await starter.createSecretChatWithConfirmation(ann.core.account.getUserNotifier(bobsKey).value);
  expect(questions.at(-1)).toBe('vl_chat.no_available_keypackages_title');
  expect(QRCodeDisplayPage).toHaveBeenCalledOnce();
  expect(open).not.toHaveBeenCalled();
});

extendedTest(
  'who writes from another app is answered there, and not invited',
  async ({ ann, peers }) => {
    keepChats(ann);
    const eve = await OtherApp.connect(peers.relayUrl);
    onTestFinished(() => eve.close());
    await eve.write([ann.signer.publicKey], 'Hello');
    const rows = () => ann.client.hub.sessions?.sessions.value;
    await eventually(() => expect(rows()).toHaveLength(1));
    const { open, starter } = starterOf(ann);
    const user = ann.core.account.getUserNotifier(eve.publicKey).value;
    await starter.createSecretChatWithConfirmation(user);
    expect(open.mock.calls.map(([session]) => session)).toEqual(rows());
  },
);

test('an expired key package is made anew when it is the own one, and then the chat starts', async ({
  ann,
  bob,
}) => {
  await meet(ann, bob);
  const { open, questions, starter } = starterOf(ann);
  const [annsKey = '', bobsKey = ''] = keysOf([ann, bob]);
  const { keyPackages } = ann.core.groups;
  const { encodedKeyPackage } = await keyPackages.createPermanentKeyPackage();
  const create = vi.spyOn(ann.core.groups, 'createMLSGroup');
  const user = ann.core.account.getUserNotifier(bobsKey).value;

  create.mockRejectedValueOnce(new KeyPackageError('expired', bobsKey));
  await starter.createSecretChatWithConfirmation(user);
  expect(open).not.toHaveBeenCalled();

  create.mockRejectedValueOnce(new KeyPackageError('expired', annsKey));
  await starter.createSecretChatWithConfirmation(user);
  expect(open).toHaveBeenCalledOnce();
  expect((await keyPackages.createPermanentKeyPackage()).encodedKeyPackage).not.toBe(
    encodedKeyPackage,
  );
  const [start, expired] = [
    'vl_chat.create_secret_chat_confirm_title',
    'vl_chat.key_package_expired',
  ];
  expect(questions).toEqual([start, expired, start, expired, start]);
});
