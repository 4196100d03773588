import { type ReactNode, useRef, useState } from 'react';
import { useLongPress } from '../../utils/useLongPress.ts';
import styles from './KnPopupMenu.module.css';
import { type KnPopupMenuItem, type MenuPlace, OpenMenu } from './OpenMenu.tsx';

interface KnPopupMenuProps extends MenuPlace {
  items: readonly KnPopupMenuItem[];
  trigger: 'tap' | 'longPress';
  /** For people who hear the screen, when an icon is what opens the menu. */
  label?: string;
  /** What the menu belongs to. It makes the menu's button, or for a long press has a use of its own. */
  children: ReactNode;
}

/** A menu that opens at what it belongs to, and goes with it. */
export function KnPopupMenu({ trigger, ...menu }: KnPopupMenuProps) {
  return trigger === 'tap' ? <MenuButton {...menu} /> : <LongPressMenu {...menu} />;
}

type MenuProps = Omit<KnPopupMenuProps, 'trigger'>;

function MenuButton({ label, children, ...menu }: MenuProps) {
  const anchor = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <button
        ref={anchor}
        type="button"
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setOpen(true)}
      >
        {children}
      </button>
      {isOpen && <OpenMenu anchor={anchor} onClosed={() => setOpen(false)} {...menu} />}
    </>
  );
}

function LongPressMenu({ children, ...menu }: MenuProps) {
  const anchor = useRef<HTMLDivElement>(null);
  const [isOpen, setOpen] = useState(false);
  const press = useLongPress(() => setOpen(true));
  return (
    <div ref={anchor} className={styles.anchor} data-open={isOpen || undefined} {...press}>
      {children}
      {isOpen && <OpenMenu anchor={anchor} onClosed={() => setOpen(false)} {...menu} />}
    </div>
  );
}
