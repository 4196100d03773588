import { InlineIcon } from './InlineIcon.tsx';
import { KnText } from './KnText.tsx';

export function Samples() {
  return (
    <div style={{ display: 'grid', gap: 12, width: 200 }}>
      <KnText.bodyMedium>
        <InlineIcon icon="icon_message_call" />
        Video call
      </KnText.bodyMedium>
      <KnText.bodyMedium maxLines={2}>
        <InlineIcon icon="info" />
        {'\u2068نور حداد\u2069 joined the group, and a long line goes on below'}
      </KnText.bodyMedium>
    </div>
  );
}
