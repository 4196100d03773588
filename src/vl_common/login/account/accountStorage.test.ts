import { describe, expect, test, vi } from 'vitest';
import { newDevice } from '../../../../tests/clients/newDevice.ts';
import { memoryFiles } from '../../../../tests/support/memoryFiles.ts';
import { memorySecureStore } from '../../../../tests/support/memorySecureStore.ts';
import { Circle, CircleType } from '../../../chatcore/circle/Circle.ts';
import { CircleISAR } from '../../../chatcore/circle/CircleISAR.ts';
import { getDatabaseName } from '../../../chatcore/common/database/getDatabaseName.ts';
import { put, remove } from '../../../chatcore/common/database/recordType.ts';
import { sqliteStore } from '../../../platform/sqlite/sqliteStore.ts';
import { AccountDataISAR } from './AccountDataISAR.ts';
import { AccountHelper } from './AccountHelper.ts';
import { AccountHelperEx } from './AccountHelperEx.ts';
import { type AccountModel, LoginType } from './AccountModel.ts';
import { AccountPathManager } from './AccountPathManager.ts';
import { DBKeyManager } from './DBKeyManager.ts';
import { initAccountDatabase } from './initAccountDatabase.ts';

const ANN = 'a'.repeat(64);
const BOB = 'b'.repeat(64);
const KEY_ENTRY = 'varlo_db_enc_key';

async function newPhone() {
  const databases = await sqliteStore('');
  const entries = new Map<string, string>();
  const store = memorySecureStore(entries);
  const keys = new DBKeyManager(store, databases);
  const files = memoryFiles();
  const here = { publicKey: ANN, circleId: 'home' };
  const paths = new AccountPathManager(files, databases, () => here);
  const openAccount = (publicKey = ANN) => initAccountDatabase(databases, keys, publicKey);
  return { databases, entries, store, keys, files, here, paths, openAccount };
}

describe('the key of the databases', () => {
  test('is made once and read back, however many ask at the same time', async () => {
    const { databases, entries, store, keys } = await newPhone();
    entries.set(KEY_ENTRY, '');
    const [first, second] = await Promise.all([keys.getKey(), keys.getKey()]);
    expect(first).toMatch(/^[0-9a-f]{64}$/);
    expect(second).toBe(first);
    expect(Buffer.from(entries.get(KEY_ENTRY) ?? '', 'base64').toString('hex')).toBe(first);
    expect(await new DBKeyManager(store, databases).getKey()).toBe(first);
  });

  test('is not replaced when it cannot be read, or by a second tab', async () => {
    const { databases, entries, store, keys } = await newPhone();
    const list = vi.spyOn(databases, 'list').mockRejectedValueOnce(new Error('another tab'));
    await expect(keys.getKey()).rejects.toThrow('another tab');
    expect(entries.size).toBe(0);
    const key = await keys.getKey();
    list.mockRestore();

    const get = vi.spyOn(store, 'get').mockRejectedValueOnce(new Error('the keystore is locked'));
    const later = new DBKeyManager(store, databases);
    await expect(later.getKey()).rejects.toThrow('the keystore is locked');
    get.mockRestore();
    expect(await later.getKey()).toBe(key);

    entries.set(KEY_ENTRY, 'AAAA');
    await expect(new DBKeyManager(store, databases).getKey()).rejects.toThrow('damaged');
    expect(entries.get(KEY_ENTRY)).toBe('AAAA');
  });

  test('counts as lost only when no other tab is making it', async () => {
    const { databases, store, openAccount } = await newPhone();
    const { list } = databases;
    vi.spyOn(databases, 'list').mockImplementationOnce(async () => {
      await (await openAccount()).closeDatabase(); // the other tab ends, and this one gets the databases
      return list.call(databases);
    });
    await new DBKeyManager(store, databases).forgetLost();
    expect(await databases.list()).toHaveLength(1);
  });
});

