import { test as base, type TestContext } from 'vitest';
import { localOperator } from '../../dev/localOperator.ts';
import { type Peers, startPeers } from '../../dev/startPeers.ts';
import { Person } from './Person.ts';

/** Each test names the people it needs. They are signed in, each on a device of their own, in the local relay's circle. */
export const test = base.extend<{
  peers: Peers;
  ann: Person;
  bob: Person;
  cid: Person;
  dan: Person;
}>({
  peers: servePeers,
  ann: enterCircle,
  bob: enterCircle,
  cid: enterCircle,
  dan: enterCircle,
});

async function servePeers(
  { task: _task }: TestContext,
  use: (peers: Peers) => Promise<void>,
): Promise<void> {
  const peers = await startPeers();
  await use(peers);
  await peers.close();
}

async function enterCircle(
  { peers }: { peers: Peers },
  use: (person: Person) => Promise<void>,
): Promise<void> {
  const person = await Person.signUp(localOperator(peers));
  await person.enterCircle(peers.relayUrl);
  await use(person);
  await person.leaveCircle();
}
