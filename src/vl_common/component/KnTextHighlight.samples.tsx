import { useState } from 'react';
import { KnText } from './KnText.tsx';
import { KnTextHighlight } from './KnTextHighlight.tsx';

export function Samples() {
  const [tapped, setTapped] = useState('Nothing');
  return (
    <>
      <KnText.bodyMedium>
        <KnTextHighlight
          text="Not sure? Try varlo, damus or call 112. What you tap stands below, and a long text goes on in the next line."
          rules={[
            { pattern: 'varlo', onTap: setTapped },
            { pattern: 'damus', onTap: setTapped },
            { pattern: /\d+/, onTap: setTapped },
          ]}
        />
      </KnText.bodyMedium>
      <KnText.labelLarge>{tapped}</KnText.labelLarge>
    </>
  );
}
