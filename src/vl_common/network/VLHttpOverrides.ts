import type { Connections, HttpUpload } from '../../platform/Connections.ts';
import { TorNetworkHelper } from './TorNetworkHelper.ts';

/** The one gate through which everything leaves the app. */
export class VLHttpOverrides {
  constructor(
    private readonly direct: Connections,
    private readonly tor: TorNetworkHelper,
    /** Other addresses of relays whose names may not be found. */
    private readonly hostAliases: ReadonlyMap<string, string>,
    /** The user's choice, asked for each connection. */
    private readonly useTorNetwork: () => boolean | undefined = () => false,
  ) {}

  /** A socket that is about to open. */
  async openSocket(url: string): Promise<WebSocket> {
    const address = this.hostAliases.get(url) || url;
    return (await this.wayTo(address)).openSocket(address);
  }

  async httpFetch(url: string, request?: RequestInit): Promise<Response> {
    return (await this.wayTo(url)).httpFetch(url, request);
  }

  async httpUpload(url: string, upload: HttpUpload): Promise<Response> {
    return (await this.wayTo(url)).httpUpload(url, upload);
  }

  private async wayTo(url: string): Promise<Connections> {
    const needsTor = this.useTorNetwork() || TorNetworkHelper.isOnionUrl(url);
    return needsTor ? this.tor.connections() : this.direct;
  }
}
