import { useContext } from 'react';
import { useText } from '../../utils/useText.ts';
import { ClosePageContext } from '../page/ClosePageContext.ts';
import { KnIconButton } from './KnIconButton.tsx';

/** Leaves the page it stands on. */
export function KnBackButton() {
  const text = useText();
  const closePage = useContext(ClosePageContext);
  return (
    <KnIconButton
      icon="arrow_back"
      label={text('vl_common.back')}
      onTap={closePage && (() => closePage())}
    />
  );
}
