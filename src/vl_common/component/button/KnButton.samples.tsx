import { ColorToken } from '../../../vl_theme/ColorToken.ts';
import { KnProgressIndicator } from '../KnProgressIndicator.tsx';
import { KnButton } from './KnButton.tsx';

const onTap = () => {};

export function Samples() {
  return (
    <>
      <p>
        <KnButton.filled onTap={onTap}>Filled</KnButton.filled>{' '}
        <KnButton.tonal onTap={onTap}>Tonal</KnButton.tonal>{' '}
        <KnButton.outlined onTap={onTap}>Outlined</KnButton.outlined>{' '}
        <KnButton.text onTap={onTap}>Text</KnButton.text>
      </p>
      <p>
        <KnButton.filled>Filled</KnButton.filled> <KnButton.tonal>Tonal</KnButton.tonal>{' '}
        <KnButton.outlined>Outlined</KnButton.outlined> <KnButton.text>Text</KnButton.text>
      </p>
      <p>
        <KnButton.icon icon="search" label="Search" onTap={onTap} />
        <KnButton.icon icon="search" label="Search" />
        <KnButton.back />
      </p>
      <KnButton.filled expanded onTap={onTap} backgroundColor={ColorToken.primary}>
        Expanded, in a colour of its own, with more words than fit on a button
      </KnButton.filled>
      <p>
        <KnButton.tonal expanded>
          <KnProgressIndicator.circular size="20px" />
        </KnButton.tonal>
      </p>
    </>
  );
}
