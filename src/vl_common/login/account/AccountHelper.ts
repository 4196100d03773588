import { Circle } from '../../../chatcore/circle/Circle.ts';
import { CircleISAR } from '../../../chatcore/circle/CircleISAR.ts';
import type { DBISAR } from '../../../chatcore/common/database/DBISAR.ts';
import { put, remove } from '../../../chatcore/common/database/recordType.ts';
import { asList, parseJson } from '../../../nostr/checked.ts';
import { AccountDataISAR } from './AccountDataISAR.ts';
import { type AccountModel, LoginType } from './AccountModel.ts';

/** Keeps an account in its database: a row for each value, and one for each circle. */
export const AccountHelper = {
  /** Stores everything but the circles. Values that the account no longer has are deleted. */
  async save(db: DBISAR, account: AccountModel): Promise<void> {
    const updatedAt = Date.now();
    const rows = Object.entries(valuesOf(account)).map(([keyName, value]) =>
      typeof value === 'number'
        ? { keyName, intValue: value, updatedAt }
        : { keyName, stringValue: value, updatedAt },
    );
    const isEmpty = 'WHERE coalesce(stringValue, intValue, doubleValue, boolValue) IS NULL';
    await db.write(put(AccountDataISAR, ...rows), remove(AccountDataISAR, isEmpty));
  },

  /** Returns nothing when no login has been completed here. */
  async load(db: DBISAR): Promise<AccountModel | undefined> {
    const rows = new Map((await db.find(AccountDataISAR)).map((row) => [row.keyName, row]));
    const text = (keyName: string) => rows.get(keyName)?.stringValue;
    const integer = (keyName: string) => rows.get(keyName)?.intValue;
    const pubkey = text('pubkey');
    const loginType = integer('login_type');
    const encryptedPrivKey = text('encrypted_priv_key');
    const defaultPassword = text('default_password');
    const nostrConnectUri = text('nostr_connect_uri');
    if (
      pubkey === undefined ||
      loginType === undefined ||
      encryptedPrivKey === undefined ||
      defaultPassword === undefined ||
      nostrConnectUri === undefined
    ) {
      return undefined;
    }
    return {
      pubkey,
      loginType: Object.values(LoginType).find((type) => type === loginType) ?? LoginType.nesc,
      encryptedPrivKey,
      defaultPassword,
      nostrConnectUri,
      nostrConnectClientPrivkey: text('nostr_connect_client_privkey'),
      circles: await loadCircles(db, text('circles')),
      createdAt: integer('created_at') ?? Date.now(),
      lastLoginAt: integer('last_login_at') ?? Date.now(),
      lastLoginCircleId: text('last_login_circle_id'),
      removedCircleId: text('removed_circle_id'),
      pushToken: text('push_token'),
    };
  },
};

function valuesOf(account: AccountModel): Record<string, string | number | undefined> {
  return {
    pubkey: account.pubkey,
    login_type: account.loginType,
    encrypted_priv_key: account.encryptedPrivKey,
    default_password: account.defaultPassword,
    created_at: account.createdAt,
    last_login_at: account.lastLoginAt,
    nostr_connect_uri: account.nostrConnectUri,
    last_login_circle_id: account.lastLoginCircleId,
    removed_circle_id: account.removedCircleId,
    push_token: account.pushToken,
    nostr_connect_client_privkey: account.nostrConnectClientPrivkey,
  };
}

/** `old` is the list in JSON that an account had before its circles were records. It is taken over once. */
async function loadCircles(db: DBISAR, old: string | undefined): Promise<Circle[]> {
  const stored = await db.find(CircleISAR, 'ORDER BY id');
  if (stored.length || old === undefined) return stored.map(Circle.fromISAR);
  try {
    const circles = asList(parseJson(old)).map(Circle.fromJson);
    const records = circles.map(Circle.toISAR);
    await db.write(
      put(CircleISAR, ...records),
      remove(AccountDataISAR, "WHERE keyName = 'circles'"),
    );
    return circles;
  } catch (error) {
    console.error('Failed to parse circles from deprecated keyCircles:', error);
    return [];
  }
}
