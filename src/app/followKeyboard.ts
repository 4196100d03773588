/**
 * Safari lays the keyboard over the page, and moves the page up until people see the field: its title would be gone. So
 * the app takes the place that is left. Elsewhere the browser makes the page smaller by itself.
 */
export function followKeyboard(): void {
  const { visualViewport: view } = window;
  if (!view) return;
  const follow = () => {
    const { clientHeight, style } = document.documentElement;
    const isCovered = view.scale === 1 && clientHeight - view.height >= 1;
    const place = {
      '--free-top': `${view.pageTop}px`,
      '--free-height': `${view.height}px`,
      '--safe-area-inset-bottom': '0px', // the keyboard keeps clear of the phone's lower edge
    };
    for (const [name, value] of Object.entries(place)) {
      if (isCovered) style.setProperty(name, value);
      else style.removeProperty(name);
    }
  };
  view.addEventListener('resize', follow);
  view.addEventListener('scroll', follow);
}
