import { describe, expect, onTestFinished, vi } from 'vitest';
import { localOperator } from '../../../dev/localOperator.ts';
import { test } from '../../../tests/clients/clients.ts';
import { newDevice } from '../../../tests/clients/newDevice.ts';
import { killedAfter } from '../../../tests/support/killedAfter.ts';
import { memoryPreferences } from '../../../tests/support/memoryPreferences.ts';
import { memorySecureStore } from '../../../tests/support/memorySecureStore.ts';
import { newSigner } from '../../../tests/support/newSigner.ts';
import { SignerElsewhere } from '../../../tests/support/SignerElsewhere.ts';
import { SignerPhone } from '../../../tests/support/SignerPhone.ts';
import { Client } from '../../app/Client.ts';
import type { Host } from '../../app/Host.ts';
import { Event } from '../../nostr/Event.ts';
import { generate64RandomHexChars } from '../../nostr/Keychain.ts';
import { DiskFullError } from '../../platform/SqlStore.ts';
import { AccountHelper } from './account/AccountHelper.ts';
import { DBKeyManager } from './account/DBKeyManager.ts';
import { initAccountDatabase } from './account/initAccountDatabase.ts';
import { LoginFailureType } from './LoginFailure.ts';
import type { LoginManager } from './LoginManager.ts';

