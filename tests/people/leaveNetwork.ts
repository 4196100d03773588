import type { Page } from 'playwright';
import { WebSocket } from 'ws';
import { untilStored } from './untilStored.ts';

/** What a phone in a tunnel still has. */
interface Radio {
  /** Out of reach for a while, or Bluetooth is off. */
  turnOff(): void;
  turnOn(): void;
}

/** Starts the app anew, in a page that reaches only the hub that stands in for Bluetooth. */
export async function leaveNetwork(page: Page): Promise<Radio> {
  const connections = new Set<WebSocket>();
  let isOn = true;
  const context = page.context();
  await context.routeWebSocket(/./, async (inPage) => {
    if (!isOn || !inPage.url().includes('/mesh?')) return inPage.close();
    const connection = new WebSocket(inPage.url());
    connections.add(connection);
    connection.on('message', (data: Buffer, isBinary) =>
      inPage.send(isBinary ? data : String(data)),
    );
    connection.on('close', () => {
      connections.delete(connection);
      void inPage.close();
    });
    inPage.onMessage((data) => connection.send(data));
    inPage.onClose(() => connection.close());
  });
  await untilStored(page);
  await context.setOffline(true);
  await page.reload();
  return {
    turnOff() {
      isOn = false;
      for (const connection of connections) connection.close();
    },
    turnOn() {
      isOn = true;
    },
  };
}
