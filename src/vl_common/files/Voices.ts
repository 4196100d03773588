import type { ThreadPoolManager } from '../../chatcore/common/thread/ThreadPoolManager.ts';
import type { OpenVoice, VoiceNote } from '../../platform/RecordVoice.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { oneForEachStay } from '../utils/oneForEachStay.ts';
import type { VLClient } from '../VLApp.ts';
import type { KnCacheManager, Wish } from './KnCacheManager.ts';

interface VoiceSource {
  /** Where others get it. */
  url: string;
  /** Used instead of `url`: the file's name in the circle's cache on this device. */
  fileId: string;
  encrypted: string;
  encryptedNonce: string;
  /** As its author says. */
  mimeType: string;
}

/** The type of this app's own voice messages, which are always locked. */
export const LOCKED_VOICE = 'audio/mp4';

/** Opens the voice messages of a circle. It is loaded with the first chat, not with the first screen. */
export class Voices {
  private readonly durations = new Map<string, ValueNotifier<number | undefined>>();

  static readonly of = oneForEachStay((core, client: Pick<VLClient, 'filesOf' | 'host'>) => {
    const { threads, openVoice } = client.host;
    return new Voices(client.filesOf(core).imageCache, threads, openVoice);
  });

  private constructor(
    private readonly cache: KnCacheManager,
    private readonly threads: ThreadPoolManager,
    private readonly openVoice: OpenVoice,
  ) {}

  /** The length in seconds, once it is known. It is kept by the voice's key, which stays when it gets a link. */
  durationOf({ encrypted }: VoiceSource): ValueNotifier<number | undefined> {
    const known = this.durations.get(encrypted) ?? new ValueNotifier(undefined);
    this.durations.set(encrypted, known);
    return known;
  }

  /** Fails when the file is missing, or is no voice. */
  async open(source: VoiceSource, wish: Omit<Wish, 'kind'> = {}): Promise<VoiceNote> {
    const { url, fileId } = source;
    const open = async (file: Blob) => {
      const voice = await this.openVoice(await this.unlock(file, source));
      this.durationOf(source).value = voice.seconds;
      return voice;
    };
    if (!fileId) return this.cache.getSingleFile(url, open, { ...wish, kind: 'voice' });
    const file = await this.cache.getCacheFile(fileId);
    if (!file) throw new Error('The voice is not on this device any more');
    return open(file);
  }

  /**
   * Other clients may name a key, and yet send the voice unlocked. A voice from this app has to open with its key:
   * otherwise a file server could replace it by another one.
   */
  private async unlock(
    file: Blob,
    { encrypted, encryptedNonce, mimeType }: VoiceSource,
  ): Promise<Blob> {
    try {
      return await this.threads.runAlgorithmTask.decryptFile(file, encrypted, encryptedNonce);
    } catch (error) {
      if (mimeType === LOCKED_VOICE) throw error;
      return file;
    }
  }
}
