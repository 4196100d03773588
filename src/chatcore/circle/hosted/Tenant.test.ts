import { expect, onTestFinished, vi } from 'vitest';
import type { Peers } from '../../../../dev/startPeers.ts';
import { test } from '../../../../tests/clients/clients.ts';
import type { Person } from '../../../../tests/clients/Person.ts';
import { Event } from '../../../nostr/Event.ts';
import { newMessage } from '../../chat/messages/MessageDBISAR.ts';
import { CircleMemberService } from './CircleMemberService.ts';
import { Tenant } from './Tenant.ts';

const SOMEBODY = '1'.repeat(64);

/** Puts a member into a hosted circle whose service answers with what the test says. */
async function enterHosted(person: Person, peers: Peers, answer: () => Promise<Response>) {
  await person.acceptInvitation(peers.tenants.create('family').invitationCode);
  const { circle, accountCircle } = person.core;
  const ask = vi.spyOn(circle.needs, 'httpFetch').mockImplementation(answer);
  const callBacks = { tenantInfoCallBack: vi.fn(), circleLostCallBack: vi.fn() };
  const members = new CircleMemberService(circle, accountCircle);
  return { ask, ...callBacks, tenant: new Tenant(circle, accountCircle, members, callBacks) };
}

function infoWith(members: string[], currentMembers = members.length): Response {
  const data = {
    tenant_id: 'family',
    name: 'Family',
    max_members: 50,
    current_members: currentMembers,
    tenant_admin_pubkey: SOMEBODY,
    members: members.map((pubkey) => ({ pubkey, role: 'member' })),
  };
  return Response.json({ status: 'success', data });
}

test('a circle is lost when its own service says so again a minute later, and its chats stay', async ({
  ann,
  peers,
}) => {
  const { login, needs } = ann.client;
  const user = ann.signer.publicKey;
  const ended = () => Response.json({ code: 'TENANT_NOT_FOUND' }, { status: 404 });
  const isMember = () => infoWith([SOMEBODY, user]);
  const lies: [loss: string | undefined, first: () => Response, second?: () => Response][] = [
    [undefined, ended, isMember],
    [undefined, isMember, ended],
    [undefined, () => Response.json({ code: 'TENANT_NOT_FOUND' }, { status: 500 })],
    [undefined, () => Response.json({ code: 'TENANT_NOT_FOUND' })],
    [undefined, () => Response.json({ error: 'Tenant not found' }, { status: 404 })],
    [undefined, () => new Response('Tenant not found', { status: 404 })],
    [undefined, () => infoWith([SOMEBODY])],
    [undefined, () => infoWith([])],
    [undefined, () => Response.error()],
    ['deleted', ended],
    ['removed', () => Response.json({ code: 'NOT_A_MEMBER' }, { status: 403 })],
  ];
  await ann.acceptInvitation(peers.tenants.create('family').invitationCode);
  const { relay } = ann.core.circle;
  await ann.core.messages.addMessage(newMessage({ messageId: 'kept', sender: SOMEBODY }));
  const onCircleLost = vi.fn();
  login.addObserver({ onCircleLost });

  let answer = isMember;
  vi.spyOn(needs, 'httpFetch').mockImplementation(async () => answer());
  const now = performance.now.bind(performance);
  let later = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => now() + later);
  for (const [loss, first, second = first] of lies) {
    answer = first;
    await ann.enterCircle(relay);
    for (const next of [first, first, second, second]) {
      answer = next;
      await ann.core.tenant.refresh().catch(() => {});
      later += 30_000;
    }
    expect(await ann.core.messages.loadMessageDBFromDB('kept')).toBeDefined();
    await ann.leaveCircle(); // by then everybody has heard of a loss
    const heard = onCircleLost.mock.calls.splice(0).map(([, reason]) => reason);
    expect(heard, `${first} ${second}`).toEqual(loss ? [loss] : []);
  }
});

test('a relay that refuses everything takes no circle away, and has the service asked now and then', async ({
  ann,
  peers,
}) => {
  const hosted = await enterHosted(ann, peers, async () => infoWith([ann.signer.publicKey]));
  vi.spyOn(peers.tenants, 'refusalOf').mockReturnValue('blocked: tenant not found');
  const { connect } = ann.core.circle;
  for (let i = 0; i < 50; i++) {
    const event = await Event.from({ kind: 1, content: String(i) }, ann.signer);
    expect(await connect.sendEvent(event)).toMatchObject({ status: false });
  }
  await expect.poll(() => hosted.tenantInfoCallBack).toHaveBeenCalled();
  expect(hosted.ask.mock.calls.length).toBeLessThan(6);
  expect(hosted.circleLostCallBack).not.toHaveBeenCalled();
  expect(ann.client.login.currentCircle?.name).toBe('family');
});

test('somebody who was removed learns of it, although the relay goes on as before', async ({
  ann,
  peers,
}) => {
  const { tenant, circleLostCallBack } = await enterHosted(ann, peers, async () =>
    Response.json({ code: 'NOT_A_MEMBER' }, { status: 403 }),
  );
  const toFake = ['setInterval', 'clearInterval', 'setTimeout', 'clearTimeout', 'performance'];
  vi.useFakeTimers({ toFake: toFake as never, shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  await tenant.init();
  for (const minutes of [5, 1]) await vi.advanceTimersByTimeAsync(minutes * 60_000);
  await expect.poll(() => circleLostCallBack.mock.calls).toEqual([['removed']]);
});

test('friends count as gone when the service leaves them out, and still does a minute later', async ({
  ann,
  peers,
}) => {
  const user = ann.signer.publicKey;
  let members: string[] = [];
  const { tenant } = await enterHosted(ann, peers, async () => infoWith(members));
  const friend = '2'.repeat(64);
  const [all, withoutFriend] = [[user, friend], [user]];
  let now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  const answers: [second: number, members: string[], isGone: boolean][] = [
    [0, all, false],
    [70, withoutFriend, false],
    [80, withoutFriend, false],
    [90, all, false],
    [100, withoutFriend, false],
    [155, withoutFriend, false],
    [165, withoutFriend, true],
    [170, all, false],
  ];
  for (const [second, answer, isGone] of answers) {
    members = answer;
    now = second * 1000;
    await tenant.refresh();
    expect(tenant.isGone(friend), `after ${second} s`).toBe(isGone);
  }
});
