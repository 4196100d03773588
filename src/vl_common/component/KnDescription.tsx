import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { Adapt } from '../utils/Adapt.ts';
import type { KnHighlightRule } from './highlights.ts';
import { KnText } from './KnText.tsx';
import { KnTextHighlight } from './KnTextHighlight.tsx';

interface KnDescriptionProps {
  text: string;
  /** Words in it that can be tapped. */
  rules?: KnHighlightRule[];
  padding?: string;
}

/** Explains a field or a section in small letters. */
export function KnDescription({ text, rules = [], padding }: KnDescriptionProps) {
  if (!text) return null;
  return (
    <div style={{ padding }}>
      <KnText.bodySmall colorToken={ColorToken.onSurfaceVariant}>
        <KnTextHighlight text={text} rules={rules} />
      </KnText.bodySmall>
    </div>
  );
}

KnDescription.forSectionFooter = (props: Omit<KnDescriptionProps, 'padding'>) => (
  <KnDescription {...props} padding={`0 16px ${Adapt.px(16)}`} />
);
