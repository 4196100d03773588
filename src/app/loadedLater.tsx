import { type ComponentType, lazy } from 'react';
import { loadPart } from '../platform/loadPart.ts';
import { throughGaps } from '../platform/throughGaps.ts';
import { FilledButton } from '../vl_common/component/button/PushButton.tsx';
import { useText } from '../vl_common/utils/useText.ts';
import { Launching } from './Launching.tsx';

/**
 * Returns a component that is loaded when it is first drawn. If the network is gone it comes later: to fail would empty
 * the whole page. A browser that doesn't load it any more shows a button in its place, which starts the app anew.
 */
export function loadedLater<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  const gap = { patience: Number.POSITIVE_INFINITY };
  return lazy(async (): Promise<{ default: ComponentType<Props> }> => {
    const loaded = throughGaps(() => loadPart(load), gap);
    return { default: await loaded.catch(() => StartAnew) };
  });
}

function StartAnew() {
  const text = useText();
  return (
    <Launching>
      <FilledButton onTap={() => location.reload()}>{text('vl_common.try_again')}</FilledButton>
    </Launching>
  );
}
