import { expect, onTestFinished, vi } from 'vitest';
import type { Peers } from '../../../../dev/startPeers.ts';
import { test } from '../../../../tests/clients/clients.ts';
import type { Person } from '../../../../tests/clients/Person.ts';
import { Event } from '../../../nostr/Event.ts';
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

test('only a service that clearly says so takes a circle away', async ({ ann, peers }) => {
  const user = ann.signer.publicKey;
  const answers: [loss: string | undefined, answer: () => Response][] = [
    ['deleted', () => Response.json({ code: 'TENANT_NOT_FOUND' }, { status: 404 })],
    ['removed', () => Response.json({ code: 'NOT_A_MEMBER' }, { status: 403 })],
    ['removed', () => Response.json({ error: 'Not a member of this tenant' }, { status: 403 })],
    ['removed', () => infoWith([SOMEBODY])],
    [undefined, () => infoWith([SOMEBODY, user])],
    [undefined, () => infoWith([])],
    [undefined, () => infoWith([SOMEBODY], 2)],
    [undefined, () => Response.json({ error: 'Invalid signature' }, { status: 401 })],
    [undefined, () => new Response('<html>Not found</html>', { status: 404 })],
    [
      undefined,
      () => {
        throw new TypeError('Failed to fetch');
      },
    ],
  ];
  let respond = () => infoWith([]);
  const { tenant, circleLostCallBack } = await enterHosted(ann, peers, async () => respond());
  for (const [loss, answer] of answers) {
    respond = answer;
    circleLostCallBack.mockClear();
    await tenant.refresh().catch(() => {});
    expect(circleLostCallBack.mock.calls, String(answer)).toEqual(loss ? [[loss]] : []);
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
    infoWith([SOMEBODY]),
  );
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  await tenant.init();
  expect(circleLostCallBack).not.toHaveBeenCalled();
  vi.advanceTimersByTime(5 * 60_000);
  await expect.poll(() => circleLostCallBack.mock.calls).toEqual([['removed']]);
});

test('friends count as gone once the service has left them out twice', async ({ ann, peers }) => {
  const user = ann.signer.publicKey;
  let members: string[] = [];
  const { tenant } = await enterHosted(ann, peers, async () => infoWith(members));
  const friend = '2'.repeat(64);
  const answers: [members: string[], isGone: boolean][] = [
    [[user, friend], false],
    [[user], false],
    [[user, friend], false],
    [[user], false],
    [[user], true],
    [[user, friend], false],
  ];
  for (const [answer, isGone] of answers) {
    members = answer;
    await tenant.refresh();
    expect(tenant.isGone(friend), answer.join()).toBe(isGone);
  }
});
