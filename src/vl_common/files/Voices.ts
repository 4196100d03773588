import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { ThreadPoolManager } from '../../chatcore/common/thread/ThreadPoolManager.ts';
import type { OpenVoice, VoiceNote } from '../../platform/RecordVoice.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { VLClient } from '../VLApp.ts';
import type { KnCacheManager } from './KnCacheManager.ts';

interface VoiceSource {
  /** Where others get it. */
  url: string;
  /** In place of a link: the name of a file that was put into the circle's cache here. */
  fileId: string;
  encrypted: string;
  encryptedNonce: string;
  /** As its author says. */
  mimeType: string;
}

/** Ours are always locked, and say this. */
export const LOCKED_VOICE = 'audio/mp4';

/** Opens what people have said in a circle. It comes with the first chat, not with the first screen. */
export class Voices {
  private readonly durations = new Map<string, ValueNotifier<number | undefined>>();

  static of(core: ChatCoreManager, client: Pick<VLClient, 'filesOf' | 'host'>): Voices {
    const { threads, openVoice } = client.host;
    const { imageCache } = client.filesOf(core);
    const voices = known.get(core) ?? new Voices(imageCache, threads, openVoice);
    known.set(core, voices);
    return voices;
  }

  private constructor(
    private readonly cache: KnCacheManager,
    private readonly threads: ThreadPoolManager,
    private readonly openVoice: OpenVoice,
  ) {}

  /** In seconds, once somebody has opened it or knows it otherwise. A voice keeps its key when it gets a link. */
  durationOf({ encrypted }: VoiceSource): ValueNotifier<number | undefined> {
    const known = this.durations.get(encrypted) ?? new ValueNotifier(undefined);
    this.durations.set(encrypted, known);
    return known;
  }

  /** Fails when it is nowhere, or no voice. */
  async open(source: VoiceSource): Promise<VoiceNote> {
    const { url, fileId } = source;
    const open = async (file: Blob) => {
      const voice = await this.openVoice(await this.unlock(file, source));
      this.durationOf(source).value = voice.seconds;
      return voice;
    };
    if (!fileId) return this.cache.getSingleFile(url, open);
    const file = await this.cache.getCacheFile(fileId);
    if (!file) throw new Error('The voice is not on this device any more');
    return open(file);
  }

  /**
   * Other clients name a key and send the voice as it is. One of ours has to open with its key: otherwise a file server
   * could put words into somebody's mouth.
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

const known = new WeakMap<ChatCoreManager, Voices>();
