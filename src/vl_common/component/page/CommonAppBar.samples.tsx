import { ClosePageContext } from './ClosePageContext.ts';
import { CommonAppBar } from './CommonAppBar.tsx';

export function Samples() {
  return (
    <ClosePageContext value={() => {}}>
      <CommonAppBar />
    </ClosePageContext>
  );
}
