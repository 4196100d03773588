import { asObject, asText, parseJson } from '../../../nostr/checked.ts';
import { APP_DATA, Nip78 } from '../../../nostr/codecs/Nip78.ts';
import type { Event } from '../../../nostr/Event.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { ConnectStatus } from '../network/ConnectStatus.ts';
import { RelayKind } from '../network/RelayKind.ts';
import { ConfigDBISAR } from './ConfigDBISAR.ts';
import { ProxySettings } from './ProxySettings.ts';

const NAME = 'varlo-config';

/** Which alias each published entry replaces, and what stands before the new one. */
const replacements = [
  { endpoint: 'publicRelay', entry: 'wssdnsnew', scheme: 'wss://' },
  { endpoint: 'webHost', entry: 'httpsdnsnew', scheme: '' },
  { endpoint: 'mintHost', entry: 'mintdnsnew', scheme: '' },
  { endpoint: 'relayGroupsServer', entry: 'wssgroupdns', scheme: 'wss://' },
] as const;

/** What the operator publishes for all clients: where its servers answer when their names are not found. */
export class Config {
  private current: ConfigDBISAR | undefined;
  private proxySettings: ProxySettings | undefined;

  constructor(private readonly circle: OpenCircle) {}

  /** Uses what is stored, and asks each general relay for something newer. */
  async initConfig(): Promise<void> {
    const { connect, database } = this.circle;
    connect.addConnectStatusListener((relay, status, relayKinds) => {
      const isAsked = status === ConnectStatus.open && relayKinds.includes(RelayKind.general);
      if (isAsked) this.loadConfigFromRelay(relay);
    });
    const [stored] = await database.find(ConfigDBISAR, 'WHERE d = ?', [NAME]);
    if (!stored) return;
    this.proxySettings = ProxySettings.fromJsonString(stored.proxyJson);
    this.use(stored);
  }

  private loadConfigFromRelay(relay: string): void {
    const { connect, needs } = this.circle;
    const { publisherKey } = needs.operator;
    if (!publisherKey) return;
    const authors = [publisherKey];
    const filter = { kinds: [APP_DATA], authors, '#d': [NAME], limit: 1 };
    connect.addSubscription([filter], (event) => this.handleAppData(event), { relays: [relay] });
  }

  /** A relay may send anything, also a copy that is long out of date. */
  private handleAppData(event: Event): void {
    const { d, pubkey, createAt, content } = Nip78.decodeAppData(event);
    if (d !== NAME || pubkey !== this.circle.needs.operator.publisherKey) return;
    if (this.current && createAt < this.current.time) return;
    const proxyJson = this.proxySettings ? JSON.stringify(this.proxySettings) : '';
    const config = { d, eventId: event.id, time: createAt, configJson: content, proxyJson };
    this.use(config);
    this.circle.database.saveToDB(ConfigDBISAR, config);
  }

  private use(config: ConfigDBISAR): void {
    const { hostAliases, operator } = this.circle.needs;
    this.current = config;
    try {
      const published = asObject(parseJson(config.configJson));
      for (const { endpoint, entry, scheme } of replacements) {
        const known = operator.endpoints[endpoint];
        if (!known) continue;
        const replacement = published[entry];
        const isAbsent = replacement === undefined;
        const alias = isAbsent ? (known.alias ?? '') : scheme + asText(replacement);
        hostAliases.set(known.address, alias);
      }
    } catch (error) {
      console.error('What the operator has published cannot be read:', error);
    }
  }
}
