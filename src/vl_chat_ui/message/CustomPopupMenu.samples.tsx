import { KnText } from '../../vl_common/component/KnText.tsx';
import { CustomPopupMenu } from './CustomPopupMenu.tsx';

const card = { padding: 16, borderRadius: 12, color: 'white', background: '#2a2a2a' };

export function Samples() {
  return (
    <>
      <CustomPopupMenu
        menuBuilder={(hideMenu) => (
          <button type="button" style={card} onClick={hideMenu}>
            Anything can stand here
          </button>
        )}
      >
        <KnText.bodyMedium>Press me long</KnText.bodyMedium>
      </CustomPopupMenu>
      <CustomPopupMenu menuBuilder={() => null}>
        <KnText.bodyMedium>I have no menu</KnText.bodyMedium>
      </CustomPopupMenu>
    </>
  );
}
