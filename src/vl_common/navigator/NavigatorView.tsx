import { createContext, useContext, useLayoutEffect, useMemo, useRef } from 'react';
import { DrawSafely } from '../component/DrawSafely.tsx';
import { ClosePageContext } from '../component/page/ClosePageContext.ts';
import { KnScaffold } from '../component/page/KnScaffold.tsx';
import { SheetContext } from '../component/page/SheetContext.ts';
import { useNotifier } from '../utils/useNotifier.ts';
import styles from './NavigatorView.module.css';
import type { PageEntry, PageStack } from './PageStack.ts';
import { useLastUsedButton } from './useLastUsedButton.ts';
import { useSwipeBack } from './useSwipeBack.ts';
import type { VLNavigator } from './VLNavigator.ts';

const CurrentPageContext = createContext(true);

/** Returns whether the component's page is the one on top. */
export function useIsCurrentPage(): boolean {
  return useContext(CurrentPageContext);
}

/** Draws the open pages, and what stands above them. */
export function NavigatorView({ navigator }: { navigator: VLNavigator }) {
  const { stack } = navigator;
  const entries = useNotifier(stack.entries);
  return (
    <div className={styles.frame}>
      {useNotifier(navigator.banner)}
      <div className={styles.stack}>
        {entries.map((entry, index) => (
          <Page
            key={entry.id}
            stack={stack}
            entry={entry}
            isFirst={index === 0}
            isCurrent={index === entries.length - 1}
          />
        ))}
      </div>
    </div>
  );
}

interface PageProps {
  stack: PageStack;
  entry: PageEntry;
  isFirst: boolean;
  isCurrent: boolean;
}

function Page({ stack, entry, isFirst, isCurrent }: PageProps) {
  const element = useRef<HTMLDivElement>(null);
  const isSheet = entry.transition === 'sheet';
  const swipe = useSwipeBack(stack, entry);
  const lastUsed = useLastUsedButton(element, isCurrent);
  const closePage = useMemo(
    () => (isFirst ? undefined : (result?: unknown) => void stack.close(entry, result)),
    [isFirst, stack, entry],
  );

  useLayoutEffect(() => {
    if (!element.current) return;
    entry.element = element.current;
    void stack.open(entry);
  }, [stack, entry]);

  return (
    <div
      ref={element}
      className={styles.page}
      data-below={!isCurrent || undefined}
      data-sheet={entry.isInSheet || undefined}
      {...lastUsed}
    >
      <ClosePageContext value={closePage}>
        <CurrentPageContext value={isCurrent}>
          <SheetContext value={isSheet}>
            <DrawSafely instead={<KnScaffold>{null}</KnScaffold>}>{entry.page}</DrawSafely>
          </SheetContext>
        </CurrentPageContext>
      </ClosePageContext>
      {entry.transition === 'slide' && !isFirst && <div className={styles.edge} {...swipe} />}
      {isSheet && <div className={styles.grip} {...swipe} />}
    </div>
  );
}
