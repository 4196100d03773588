import { KnProgressIndicator } from './KnProgressIndicator.tsx';

export function Samples() {
  return (
    <>
      <KnProgressIndicator.circular />
      <KnProgressIndicator.circular size="20px" />
    </>
  );
}
