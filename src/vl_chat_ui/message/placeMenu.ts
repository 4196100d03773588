interface MenuSpace {
  /** The element that was pressed. */
  anchor: { left: number; top: number; width: number; height: number };
  menu: { width: number; height: number };
  /** The part of the screen that the keyboard and the phone's own bars leave free. */
  screen: { width: number; height: number; top: number; bottom: number };
}

export interface MenuSpot {
  left: number;
  top: number;
  /** The arrow points down at the anchor. */
  isAbove: boolean;
}

/** The box around the menu's arrow, which itself is half as high. */
const ARROW = 10;
/** How far a menu inside a high anchor stands from its end. */
const INSET = 30;

/** Places the menu above the anchor if there is room, or else below. In a very high anchor it lies inside. */
export function placeMenu({ anchor, menu, screen }: MenuSpace): MenuSpot {
  const { top } = anchor;
  const bottom = top + anchor.height;
  const height = menu.height + ARROW;
  const isHigh = anchor.height > 2 * height || anchor.height > 0.6 * screen.bottom;
  const above = (line: number) => ({ left, top: line - height, isAbove: true });
  const below = (line: number) => ({ left, top: line + ARROW, isAbove: false });

  const middle = anchor.left + anchor.width / 2;
  const free = screen.width - menu.width;
  const left = Math.max(0, Math.min(middle - menu.width / 2, free));

  if (top - height > screen.top) return above(top);
  if (isHigh && top > screen.top) return below(top + INSET);
  if (isHigh && bottom < screen.bottom && bottom - height > screen.top)
    return above(bottom - INSET);
  if (!isHigh || bottom + height < screen.bottom) return below(bottom);
  return above(screen.height / 2);
}
