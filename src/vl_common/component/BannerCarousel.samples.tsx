import { Adapt } from '../utils/Adapt.ts';
import { BannerCarousel } from './BannerCarousel.tsx';
import { CommonImage } from './image/CommonImage.tsx';

const BANNERS = [
  { name: 'onboarding-welcome', title: 'Welcome', text: 'A place for the people you know.' },
  {
    name: 'onboarding-circle',
    title: 'Circles',
    text: 'Family, friends, a team: each on its own.',
  },
  {
    name: 'onboarding-relays',
    title: 'Relays',
    text: 'They pass messages on and cannot read them.',
  },
] as const;

const items = BANNERS.map(({ name, title, text }) => ({
  image: <CommonImage name={name} size={Adapt.px(280)} />,
  title,
  text,
}));

export function Samples() {
  return (
    <div style={{ margin: '0 -16px', background: 'var(--page-gradient)' }}>
      <BannerCarousel items={items} period={5000} height="460px" padding={Adapt.px(32)} />
    </div>
  );
}
