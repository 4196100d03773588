import { type ComponentType, type ReactNode, useState } from 'react';
import { useNotifier } from '../src/vl_common/utils/useNotifier.ts';
import { type ThemeManager, ThemeStyle } from '../src/vl_theme/ThemeManager.ts';
import styles from './Gallery.module.css';

/** Each widget has its samples beside it: `KnText.samples.tsx` beside `KnText.tsx` exports a component `Samples`. */
const files = import.meta.glob<ComponentType>('../src/**/*.samples.tsx', {
  eager: true,
  import: 'Samples',
});
const widgets = Object.entries(files)
  .map(([path, Samples]) => ({ name: path.replace(/^.*\/|\.samples\.tsx$/g, ''), Samples }))
  .sort((a, b) => a.name.localeCompare(b.name));

const LOOKS = ['material', 'ios'];
const TEXT_SCALES = [0.8, 1, 1.3, 1.6];

interface GalleryProps {
  themeManager: ThemeManager;
}

export function Gallery({ themeManager }: GalleryProps) {
  const [look, setLook] = useState(document.documentElement.dataset.look);

  function changeLook(newLook: string) {
    document.documentElement.dataset.look = newLook;
    setLook(newLook);
  }

  return (
    <div className={styles.gallery}>
      <Controls themeManager={themeManager}>
        <select aria-label="Look" value={look} onChange={(event) => changeLook(event.target.value)}>
          {LOOKS.map((name) => (
            <option key={name}>{name}</option>
          ))}
        </select>
      </Controls>
      <main key={look}>
        <nav className={styles.names}>
          {widgets.map(({ name }) => (
            <a key={name} href={`#${name}`}>
              {name}
            </a>
          ))}
        </nav>
        {widgets.map(({ name, Samples }) => (
          <section key={name} id={name} className={styles.widget}>
            <h2 className={styles.name}>{name}</h2>
            <Samples />
          </section>
        ))}
      </main>
    </div>
  );
}

function Controls({ themeManager, children }: GalleryProps & { children: ReactNode }) {
  const style = useNotifier(themeManager.styleNotifier);
  const textScale = useNotifier(themeManager.textScaleFactorNotifier);
  return (
    <header className={styles.controls}>
      <h1 className={styles.title}>Widgets</h1>
      {children}
      <select
        aria-label="Theme"
        value={style}
        onChange={(event) => themeManager.changeTheme(event.target.value as ThemeStyle)}
      >
        {Object.values(ThemeStyle).map((name) => (
          <option key={name}>{name}</option>
        ))}
      </select>
      <select
        aria-label="Text size"
        value={textScale}
        onChange={(event) => themeManager.changeTextScale(Number(event.target.value))}
      >
        {TEXT_SCALES.map((factor) => (
          <option key={factor}>{factor}</option>
        ))}
      </select>
      <select
        aria-label="Direction"
        onChange={(event) => {
          document.documentElement.dir = event.target.value;
        }}
      >
        <option>ltr</option>
        <option>rtl</option>
      </select>
    </header>
  );
}
