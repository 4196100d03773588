import { KnButton } from '../button/KnButton.tsx';
import { ClosePageContext } from './ClosePageContext.ts';
import { KnAppBar } from './KnAppBar.tsx';
import { KnScaffold } from './KnScaffold.tsx';

const onTap = () => {};

export function Samples() {
  const actions = (
    <>
      <KnButton.text onTap={onTap}>Done</KnButton.text>
      <KnButton.icon icon="more_vert" label="More" onTap={onTap} />
    </>
  );
  return (
    <div style={{ position: 'relative', height: 300, margin: '0 -16px' }}>
      <ClosePageContext value={onTap}>
        <KnScaffold
          appBar={<KnAppBar title="A page whose title is longer than its bar" actions={actions} />}
          bottomWidget={
            <KnButton.filled expanded onTap={onTap}>
              The bottom widget
            </KnButton.filled>
          }
        >
          {null}
        </KnScaffold>
      </ClosePageContext>
    </div>
  );
}
