import { Menu } from '@base-ui/react/menu';
import { type ReactNode, type RefObject, useEffect, useRef } from 'react';
import type { IconName } from '../image/images.ts';
import { KnIcon } from '../KnIcon.tsx';
import { useOverlays } from './OverlaysView.tsx';
import styles from './PopupMenu.module.css';
import { useFocusReturn } from './useFocusReturn.ts';
import { useSlideToChoose } from './useSlideToChoose.ts';

export interface KnPopupMenuItem {
  title: string;
  icon?: IconName;
  /** For entries that delete or remove something: they are red. */
  isDestructive?: boolean;
  /** Is called when the menu has left the screen. */
  onTap: () => void;
}

export interface MenuPlace {
  /** How far it stands from its anchor, in pixels. */
  offset?: { x: number; y: number };
  /** The corner of the menu that touches the anchor. Without one it stands where there is room. */
  alignment?: 'bottomLeft' | 'topLeft' | 'topRight';
}

/** A function is called when the menu opens. */
export type MenuItems = readonly KnPopupMenuItem[] | (() => readonly KnPopupMenuItem[]);

interface PopupMenuProps extends MenuPlace {
  items: MenuItems;
  isOpen: boolean;
  setOpen: (isOpen: boolean) => void;
  onClosed?: () => void;
  /** Without an anchor the menu stands at the `Menu.Trigger` among its children. */
  anchor?: RefObject<Element | null>;
  /** For an anchor so high that there is no room above or below it. */
  coversAnchor?: boolean;
  children?: ReactNode;
}

const SCREEN_MARGIN = { top: 16, left: 16, right: 16, bottom: 0 };

export function PopupMenu(props: PopupMenuProps) {
  const { items, isOpen, setOpen, onClosed, anchor, children, ...place } = props;
  const overlays = useOverlays();
  const chosen = useRef<KnPopupMenuItem>(undefined);
  const slide = useSlideToChoose(() => setOpen(false));
  useFocusReturn(isOpen);

  useEffect(() => {
    if (isOpen) return overlays.opened(() => setOpen(false));
  }, [overlays, isOpen, setOpen]);

  function onOpenChangeComplete(isNowOpen: boolean) {
    if (isNowOpen) return;
    onClosed?.();
    chosen.current?.onTap();
    chosen.current = undefined;
  }

  return (
    <Menu.Root open={isOpen} onOpenChange={setOpen} onOpenChangeComplete={onOpenChangeComplete}>
      {children}
      <Menu.Portal>
        <Menu.Positioner anchor={anchor} collisionPadding={SCREEN_MARGIN} {...positionOf(place)}>
          <Menu.Popup finalFocus={false} className={styles.menu} {...slide}>
            {(typeof items === 'function' ? items() : items).map((item) => (
              <Menu.Item
                key={item.title}
                className={`${styles.item} ${item.isDestructive ? styles.destructive : ''}`}
                onClick={() => {
                  chosen.current = item;
                }}
              >
                <KnIcon icon={item.icon} size="24px" color="currentColor" />
                <span className={styles.title}>{item.title}</span>
              </Menu.Item>
            ))}
          </Menu.Popup>
        </Menu.Positioner>
      </Menu.Portal>
    </Menu.Root>
  );
}

function positionOf({
  alignment,
  offset: { x, y } = { x: 0, y: 8 },
  coversAnchor,
}: Pick<PopupMenuProps, keyof MenuPlace | 'coversAnchor'>) {
  const below = { side: 'bottom', align: 'start', sideOffset: y, alignOffset: x } as const;
  if (coversAnchor) return { ...below, collisionAvoidance: { side: 'shift' } } as const;
  if (!alignment) return below;
  const fixed = { ...below, collisionAvoidance: { side: 'none', align: 'none' } } as const;
  if (alignment === 'bottomLeft') return { ...fixed, side: 'top' } as const;
  const side = alignment === 'topLeft' ? 'right' : 'left';
  return { ...fixed, side, sideOffset: x, alignOffset: y } as const;
}
