import { sampleMoreItems } from '../chat/Chat.samples.tsx';
import { InputMorePage } from './InputMorePage.tsx';

export function Samples() {
  return <InputMorePage moreItems={sampleMoreItems} />;
}
