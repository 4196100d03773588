import { Failure } from '../../platform/Failure.ts';
import type { SignerAnswer } from '../../platform/SignerApps.ts';
import type { Event } from '../Event.ts';
import type { NostrTasks } from '../NostrTasks.ts';
import { Unreadable } from '../Unreadable.ts';
import type { ExternalSignerTool } from './ExternalSignerTool.ts';
import { type Conversion, OutsideSigner } from './OutsideSigner.ts';

/** Signs with the app on this phone that holds the user's key. */
export class AppSigner extends OutsideSigner {
  constructor(
    publicKey: string,
    private readonly tool: ExternalSignerTool,
    tasks: Pick<NostrTasks, 'isValid'>,
  ) {
    super(publicKey, tasks);
  }

  protected async sign(event: Event): Promise<string> {
    const answer = await this.tool.signEvent(event, this.publicKey);
    return outputOf(answer, answer?.event);
  }

  protected async convert(conversion: Conversion, text: string, peer: string): Promise<string> {
    const answer = await this.tool.convert(conversion, { text, peer, user: this.publicKey });
    return outputOf(answer, answer?.result || answer?.signature);
  }
}

function outputOf(answer: SignerAnswer | undefined, output: string | undefined): string {
  if (answer?.rejected === 'true') {
    const cause = new Failure('RefusedBySignerError', 'The signer app refuses to do this');
    throw new Unreadable(cause.message, { cause });
  }
  if (!output) throw new Failure('SilentSignerError', 'The signer app does not answer');
  return output;
}
