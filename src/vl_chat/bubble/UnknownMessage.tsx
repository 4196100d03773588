import { KnText } from '../../vl_common/component/KnText.tsx';
import { useText } from '../../vl_common/utils/useText.ts';
import { ColorToken } from '../../vl_theme/ColorToken.ts';

/** Stands in the place of a message that only a newer version of the app can show. */
export function UnknownMessage() {
  const text = useText();
  return (
    <>
      <KnText.bodyMedium>{text('vl_common.message_type_unknown')}</KnText.bodyMedium>
      <KnText.bodySmall colorToken={ColorToken.onSurfaceVariant}>
        {text('vl_chat.unknown_message_hint')}
      </KnText.bodySmall>
    </>
  );
}
