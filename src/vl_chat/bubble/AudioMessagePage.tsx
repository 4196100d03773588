import { type RefObject, useEffect, useRef } from 'react';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { VoiceMessage } from '../../vl_chat_ui/message/VoiceMessage.tsx';
import type { UICustomMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import { Voices } from '../../vl_common/files/Voices.ts';
import { AudioPlayerSingleton } from '../../vl_common/media/AudioPlayerSingleton.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useMayFetchFile } from '../../vl_common/widgets/useMayFetch.ts';
import type { ChatParts } from '../handler/ChatParts.ts';
import type { Voice } from '../message/customMessage.ts';
import { useDistance } from './useDistance.ts';

const AT_REST = new ValueNotifier(0);

interface AudioMessagePageProps {
  message: UICustomMessage;
  voice: Voice;
  chat: ChatParts;
}

/**
 * A voice, also one that is still on its way to the file server. It is fetched when its bubble comes near the screen. Some
 * wait for a tap: see `mayFetch`.
 */
export function AudioMessagePage({ message, voice, chat }: AudioMessagePageProps) {
  const { client } = chat.app;
  const place = useRef<HTMLElement>(null);
  const player = AudioPlayerSingleton.of(chat.core, client.mediaTurn);
  const playing = useNotifier(player.playing);
  const isHere = playing?.id === voice.encrypted;
  const position = useNotifier(isHere ? player.position : AT_REST);
  return (
    <VoiceMessage
      ref={place}
      duration={useDuration(place, message, voice, chat)}
      position={isHere ? position : undefined}
      isPlaying={isHere && !playing.isPaused}
    />
  );
}

/** Returns nothing until the voice has been here. From then on its message tells how long it is. */
function useDuration(
  place: RefObject<HTMLElement | null>,
  { remoteId, author }: UICustomMessage,
  voice: Voice,
  { app, core, dataController }: ChatParts,
): number | undefined {
  const voices = Voices.of(core, app.client);
  const known$ = voices.durationOf(voice);
  const known = useNotifier(known$);
  const mayFetch = useMayFetchFile(
    { url: voice.url, sender: author.id },
    dataController.hasWritten,
    core,
  );
  const duration = voice.seconds ?? known;
  const distance = useDistance(place, duration !== undefined);
  const isWanted = duration === undefined && distance !== 'far' && mayFetch;
  useEffect(() => {
    if (!isWanted) return;
    const leaving = new AbortController();
    voices.open(voice, { viewer: leaving }).catch(() => {}); // a tap tries again, and says what is wrong
    return () => leaving.abort();
  }, [isWanted, voice, voices]);
  useEffect(() => {
    if (voice.seconds) known$.value = voice.seconds;
    else if (known && remoteId)
      core.messages.updateMessage(remoteId, { seconds: known }).catch(console.error);
  }, [known, known$, core, remoteId, voice]);
  return duration;
}
