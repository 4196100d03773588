import { KnIcon } from '../KnIcon.tsx';
import { KnListView } from '../list/KnListView.tsx';
import { KnListTileActions } from './KnListTileActions.tsx';
import { KnPopupMenu } from './KnPopupMenu.tsx';

const onTap = () => {};

export function Samples() {
  return (
    <>
      <KnPopupMenu
        trigger="tap"
        label="More"
        items={[
          { title: 'Photo', icon: 'add', onTap },
          { title: 'File', onTap },
          { title: 'Delete', icon: 'delete', isDestructive: true, onTap },
        ]}
      >
        <KnIcon icon="more_vert" />
      </KnPopupMenu>
      <KnListTileActions
        actions={[
          { id: 'pin', label: 'Pin', icon: 'check', onTap },
          { id: 'delete', label: 'Delete', icon: 'close', onTap },
        ]}
      >
        <KnListView shrinkWrap items={[{ kind: 'label', title: 'Press me long', onTap }]} />
      </KnListTileActions>
    </>
  );
}
