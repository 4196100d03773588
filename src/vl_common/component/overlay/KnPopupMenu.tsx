import { Menu } from '@base-ui/react/menu';
import { type ReactNode, type SyntheticEvent, useRef, useState } from 'react';
import { useLongPress } from '../../utils/useLongPress.ts';
import styles from './KnPopupMenu.module.css';
import { type MenuItems, type MenuPlace, PopupMenu } from './PopupMenu.tsx';

interface MenuProps extends MenuPlace {
  items: MenuItems;
  /** The menu opens beside them, and closes when they are removed. */
  children: ReactNode;
}

interface KnPopupMenuProps extends MenuProps {
  /** With a tap the children become the menu's button. With a long press they keep their own taps. */
  trigger: 'tap' | 'longPress';
  /** The button's name for screen readers, if it shows only an icon. */
  label?: string;
  /** Is called just before a long press opens the menu. */
  onOpen?: () => void;
}

export function KnPopupMenu({ trigger, label, onOpen, ...menu }: KnPopupMenuProps) {
  return trigger === 'tap' ? (
    <TapMenu label={label} {...menu} />
  ) : (
    <LongPressMenu onOpen={onOpen} {...menu} />
  );
}

/** A plain button until somebody reaches for it: the library's takes much longer to draw. */
function TapMenu({ label, children, ...menu }: MenuProps & { label?: string }) {
  const [isOpen, setOpen] = useState(false);
  const [isWanted, setWanted] = useState(false);
  const hadFocus = useRef(false);

  function prepare({ currentTarget }: SyntheticEvent) {
    hadFocus.current = currentTarget === document.activeElement;
    setWanted(true);
  }

  if (isWanted) {
    return (
      <PopupMenu isOpen={isOpen} setOpen={setOpen} {...menu}>
        <Menu.Trigger autoFocus={hadFocus.current} aria-label={label}>
          {children}
        </Menu.Trigger>
      </PopupMenu>
    );
  }
  return (
    <button
      type="button"
      aria-label={label}
      aria-haspopup="menu"
      aria-expanded={false}
      onPointerEnter={(event) => {
        if (event.pointerType === 'mouse') prepare(event);
      }}
      onFocus={(event) => {
        // A finger brings the focus before its click, which would find another button.
        if (event.currentTarget.matches(':focus-visible')) prepare(event);
      }}
      onClick={(event) => {
        prepare(event);
        setOpen(true);
      }}
    >
      {children}
    </button>
  );
}

/** Long lists have one around each row, so the menu is drawn only after a long press. */
function LongPressMenu({ children, onOpen, ...menu }: MenuProps & { onOpen?: () => void }) {
  const anchor = useRef<HTMLDivElement>(null);
  const [isOpen, setOpen] = useState(false);
  const [isThere, setThere] = useState(false);
  const [isHigh, setHigh] = useState(false);
  const press = useLongPress(() => {
    onOpen?.();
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
