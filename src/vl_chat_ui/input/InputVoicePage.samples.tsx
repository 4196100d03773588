import { useState } from 'react';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { InputVoicePage } from './InputVoicePage.tsx';
import { type VoiceNeeds, VoiceRecorder } from './VoiceRecorder.ts';

/** Hold the button: it always records the same seven seconds. */
export function Samples() {
  const [recorder] = useState(sampleRecorder);
  return <InputVoicePage recorder={recorder} />;
}

export function sampleRecorder(changes?: Partial<VoiceNeeds>): VoiceRecorder {
  return new VoiceRecorder({
    prepare: () => {},
    record: async () => ({
      seconds: new ValueNotifier(7),
      isCutOff: new ValueNotifier(false),
      finish: async () => new Blob(),
      cancel: () => {},
    }),
    send: async () => {},
    keepDraft: async () => {},
    forgetDraft: () => {},
    tellTooShort: () => {},
    showFailure: () => {},
    ...changes,
  });
}
