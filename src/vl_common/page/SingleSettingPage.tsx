import { useContext, useState } from 'react';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnPlatformStyle } from '../../vl_theme/KnPlatformStyle.ts';
import { KnButton } from '../component/button/KnButton.tsx';
import { focusOnOpening } from '../component/input/focusOnOpening.ts';
import { KnTextField } from '../component/input/KnTextField.tsx';
import { LoseFocusWrap } from '../component/input/LoseFocusWrap.tsx';
import { ClosePageContext } from '../component/page/ClosePageContext.ts';
import { KnAppBar } from '../component/page/KnAppBar.tsx';
import { KnScaffold } from '../component/page/KnScaffold.tsx';
import { Adapt } from '../utils/Adapt.ts';
import { explainFailure } from '../utils/explainFailure.ts';
import { useText } from '../utils/useText.ts';
import styles from './SingleSettingPage.module.css';
import { useOneAtATime } from './useOneAtATime.ts';

interface SingleSettingPageProps {
  title: string;
  /** What the field is for. The title, if there is none. */
  label?: string;
  initialValue: string;
  maxLength?: number;
  /** For texts of several lines. Otherwise the keyboard's action key saves. */
  isMultiline?: boolean;
  /** If it succeeds the page closes. If it fails the reason is shown at the field, and people can try again. */
  save(value: string): Promise<void>;
  /** Is shown after a failure for which there is no text of its own. */
  complaint?: string;
}

/** A page with a field that changes one text. */
export function SingleSettingPage(props: SingleSettingPageProps) {
  const { title, label = title, initialValue, maxLength, isMultiline, save, complaint } = props;
  const text = useText();
  const closePage = useContext(ClosePageContext);
  const [value$] = useState(() => new ValueNotifier(initialValue));
  const [saved, setSaved] = useState<string | undefined>(initialValue);
  const [error, setError] = useState('');
  const [isBusy, during] = useOneAtATime();
  const saveAndClose = () =>
    during(async () => {
      const { value } = value$;
      setSaved(undefined); // when it fails, the same text has still to be saved
      try {
        if (value !== saved) await save(value);
        closePage?.(); // people may have left it themselves
      } catch (failure) {
        setError(explainFailure(failure, text, complaint));
      }
    });
  const onSave = isBusy ? undefined : saveAndClose;
  const isInBar = !KnPlatformStyle.isMaterial;
  return (
    <LoseFocusWrap>
      <KnScaffold
        appBar={
          <KnAppBar
            title={title}
            actions={
              isInBar && <KnButton.text onTap={onSave}>{text('vl_common.save')}</KnButton.text>
            }
          />
        }
      >
        <div className={styles.content}>
          <KnTextField
            ref={focusOnOpening}
            text$={value$}
            placeholder={label}
            maxLength={maxLength}
            maxLines={isMultiline ? Number.POSITIVE_INFINITY : 1}
            textInputAction={isMultiline ? undefined : 'done'}
            error={error}
            onChanged={() => setError('')}
            onSubmitted={saveAndClose}
          />
          {!isInBar && (
            <KnButton.filled expanded height={Adapt.px(48)} onTap={onSave}>
              {text('vl_common.save')}
            </KnButton.filled>
          )}
        </div>
      </KnScaffold>
    </LoseFocusWrap>
  );
}