describe('an account', () => {
  test('is there again after a restart, in its last circle', async ({ ann }) => {
    const { publicKey } = ann.signer;
    await ann.core.account.syncMe({ name: 'Ann', about: 'Hello' });
    const circle = ann.client.login.currentCircle;
    expect(await ann.restartApp()).toBe(true);
    expect(ann.client.login.currentCircle).toEqual(circle);
    expect((await Event.from({ kind: 1 }, ann.core.circle.signer)).pubkey).toBe(publicKey);
    const { name, bio } = ann.client.loginUser;
    expect([name.value, bio.value]).toEqual(['Ann', 'Hello']);
    await ann.core.account.syncMe({ name: '' });
    expect(name.value).toMatch(/^npub/);

    await ann.client.login.logoutAccount();
    expect(ann.client.login.state.value).toEqual({});
    expect([name.value, bio.value]).toEqual(['', '']);
    expect(await ann.restartApp()).toBe(false);
  });

  test('is there or not, whatever settings a killed browser has not written yet', async ({
    peers,
  }) => {
    const device = newDevice();
    const operator = localOperator(peers);
    const start = (settings: Map<string, string>) =>
      new Client({ ...device, preferences: memoryPreferences(settings) }, operator).login;
    await start(new Map()).loginWithPrivateKey(generate64RandomHexChars());
    const settings = new Map<string, string>();
    const login = start(settings);
    expect(await login.autoLogin()).toBe(true);
    const unchanged = new Map(settings);
    await login.logoutAccount();
    expect(await start(unchanged).autoLogin()).toBe(false);
  });

  test('is missed when the browser has deleted it', async ({ ann, peers }) => {
    const host = { ...ann.client.host, storage: newDevice().storage };
    const { login } = new Client(host, localOperator(peers));
    const onLoginFailure = vi.fn();
    login.addObserver({ onLoginFailure });
    expect(await login.autoLogin()).toBe(false);
    expect(onLoginFailure.mock.calls.join()).toContain('no longer on this device');
    expect(login.remembersAccount).toBe(false);
  });

  test('is left again when its stored key is none of its own, until its owner brings the right one', async ({
    ann,
    peers,
  }) => {
    const { host, login: before } = ann.client;
    const { account, circle } = before.state.value;
    if (!account?.privateKey) throw new Error('Not signed in with a key');
    await before.logoutCircle();
    for (const encryptedPrivKey of ['ab'.repeat(32), '']) {
      const keys = new DBKeyManager(host.secureStore, host.storage);
      const database = await initAccountDatabase(host.storage, keys, account.pubkey);
      await AccountHelper.save(database, { ...account, encryptedPrivKey });
      await database.closeDatabase();

      const { login } = new Client(host, localOperator(peers));
      const [onLoginSuccess, onLoginFailure] = [vi.fn(), vi.fn()];
      const leave = login.addObserver({ onLoginSuccess, onLoginFailure });
      expect(await login.autoLogin()).toBe(false);
      expect(login.state.value).toEqual({});
      expect(onLoginSuccess).not.toHaveBeenCalled();
      expect(onLoginFailure.mock.lastCall).toMatchObject([{ cause: { name: 'ForeignKeyError' } }]);
      leave();
      expect(await login.loginWithPrivateKey(account.privateKey)).toBe(true);
      expect(login.currentCircle).toEqual(circle);
      await login.logoutCircle();
    }
  });

  test('begins anew with its private key when the browser has lost that of the databases', async ({
    peers,
  }) => {
    const key = generate64RandomHexChars();
    const settings = new Map<string, string>();
    const device = { ...newDevice(), preferences: memoryPreferences(settings) };
    const before = new Client(device, localOperator(peers)).login;
    await before.loginWithPrivateKey(key);
    const preferences = memoryPreferences(new Map(settings));
    await before.logoutAccount();
    const databases = await device.storage.list();

    const host = { ...device, preferences, secureStore: memorySecureStore() };
    const { login } = new Client(host, localOperator(peers));
    const onLoginFailure = vi.fn();
    login.addObserver({ onLoginFailure });
    expect(await login.autoLogin()).toBe(false);
    expect(onLoginFailure.mock.lastCall?.[0].cause.message).toContain('lost the key');
    expect(await device.storage.list()).toEqual(databases);
    expect(await login.loginWithPrivateKey(key)).toBe(true);
  });

  test('is there once signing up has succeeded, and can be made anew if the process ended before', async ({
    peers,
  }) => {
    const operator = localOperator(peers);
    const key = generate64RandomHexChars();
    let hasSucceeded = false;
    for (let steps = 0; !hasSucceeded; steps++) {
      const device = newDevice();
      const { host, isDead } = killedAfter(steps, device);
      const signingUp = new Client(host, operator).login.loginWithPrivateKey(key);
      hasSucceeded = await Promise.race([signingUp, isDead.then(() => false)]);
      const { login } = new Client(device, operator);
      const isBack = await login.autoLogin();
      expect(isBack || !hasSucceeded).toBe(true);
      expect(isBack || (await login.loginWithPrivateKey(key))).toBe(true);
      await login.logoutAccount();
    }
  });

  test('has no key on the device once its owner has left, whenever the process ends', async ({
    peers,
  }) => {
    const operator = localOperator(peers);
    const key = generate64RandomHexChars();
    const device = newDevice();
    let hasLeft = false;
    for (let steps = 0; !hasLeft; steps++) {
      const owner = new Client(device, operator).login;
      await owner.loginWithPrivateKey(key);
      const { currentPubkey } = owner;
      await owner.logoutCircle();
      const { host, isDead } = killedAfter(steps, device);
      const leaving = new Client(host, operator).login;
      const loggingOut = leaving.autoLogin().then(() => leaving.logoutAccount());
      hasLeft = await Promise.race([loggingOut.then(() => true), isDead.then(() => false)]);

      const { login } = new Client(device, operator);
      const onLoginFailure = vi.fn();
      login.addObserver({ onLoginFailure });
      const isBack = await login.autoLogin();
      expect(isBack && hasLeft).toBe(false);
      expect(onLoginFailure).not.toHaveBeenCalled();
      if (!isBack) expect(await keyOnDevice(device, currentPubkey)).toBe('');
    }
  });

  test('is still logged in when its key cannot leave the device, and can be deleted', async ({
    ann,
  }) => {
    const { host, login } = ann.client;
    onTestFinished(() => void vi.restoreAllMocks());
    vi.spyOn(AccountHelper, 'save').mockRejectedValue(new DiskFullError());
    await expect(login.logoutAccount()).rejects.toThrow('no space left');
    expect(login.currentCircle).toBeDefined();
    expect(await login.deleteAccount()).toBe(true);
    expect(await host.storage.list()).toEqual([]);
  });

  test('goes with all of its data, also when the process ends in the middle', async ({
    ann,
    peers,
  }) => {
    const { host, login, paths } = ann.client;
    let goOn = (_isGone: boolean) => {};
    const stuck = new Promise<boolean>((resolve) => {
      goOn = resolve;
    });
    const deletion = vi.spyOn(paths, 'deleteAccountFolder').mockReturnValue(stuck);
    void login.deleteAccount();
    await vi.waitFor(() => expect(deletion).toHaveBeenCalled());
    expect(await host.storage.list()).not.toEqual([]);
    const unwritten = { preferences: memoryPreferences() };
    const next = new Client({ ...host, ...unwritten }, localOperator(peers));
    expect(await next.login.autoLogin()).toBe(false);
    expect(await host.storage.list()).toEqual([]);
    goOn(false);
  });

  test('has a circle once, also when the process ends while it joins', async ({ ann, peers }) => {
    const operator = localOperator(peers);
    const relayUrl = `${peers.relayUrl}/?other`;
    await ann.leaveCircle();
    let hasJoined = false;
    for (let steps = 0; !hasJoined; steps += 4) {
      const { host, isDead } = killedAfter(steps, ann.client.host);
      const { login } = new Client(host, operator);
      const joining = login.autoLogin().then(() => login.joinCircle(relayUrl));
      hasJoined = await Promise.race([joining.then(() => true), isDead.then(() => false)]);
      login.state.value.core?.circle.connect.closeAllConnects();

      expect(await ann.restartApp()).toBe(true);
      await ann.enterCircle(relayUrl);
      expect(ann.client.login.state.value.account?.circles).toHaveLength(2);
      const { id = '' } = ann.client.login.currentCircle ?? {};
      if (!hasJoined) expect(await ann.client.login.deleteCircle(id)).toBe(true);
      await ann.leaveCircle();
    }
  });

  test('opens for no signer that only names its key', async ({ ann, peers }) => {
    const { host, login } = ann.client;
    const { publicKey } = ann.signer;
    await login.logoutAccount();
    const eve = await newSigner();
    const elsewhere = await SignerElsewhere.start(peers.relayUrl, eve);
    elsewhere.answers = { get_public_key: { result: publicKey } };
    const signerApps = new SignerPhone(eve);
    const query = signerApps.query.bind(signerApps);
    signerApps.query = async (request) =>
      request.type === 'get_public_key' ? { result: publicKey } : query(request);
    const here = new Client({ ...host, signerApps }, localOperator(peers)).login;
    expect(await here.loginWithNostrConnect(elsewhere.uri)).toBe(false);
    expect(await here.loginWithSigner('nostr_aegis')).toBe(false);
    expect(here.state.value).toEqual({});
  });

  test('takes whoever holds its key now, and leaves nothing to sign with after the logout', async ({
    peers,
  }) => {
    const key = generate64RandomHexChars();
    const owner = await newSigner(key);
    const elsewhere = await SignerElsewhere.start(peers.relayUrl, owner);
    const phone = new SignerPhone(owner);
    const device = { ...newDevice(), signerApps: phone };
    const start = () => new Client(device, localOperator(peers)).login;
    const readStored = async () => {
      const keys = new DBKeyManager(device.secureStore, device.storage);
      const database = await initAccountDatabase(device.storage, keys, owner.publicKey);
      const account = await AccountHelper.load(database);
      await database.closeDatabase();
      return account;
    };
    const logins = [
      (login: LoginManager) => login.loginWithNostrConnect(elsewhere.uri),
      (login: LoginManager) => login.loginWithPrivateKey(key),
      (login: LoginManager) => login.loginWithSigner('nostr_aegis'),
    ];
    for (const logIn of logins) {
      const before = start();
      expect(await logIn(before)).toBe(true);
      await before.logoutCircle();
      const login = start();
      expect(await login.autoLogin()).toBe(true);
      await login.joinCircle(peers.relayUrl);
      const { account, signer } = login.state.value;
      expect(account?.circles).toHaveLength(1);
      if (signer)
        expect(await Event.from({ kind: 1 }, signer)).toMatchObject({ pubkey: owner.publicKey });
      phone.isInstalled = false;
      expect(await login.hasLostSigner()).toBe(logIn === logins[2]);
      phone.isInstalled = true;
      await login.logoutAccount();
      expect(await readStored()).toMatchObject({
        circles: [{ relayUrl: peers.relayUrl }],
        encryptedPrivKey: '',
        nostrConnectUri: '',
        nostrConnectClientPrivkey: undefined,
      });
    }
    const asked = ['get_public_key', 'sign_event', 'sign_event'];
    expect(phone.queries.map(({ type }) => type)).toEqual(asked);

    // After a login with the key itself, the app is not needed any more.
    const login = start();
    await login.loginWithSigner('nostr_aegis');
    await login.loginWithPrivateKey(key);
    phone.isInstalled = false;
    expect(await login.hasLostSigner()).toBe(false);
    // The key stays on the device, since it may be stored nowhere else.
    phone.isInstalled = true;
    await login.loginWithSigner('nostr_aegis');
    expect(login.state.value.account?.encryptedPrivKey).not.toBe('');
  });

  test('is not kept waiting by a signer that does not answer', async ({ peers }) => {
    const elsewhere = await SignerElsewhere.start(peers.relayUrl, await newSigner());
    let approve = (_answer: { result: string }) => {};
    elsewhere.answers = {
      connect: new Promise((resolve) => {
        approve = resolve;
      }),
    };
    const { login } = new Client(newDevice(), localOperator(peers));
    const onLoginFailure = vi.fn();
    login.addObserver({ onLoginFailure });
    const waiting = login.loginWithNostrConnect(elsewhere.uri);
    await expect.poll(() => elsewhere.heard).toContain('connect');
    expect(await login.loginWithPrivateKey(generate64RandomHexChars())).toBe(true);
    const { currentPubkey } = login;
    approve({ result: 'ack' });
    expect(await waiting).toBe(false);
    expect(elsewhere.heard).toEqual(['connect']);
    expect(login.currentPubkey).toBe(currentPubkey);
    expect(onLoginFailure).not.toHaveBeenCalled();
    await login.logoutAccount();
  });

  test('is not opened any more when people have given the login up', async ({ peers }) => {
    const signer = await newSigner();
    const elsewhere = await SignerElsewhere.start(peers.relayUrl, signer);
    const { login } = new Client(newDevice(), localOperator(peers));
    const attempts = [
      () => login.loginWithNostrConnect(elsewhere.uri),
      () => login.loginWithPrivateKey(generate64RandomHexChars()),
    ];
    for (const attempt of attempts) {
      const waiting = attempt();
      login.giveUpLogin();
      expect(await waiting).toBe(false);
      expect(login.state.value).toEqual({});
      expect(await login.autoLogin()).toBe(false);
    }
  });

  test('is not opened by what is no key', async ({ peers }) => {
    const { login } = new Client(newDevice(), localOperator(peers));
    const onLoginFailure = vi.fn();
    login.addObserver({ onLoginFailure });
    const keys = ['', 'nsec', 'f'.repeat(63), '0'.repeat(64), 'f'.repeat(64)];
    for (const key of keys) expect(await login.loginWithPrivateKey(key)).toBe(false);
    const failure = {
      type: LoginFailureType.invalidKeyFormat,
      message: 'Invalid private key format',
    };
    expect(onLoginFailure.mock.calls).toEqual(keys.map(() => [expect.objectContaining(failure)]));
  });

  test('is not opened by a signer app that names nobody', async ({ peers }) => {
    const phone = new SignerPhone(await newSigner());
    phone.isAllowed = false;
    phone.decision = { result: 'rejected' };
    const device = { ...newDevice(), signerApps: phone };
    const { login } = new Client(device, localOperator(peers));
    expect(await login.loginWithSigner('nostr_aegis')).toBe(false);
    expect(await device.storage.list()).toEqual([]);
  });
});

async function keyOnDevice(device: Host, pubkey: string): Promise<string | undefined> {
  const keys = new DBKeyManager(device.secureStore, device.storage);
  const database = await initAccountDatabase(device.storage, keys, pubkey);
  const account = await AccountHelper.load(database);
  await database.closeDatabase();
  return account?.encryptedPrivKey;
}
