import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { KnText } from '../component/KnText.tsx';
import { KnTextHighlight } from '../component/KnTextHighlight.tsx';
import type { InputOptions } from '../component/overlay/InputBottomSheet.tsx';
import { KnDialog } from '../component/overlay/KnDialog.tsx';
import type { VLApp } from '../VLApp.ts';
import { CircleIntroductionPage } from './CircleIntroductionPage.tsx';

interface CircleQuestion extends Omit<InputOptions, 'description'> {
  request: string;
  /** Leads to the page that explains circles, and from there back to the request. */
  question: string;
}

/** Returns the address that `onConfirm` has accepted. */
export async function askForCircle(
  app: Pick<VLApp, 'localized' | 'navigator' | 'overlays'>,
  circleQuestion: CircleQuestion,
): Promise<string | undefined> {
  const { localized, navigator, overlays } = app;
  const { request, question, ...options } = circleQuestion;
  let wantsToKnow = false;
  const explain = () => {
    wantsToKnow = true;
    overlays.closeTop(); // it lies above the page that explains
  };
  const description = (
    <KnText.bodyMedium colorToken={ColorToken.onSurfaceVariant}>
      <KnTextHighlight
        text={localized.text('vl_common.two_sentences', { first: request, second: question })}
        rules={[{ pattern: question, onTap: explain }]}
      />
    </KnText.bodyMedium>
  );
  const address = await KnDialog.showInputDialog(overlays, { ...options, description });
  if (!wantsToKnow) return address;
  await navigator.pushPage(<CircleIntroductionPage />, 'present');
  return askForCircle(app, circleQuestion);
}
