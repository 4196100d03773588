/*
 * Runs the bare MLS library in a worker, as a measure for the app's own group code. `begin` has to
 * come first: it builds a group and keeps the states of one writer and one reader. `write` then
 * encrypts from the writer's state and leaves its messages for `read`, which decrypts them from
 * the reader's. Neither stores the state it ends with, so each run starts from the same point.
 */
import {
  type CiphersuiteImpl,
  type ClientState,
  createApplicationMessage,
  createCommit,
  createGroup,
  emptyPskIndex,
  generateKeyPackage,
  getCiphersuiteFromName,
  getCiphersuiteImpl,
  joinGroup,
  type PrivateMessage,
  type Proposal,
  processPrivateMessage,
} from 'ts-mls';
import { offer } from '../src/platform/threads/remote.ts';

const CIPHERSUITE = 'MLS_128_DHKEMX25519_AES128GCM_SHA256_Ed25519';
const capabilities = {
  versions: ['mls10' as const],
  ciphersuites: [CIPHERSUITE as typeof CIPHERSUITE],
  extensions: [],
  proposals: [],
  credentials: ['basic' as const],
};

let suite: CiphersuiteImpl;
let writer: ClientState;
let reader: ClientState;
let messages: PrivateMessage[] = [];

/** Runs only the library's own calls. They don't change the states that they get, so each can be repeated. */
const bareGroups = {
  // Counts the founder: with 3 members, two are invited, and the first of these becomes the
  // reader. Fewer than 2 throw.
  async begin(members: number): Promise<void> {
    // Has to be there before `newMember` is called, which reads it from the module.
    suite = await getCiphersuiteImpl(getCiphersuiteFromName(CIPHERSUITE));
    const [founder, ...others] = await Promise.all(Array.from({ length: members }, newMember));
    const [invited] = others;
    if (!founder || !invited) throw new Error('A group has two members at least');
    const id = new Uint8Array(32);
    const alone = await createGroup(id, founder.publicPackage, founder.privatePackage, [], suite);
    // One commit adds all the others. The ratchet tree travels in the welcome, so `joinGroup`
    // needs no copy of it from elsewhere.
    const { newState, welcome } = await createCommit(
      { state: alone, cipherSuite: suite },
      { extraProposals: others.map(addition), ratchetTreeExtension: true },
    );
    if (!welcome) throw new Error('Nobody is invited');
    // The state after the commit. In `alone` the founder is still the only member, and the reader
    // could not decrypt what is written from there.
    writer = newState;
    const { publicPackage, privatePackage } = invited;
    reader = await joinGroup(welcome, publicPackage, privatePackage, emptyPskIndex, suite);
  },

  async write(texts: string[]): Promise<void> {
    // Each message continues from the state that the last one left, but only in this local
    // variable.
    let state = writer;
    messages = [];
    for (const text of texts) {
      const bytes = new TextEncoder().encode(text);
      const { newState, privateMessage } = await createApplicationMessage(state, bytes, suite);
      state = newState;
      messages.push(privateMessage);
    }
  },

  // Reads what the last `write` left, in the order of writing. Without a `write` there is nothing
  // to do.
  async read(): Promise<void> {
    let state = reader;
    for (const message of messages) {
      const result = await processPrivateMessage(state, message, emptyPskIndex, suite);
      state = result.newState;
    }
  },

  // Drops the new state, so the group has the same size at each repetition. Making the newcomer's
  // key package is part of the measured work.
  async add(): Promise<void> {
    const extraProposals = [addition(await newMember())];
    await createCommit(
      { state: writer, cipherSuite: suite },
      { extraProposals, ratchetTreeExtension: true },
    );
  },
};

export type BareGroups = typeof bareGroups;

type Member = Awaited<ReturnType<typeof newMember>>;

function newMember() {
  const credential = {
    credentialType: 'basic' as const,
    identity: crypto.getRandomValues(new Uint8Array(32)),
  };
  // From zero to 2 to the power of 40 seconds, so a key package is valid whenever the benchmark
  // runs.
  const lifetime = { notBefore: 0n, notAfter: 1n << 40n };
  return generateKeyPackage(credential, capabilities, lifetime, [], suite);
}

function addition({ publicPackage }: Member): Proposal {
  return { proposalType: 'add', add: { keyPackage: publicPackage } };
}

offer(bareGroups);
