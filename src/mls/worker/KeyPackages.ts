import { bytesToHex, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import {
  type Capabilities,
  type CiphersuiteImpl,
  generateKeyPackage,
  type KeyPackage,
  type Lifetime,
  type PrivateKeyPackage,
} from 'ts-mls';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import { Failure } from '../../platform/Failure.ts';
import type { EngineTable } from './EngineTable.ts';
import { GROUP_DATA_EXTENSION } from './groupData.ts';
import { identity, ownerOf } from './members.ts';
import {
  makeKeyPackageRef,
  verifyKeyPackage,
  verifyLeafNodeSignatureKeyPackage,
} from './mlsInternals.ts';
import { decodeKeyPackage, encodeKeyPackage } from './mlsMessages.ts';
import { CIPHERSUITE } from './suite.ts';

const LAST_RESORT_EXTENSION = 10;
const ONE_DAY = 86_400;

export interface OwnKeyPackage {
  publicPackage: KeyPackage;
  privatePackage: PrivateKeyPackage;
}

/** The user's key packages. They are permanent (last resort): each is good for any number of invitations. */
export class KeyPackages {
  constructor(
    private readonly table: EngineTable,
    private readonly suite: CiphersuiteImpl,
  ) {}

  /** The private half is on disk before anybody sees the public one. */
  async create(publicKey: string, secondsValid: number): Promise<string> {
    const now = currentUnixTimestampSeconds();
    const lifetime = {
      notBefore: BigInt(now - ONE_DAY), // for those whose clock is slow
      notAfter: BigInt(now + secondsValid),
    };
    const { publicPackage, privatePackage } = await this.generate(publicKey, lifetime);
    const saved: SavedKeyPackage = {
      encoded: bytesToHex(encodeKeyPackage(publicPackage)),
      initKey: bytesToHex(privatePackage.initPrivateKey),
      leafKey: bytesToHex(privatePackage.hpkePrivateKey),
      signatureKey: bytesToHex(privatePackage.signaturePrivateKey),
    };
    const path = pathOf(await this.reference(publicPackage));
    await this.table.write([this.table.put([path, utf8ToBytes(JSON.stringify(saved))])]);
    return saved.encoded;
  }

  generate(publicKey: string, lifetime: Lifetime): Promise<OwnKeyPackage> {
    const capabilities: Capabilities = {
      versions: ['mls10'],
      ciphersuites: [CIPHERSUITE],
      extensions: [LAST_RESORT_EXTENSION, GROUP_DATA_EXTENSION],
      proposals: [],
      credentials: ['basic'],
    };
    const lastResort = { extensionType: LAST_RESORT_EXTENSION, extensionData: new Uint8Array() };
    return generateKeyPackage(
      identity(publicKey),
      capabilities,
      lifetime,
      [lastResort],
      this.suite,
    );
  }

  /** Finds a key package by its reference, which is its name in a welcome. */
  async find(reference: string): Promise<OwnKeyPackage | undefined> {
    const bytes = await this.table.get(pathOf(reference));
    if (!bytes) return undefined;
    const saved: SavedKeyPackage = JSON.parse(new TextDecoder().decode(bytes));
    return {
      publicPackage: decodeKeyPackage(hexToBytes(saved.encoded)),
      privatePackage: {
        initPrivateKey: hexToBytes(saved.initKey),
        hpkePrivateKey: hexToBytes(saved.leafKey),
        signaturePrivateKey: hexToBytes(saved.signatureKey),
      },
    };
  }

  async reference(keyPackage: KeyPackage): Promise<string> {
    return bytesToHex(await makeKeyPackageRef(keyPackage, this.suite.hash));
  }

  /** Fails when it is damaged, expired, or not signed with its own key. */
  async check(encoded: string): Promise<KeyPackage> {
    const keyPackage = readKeyPackage(encoded);
    const { leafNode } = keyPackage;
    const { signature } = this.suite;
    const isGenuine =
      (await verifyKeyPackage(keyPackage, signature)) &&
      (await verifyLeafNodeSignatureKeyPackage(leafNode, signature));
    if (!isGenuine) throw new Error('The key package is forged');
    const now = BigInt(currentUnixTimestampSeconds());
    const { notAfter, notBefore } = leafNode.lifetime;
    if (notAfter < now) throw new Error(describeLifetime(ownerOf(leafNode)));
    // It is valid from the day before it was made.
    if (notBefore > now) throw new Failure('WrongClockError', 'The key package is from tomorrow');
    return keyPackage;
  }

  /** Takes one key package for each member, in the same order. */
  async checkAll(encoded: string[], members: string[]): Promise<KeyPackage[]> {
    const keyPackages = await Promise.all(encoded.map((text) => this.check(text)));
    const owners = keyPackages.map(({ leafNode }) => ownerOf(leafNode));
    if (owners.length !== members.length || owners.some((owner, i) => owner !== members[i])) {
      throw new Error('A key package belongs to somebody else than the person invited');
    }
    return keyPackages;
  }
}

interface SavedKeyPackage {
  encoded: string;
  initKey: string;
  leafKey: string;
  signatureKey: string;
}

export function readKeyPackage(encoded: string): KeyPackage {
  let bytes: Uint8Array;
  try {
    bytes = hexToBytes(encoded);
  } catch {
    throw new Error('The key package is damaged');
  }
  return decodeKeyPackage(bytes);
}

/** Callers look for this object in the message, to say whose key package has expired. */
function describeLifetime(owner: string): string {
  return JSON.stringify({
    error_type: 'KEY_PACKAGE_INVALID_LIFETIME',
    message: 'The key package has expired',
    member_pubkey: owner,
  });
}

function pathOf(reference: string): string {
  return `key-package/${reference}`;
}
