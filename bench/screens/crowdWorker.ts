import { EncryptionService } from '../../src/mesh/encryption/EncryptionService.ts';
import { MeshChatPluginService } from '../../src/mesh/MeshChatPluginService.ts';
import { HubRadio } from '../../src/platform/browser/HubRadio.ts';

const PHONES = 50;
const nothing = async () => {};

/** Phones that greet, and then write so many texts in ten seconds. What they do takes no time from this one. */
addEventListener('message', async ({ data: { hub, texts } }) => {
  const phones = await Promise.all(Array.from({ length: PHONES }, (_, i) => enter(hub, i)));
  while (phones.some(({ radio }) => radio.near.size < PHONES)) await sleep(10);
  for (let i = 0; i < texts; i++) {
    const text = { content: `Text ${i}`, timestamp: Date.now() };
    await phones[i % PHONES]?.mesh.sendBroadcastMessage(text);
    await sleep(10_000 / texts);
  }
});

async function enter(hub: string, i: number) {
  const id = i.toString(16).padStart(8, '0');
  const radio = new HubRadio(hub, async (url) => new WebSocket(url));
  const mesh = new MeshChatPluginService(
    radio,
    await EncryptionService.create(),
    id,
    () => `Person ${i}`,
    {
      peerCallBack() {},
      messageCallBack() {},
      deliveredCallBack: nothing,
      newKeysCallBack: nothing,
    },
  );
  radio.onPeer = (peer) => mesh.meet(peer);
  radio.start(id);
  return { mesh, radio };
}

function sleep(duration: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, duration));
}
