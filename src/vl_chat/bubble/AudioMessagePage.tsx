import { useEffect } from 'react';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { VoiceMessage } from '../../vl_chat_ui/message/VoiceMessage.tsx';
import { AudioPlayerSingleton } from '../../vl_common/media/AudioPlayerSingleton.ts';
import { Voices } from '../../vl_common/upload/Voices.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import type { ChatParts } from '../handler/ChatParts.ts';
import type { Voice } from '../message/customMessage.ts';

const AT_REST = new ValueNotifier(0);

/** A voice, also one that is still on its way to the file server. It is fetched as soon as somebody sees its bubble. */
export function AudioMessagePage({ voice, chat }: { voice: Voice; chat: ChatParts }) {
  const { client } = chat.app;
  const player = AudioPlayerSingleton.of(chat.core, client.mediaTurn);
  const playing = useNotifier(player.playing);
  const isHere = playing?.id === voice.encrypted;
  const position = useNotifier(isHere ? player.position : AT_REST);
  return (
    <VoiceMessage
      duration={useDuration(voice, chat)}
      position={isHere ? position : undefined}
      isPlaying={isHere && !playing.isPaused}
    />
  );
}

/** None until the voice is here. */
function useDuration(voice: Voice, { app, core }: ChatParts): number | undefined {
  const voices = Voices.of(core, app.client);
  const known$ = voices.durationOf(voice);
  const known = useNotifier(known$);
  useEffect(() => {
    if (known$.value !== undefined) return;
    if (voice.seconds) known$.value = voice.seconds;
    else voices.open(voice).catch(() => {}); // a tap tries again, and says what is wrong
  }, [known$, voice, voices]);
  return known ?? voice.seconds;
}
