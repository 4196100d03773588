import { type ReactNode, useContext, useEffect } from 'react';
import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import { CommonImage } from '../../vl_common/component/image/CommonImage.tsx';
import type { DrawingName } from '../../vl_common/component/image/images.ts';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { ClosePageContext } from '../../vl_common/component/page/ClosePageContext.ts';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp } from '../../vl_common/VLApp.ts';
import styles from './FontSizeSettingsPage.module.css';
import { TextScaleSlider } from './TextScaleSlider.tsx';

/**
 * Shows a short chat in the text size that people try. All text of the document is measured against one size, so the
 * whole app has it until this page closes.
 */
export function FontSizeSettingsPage() {
  const text = useText();
  const closePage = useContext(ClosePageContext);
  const { themeManager } = useApp();
  const scale = useNotifier(themeManager.textScaleFactorNotifier);
  useEffect(() => () => themeManager.endTextScaleTrial(), [themeManager]);

  function save() {
    themeManager.changeTextScale(scale);
    closePage?.();
  }

  const saveButton = <KnButton.text onTap={save}>{text('vl_common.save')}</KnButton.text>;
  return (
    <KnScaffold
      appBar={<KnAppBar title={text('vl_usercenter.str_settings_chat')} actions={saveButton} />}
    >
      <div className={styles.messages}>
        <SampleMessage name="Ruvo" avatar="icon_chat_settings_right">
          {text('vl_usercenter.text_size_question')}
        </SampleMessage>
        <SampleMessage name="Sovna" avatar="icon_chat_settings_left" isMe>
          {text('vl_usercenter.text_size_answer')}
        </SampleMessage>
      </div>
      <TextScaleSlider scale={scale} onChanged={(factor) => themeManager.tryTextScale(factor)} />
    </KnScaffold>
  );
}

interface SampleMessageProps {
  name: string;
  avatar: DrawingName;
  isMe?: boolean;
  children: ReactNode;
}

function SampleMessage({ name, avatar, isMe, children }: SampleMessageProps) {
  return (
    <div className={`${styles.message} ${isMe ? styles.own : ''}`}>
      <span className={styles.avatar}>
        <CommonImage name={avatar} size={Adapt.px(40)} />
      </span>
      <div className={styles.words}>
        <KnText.bodyMedium>{name}</KnText.bodyMedium>
        <div className={styles.bubble}>{children}</div>
      </div>
    </div>
  );
}
