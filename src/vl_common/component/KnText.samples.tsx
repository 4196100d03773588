import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { KnText } from './KnText.tsx';

export function Samples() {
  return (
    <>
      {Object.entries(KnText).map(([name, Text]) => (
        <Text key={name}>{name}</Text>
      ))}
      <KnText.bodyMedium colorToken={ColorToken.error} isBold>
        Bold, in the colour of a token
      </KnText.bodyMedium>
      <KnText.bodyMedium maxLines={1}>
        One line only: whatever is longer than the screen is wide ends in three dots, like this
      </KnText.bodyMedium>
      <KnText.bodyMedium maxLines={2}>
        Two lines: whatever is longer ends in three dots as well. It takes quite a few words to show
        that on a phone, and more on a screen that is as wide as a desk, but here they are at last.
      </KnText.bodyMedium>
    </>
  );
}
