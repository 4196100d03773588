import { useEffect } from 'react';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { VoiceMessage } from '../../vl_chat_ui/message/VoiceMessage.tsx';
import { Voices } from '../../vl_common/files/Voices.ts';
import { AudioPlayerSingleton } from '../../vl_common/media/AudioPlayerSingleton.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import type { ChatParts } from '../handler/ChatParts.ts';
import type { Voice } from '../message/customMessage.ts';

const AT_REST = new ValueNotifier(0);

interface AudioMessagePageProps {
  voice: Voice;
  /** The public key of the person who speaks. */
  author: string;
  chat: ChatParts;
}

/**
 * A voice, also one that is still on its way to the file server. It is fetched as soon as its bubble is drawn. That of a
 * stranger waits for a tap.
 */
export function AudioMessagePage({ voice, author, chat }: AudioMessagePageProps) {
  const { client } = chat.app;
  const player = AudioPlayerSingleton.of(chat.core, client.mediaTurn);
  const playing = useNotifier(player.playing);
  const isHere = playing?.id === voice.encrypted;
  const position = useNotifier(isHere ? player.position : AT_REST);
  return (
    <VoiceMessage
      duration={useDuration(voice, author, chat)}
      position={isHere ? position : undefined}
      isPlaying={isHere && !playing.isPaused}
    />
  );
}

/** Returns nothing until the voice is here, unless its message tells how long it is. */
function useDuration(voice: Voice, author: string, { app, core }: ChatParts): number | undefined {
  const voices = Voices.of(core, app.client);
  const known$ = voices.durationOf(voice);
  const known = useNotifier(known$);
  const isStranger = useNotifier(core.groups.strangers).has(author);
  useEffect(() => {
    if (known$.value !== undefined) return;
    if (voice.seconds) known$.value = voice.seconds;
    else if (!isStranger) voices.open(voice).catch(() => {}); // a tap tries again, and says what is wrong
  }, [isStranger, known$, voice, voices]);
  return known ?? voice.seconds;
}
