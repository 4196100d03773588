import { test as base } from 'vitest';
import { localFeatures, localOperator } from '../../dev/localOperator.ts';
import { type Peers, type PeersOptions, startPeers } from '../../dev/startPeers.ts';
import type { Operator } from '../../src/chatcore/common/config/Operator.ts';
import { MoodyRelay } from '../support/MoodyRelay.ts';
import { Person } from './Person.ts';

/** Each test names the people it needs. They are signed in, each on a device of their own, in the local relay's circle. */
export const test = base.extend<{
  peers: Peers;
  /** For tests that need another relay than the usual one. */
  relayOptions: PeersOptions;
  /** For those who are to reach the local relay only as the test wants: they enter `relay.url`. */
  relay: MoodyRelay;
  operator: Operator;
  ann: Person;
  bob: Person;
  cid: Person;
  dan: Person;
}>({
  peers: servePeers,
  relayOptions: {},
  relay: async ({ peers }, use) => use(await MoodyRelay.start(peers.relayUrl)),
  operator: async ({ peers }, use) => use(localOperator(peers)),
  ann: enterCircle,
  bob: enterCircle,
  cid: enterCircle,
  dan: enterCircle,
});

/** The same, where the operator has opened the circles to the rest of Nostr. */
export const extendedTest = test.extend<{ operator: Operator }>({
  operator: async ({ peers }, use) =>
    use({ ...localOperator(peers), extendedFeatures: localFeatures(peers.fileUrl) }),
});

/** Where the operator has not, whatever the variable says. */
export const reducedTest = test.extend<{ operator: Operator }>({
  operator: async ({ peers }, use) => use(reducedOperator(peers)),
});

export function reducedOperator(peers: Peers): Operator {
  const { extendedFeatures: _, ...operator } = localOperator(peers);
  return operator;
}

/** Opens a hosted circle, which these people enter. The first one is its administrator. */
export async function enterHosted({ tenants }: Peers, ...people: Person[]): Promise<void> {
  const { invitationCode } = tenants.create('family');
  for (const person of people) await person.acceptInvitation(invitationCode);
}

async function servePeers(
  { relayOptions }: { relayOptions: PeersOptions },
  use: (peers: Peers) => Promise<void>,
): Promise<void> {
  // All of them call from the same address.
  const peers = await startPeers({ mostFrames: Number.POSITIVE_INFINITY, ...relayOptions });
  await use(peers);
  await peers.close();
}

async function enterCircle(
  { peers, operator }: { peers: Peers; operator: Operator },
  use: (person: Person) => Promise<void>,
): Promise<void> {
  const person = await Person.signUp(operator);
  await person.enterCircle(peers.relayUrl);
  await use(person);
  await person.leaveCircle();
}
