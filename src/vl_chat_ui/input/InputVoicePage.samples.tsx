import { useState } from 'react';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { InputVoicePage } from './InputVoicePage.tsx';
import { VoiceRecorder } from './VoiceRecorder.ts';

/** Hold the button: it always records the same seven seconds. */
export function Samples() {
  const [recorder] = useState(
    () =>
      new VoiceRecorder({
        record: async () => ({
          seconds: new ValueNotifier(7),
          isCutOff: new ValueNotifier(false),
          finish: async () => new Blob(),
          cancel: () => {},
        }),
        send: async () => {},
        keepDraft: () => {},
        forgetDraft: () => {},
        tellTooShort: () => {},
        showFailure: () => {},
      }),
  );
  return <InputVoicePage recorder={recorder} />;
}
