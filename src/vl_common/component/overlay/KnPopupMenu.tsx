import { Menu } from '@base-ui/react/menu';
import { type ReactNode, useRef, useState } from 'react';
import { useLongPress } from '../../utils/useLongPress.ts';
import styles from './KnPopupMenu.module.css';
import { type KnPopupMenuItem, type MenuPlace, PopupMenu } from './PopupMenu.tsx';

interface MenuProps extends MenuPlace {
  items: readonly KnPopupMenuItem[];
  /** What the menu belongs to: it opens there, and goes with it. */
  children: ReactNode;
}

interface KnPopupMenuProps extends MenuProps {
  /** With a tap the children become the menu's button. With a long press they keep their own taps. */
  trigger: 'tap' | 'longPress';
  /** The button's name for people who hear the screen, when it shows only an icon. */
  label?: string;
}

export function KnPopupMenu({ trigger, label, ...menu }: KnPopupMenuProps) {
  return trigger === 'tap' ? <TapMenu label={label} {...menu} /> : <LongPressMenu {...menu} />;
}

function TapMenu({ label, children, ...menu }: MenuProps & { label?: string }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <PopupMenu isOpen={isOpen} setOpen={setOpen} {...menu}>
      <Menu.Trigger aria-label={label}>{children}</Menu.Trigger>
    </PopupMenu>
  );
}

/** Long lists have one around each row, so there is no menu until it is wanted. */
function LongPressMenu({ children, ...menu }: MenuProps) {
  const anchor = useRef<HTMLDivElement>(null);
  const [isOpen, setOpen] = useState(false);
  const [isThere, setThere] = useState(false);
  const [isHigh, setHigh] = useState(false);
  const press = useLongPress(() => {
    setHigh((anchor.current?.clientHeight ?? 0) > window.innerHeight / 2);
    setThere(true);
    setOpen(true);
  });
  return (
    <div ref={anchor} className={styles.anchor} data-held={isThere || undefined} {...press}>
      {children}
      {isThere && (
        <PopupMenu
          anchor={anchor}
          coversAnchor={isHigh}
          isOpen={isOpen}
          setOpen={setOpen}
          onClosed={() => setThere(false)}
          {...menu}
        />
      )}
    </div>
  );
}
