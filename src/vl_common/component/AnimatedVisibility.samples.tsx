import { useState } from 'react';
import { AnimatedVisibility } from './AnimatedVisibility.tsx';
import { KnButton } from './button/KnButton.tsx';
import { KnText } from './KnText.tsx';

export function Samples() {
  const [isVisible, setVisible] = useState(true);
  return (
    <>
      <KnButton.tonal onTap={() => setVisible(!isVisible)}>
        {isVisible ? 'Hide' : 'Show'}
      </KnButton.tonal>
      <AnimatedVisibility visible={isVisible}>
        <KnText.bodyLarge>It keeps its place</KnText.bodyLarge>
      </AnimatedVisibility>
    </>
  );
}