describe('a stored account', () => {
  const full: AccountModel = {
    pubkey: ANN,
    loginType: LoginType.remoteSigner,
    encryptedPrivKey: '',
    defaultPassword: '',
    nostrConnectUri: 'bunker://x',
    nostrConnectClientPrivkey: 'c'.repeat(64),
    circles: [],
    createdAt: 1,
    lastLoginAt: 2,
    lastLoginCircleId: 'home',
    removedCircleId: 'work',
    pushToken: 'token',
  };

  test('comes back as it was saved, without what it no longer has', async () => {
    const { openAccount } = await newPhone();
    const db = await openAccount();
    expect(await AccountHelper.load(db)).toBeUndefined();
    await AccountHelper.save(db, { ...full, privateKey: 'never stored' });
    expect(await AccountHelper.load(db)).toEqual(full);
    const rows = await db.find(AccountDataISAR);
    expect(JSON.stringify(rows)).not.toContain('never stored');

    const smaller = { ...full, lastLoginCircleId: undefined, pushToken: undefined };
    await AccountHelper.save(db, smaller);
    expect(await AccountHelper.load(db)).toEqual(smaller);
  });

  test('is none when it is incomplete, and signs with a key when nobody knows how', async () => {
    const { openAccount } = await newPhone();
    const db = await openAccount();
    await AccountHelper.save(db, full);
    await db.write(put(AccountDataISAR, { keyName: 'login_type', intValue: 7, updatedAt: 0 }));
    expect((await AccountHelper.load(db))?.loginType).toBe(LoginType.nesc);
    await db.write(remove(AccountDataISAR, "WHERE keyName = 'default_password'"));
    expect(await AccountHelper.load(db)).toBeUndefined();
  });

  test('gives its private key, and never one that is not its own', async () => {
    const { threads } = newDevice();
    const [privateKey, defaultPassword] = ['1'.padStart(64, '0'), 'a password'];
    const pubkey = await threads.runOtherTask.getPublicKey(privateKey);
    const { encryptPrivateKey } = threads.runAlgorithmTask;
    const encryptedPrivKey = await encryptPrivateKey(privateKey, defaultPassword);
    const account = { ...full, pubkey, encryptedPrivKey, defaultPassword };
    expect(await AccountHelperEx.getPrivateKey(account, threads)).toBe(privateKey);
    const wrong = { ...account, defaultPassword: 'another' };
    await expect(AccountHelperEx.getPrivateKey(wrong, threads)).rejects.toThrow('does not belong');
    const { getEncodedPrivkey } = AccountHelperEx;
    expect([getEncodedPrivkey(account), getEncodedPrivkey({ ...account, privateKey })]).toEqual([
      '',
      expect.stringMatching(/^nsec1/),
    ]);
  });

  test('takes over its older list of circles once', async () => {
    const { openAccount } = await newPhone();
    const db = await openAccount();
    const old = [
      { id: 'home', name: 'Home', relayUrl: 'wss://home', ownerPubkey: null },
      { id: 'near', name: 'Near', relayUrl: '', type: 'meshchat', ownerPubkey: ANN },
    ];
    await AccountHelper.save(db, full);
    const row = { keyName: 'circles', stringValue: JSON.stringify(old), updatedAt: 0 };
    await db.write(put(AccountDataISAR, row));
    const circles = [
      Circle.from({ id: 'home', name: 'Home', relayUrl: 'wss://home' }),
      Circle.from({
        id: 'near',
        name: 'Near',
        relayUrl: '',
        type: CircleType.meshchat,
        ownerPubkey: ANN,
      }),
    ];
    expect((await AccountHelper.load(db))?.circles).toEqual(circles);
    expect((await AccountHelper.load(db))?.circles).toEqual(circles);
    await db.write(remove(CircleISAR, ''));
    expect((await AccountHelper.load(db))?.circles).toEqual([]);
  });
});

describe('files and databases', () => {
  async function fillPhone() {
    const phone = await newPhone();
    const key = await phone.keys.getKey();
    const open = (publicKey: string, circleId: string) =>
      phone.databases.open(getDatabaseName(publicKey, circleId), key, []);
    for (const publicKey of [ANN, BOB]) {
      await (await phone.openAccount(publicKey)).closeDatabase();
      for (const circleId of ['home', 'work']) {
        await (await open(publicKey, circleId)).close();
        const picture = `${phone.paths.getCircleImageCachePath(publicKey, circleId)}/a`;
        await phone.files.write(picture, new Blob(['a']));
      }
    }
    return { ...phone, open };
  }

  test('of a circle or an account go together, and nothing else goes with them', async () => {
    const { databases, files, paths } = await fillPhone();
    expect(await paths.deleteCircleFolder(ANN, 'home')).toBe(true);
    expect(await paths.deleteCircleFolder(ANN, 'never there')).toBe(true);
    expect(await databases.list()).not.toContain(getDatabaseName(ANN, 'home'));
    expect((await files.list(`accounts/${ANN}/circles`)).folders).toEqual(['work']);

    expect(await paths.deleteAccountFolder(ANN)).toBe(true);
    const left = [`account_${BOB}`, getDatabaseName(BOB, 'home'), getDatabaseName(BOB, 'work')];
    expect(await databases.list()).toEqual(left);
    expect((await files.list('accounts')).folders).toEqual([BOB]);
  });

  test('stay when a database is still in use', async () => {
    const { databases, files, paths, open } = await fillPhone();
    const log = vi.spyOn(console, 'error').mockReturnValue();
    await open(ANN, 'home');
    expect(await paths.deleteCircleFolder(ANN, 'home')).toBe(false);
    expect(await databases.list()).toContain(getDatabaseName(ANN, 'home'));
    expect((await files.list(`accounts/${ANN}/circles`)).folders).toContain('home');
    log.mockRestore();
  });

  test('for a moment only are cleared in all circles, and nothing else is', async () => {
    const { files, here, paths } = await fillPhone();
    const path = await paths.createTempFile('jpg');
    expect(path).toMatch(/^accounts\/a+\/circles\/home\/cache\/Temp\/[0-9a-f-]{36}\.jpg$/);
    expect(await paths.createTempFile()).not.toContain('.');
    Object.assign(here, { publicKey: BOB, circleId: 'work' });
    await paths.createTempFile('png');
    expect(await paths.clearAllTempFolders()).toBe(3);
    expect(await paths.clearAllTempFolders()).toBe(0);
    await expect(files.read(path)).rejects.toThrow();
    await files.read(`${paths.getCircleImageCachePath(ANN, 'home')}/a`);

    here.circleId = '';
    await expect(paths.createTempFile()).rejects.toThrow(
      'Failed to create temp file: Error: Invalid circle ID',
    );
    here.publicKey = '';
    await expect(paths.createTempFile()).rejects.toThrow('Invalid pubkey');
  });
});
