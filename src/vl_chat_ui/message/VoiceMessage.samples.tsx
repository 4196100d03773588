import { VoiceMessage } from './VoiceMessage.tsx';

export function Samples() {
  return (
    <>
      <VoiceMessage isPlaying={false} />
      <VoiceMessage duration={10} isPlaying={false} />
      <VoiceMessage duration={65} position={20} isPlaying />
    </>
  );
}
