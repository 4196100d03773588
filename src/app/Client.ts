import type { OpenDatabase } from '../platform/OpenDatabase.ts';
import type { Host } from './Host.ts';

const PATIENCE = 10_000;

/** An example of BIP-340: https://github.com/bitcoin/bips/blob/master/bip-0340/test-vectors.csv */
const SIGNED = {
  id: '243f6a8885a308d313198a2e03707344a4093822299f31d0082efa98ec4e6c89',
  pubkey: 'dff1d77f2a671c5f36183726db2341be58feae1da2deced843240f7b502ba659',
  sig:
    '6896bd60eeae296db48a229ff71dfe071bde413e6d43f917dc8dcf8c78de3341' +
    '8906d11ac976abccb20b091292bff4ea897efcb639ea871cfa95f6de339e4b0a',
};

/** The whole app without its screens. Clients share nothing: two of them fit into one process. */
export class Client {
  private checked: Promise<OpenDatabase> | undefined;

  constructor(
    private readonly host: Host,
    private readonly relayUrl: string,
  ) {}

  /** Whether what a chat needs is there. Each fails with what is in the way. */
  readonly checks = {
    Database: () => inTime(this.checkDatabase()),
    Workers: () => inTime(this.checkWorkers()),
    Relay: () => inTime(this.checkRelay()),
  };

  private async checkDatabase(): Promise<void> {
    const visits = { name: 'visit', columns: { time: 'INTEGER' } };
    // The key is no secret, and neither is what it locks.
    this.checked ??= this.host.openDatabase('check', '00'.repeat(32), [visits]);
    const database = await this.checked;
    const time = Date.now();
    await database.write([{ table: 'visit', sql: 'INSERT INTO visit VALUES (?)', rows: [[time]] }]);
    const [visit] = await database.read('SELECT max(time) AS time FROM visit');
    if (visit?.time !== time) throw new Error('The database does not keep what is written');
  }

  private async checkWorkers(): Promise<void> {
    const [isValid] = await this.host.verifySignatures([SIGNED]);
    if (!isValid) throw new Error('Signatures are not read correctly');
  }

  private async checkRelay(): Promise<void> {
    const socket = await this.host.openSocket(this.relayUrl);
    const answer = new Promise<void>((resolve, reject) => {
      socket.onopen = () => socket.send(JSON.stringify(['PING', crypto.randomUUID()]));
      socket.onmessage = () => resolve();
      socket.onclose = () => reject(new Error(`Nobody answers at ${this.relayUrl}`));
    });
    return answer.finally(() => socket.close());
  }
}

function inTime<Answer>(answer: Promise<Answer>): Promise<Answer> {
  const late = new Promise<never>((_, reject) => {
    setTimeout(() => reject(new Error('No answer yet')), PATIENCE);
  });
  return Promise.race([answer, late]);
}
