/**
 * Draws one of four people as the text of an SVG, from shapes they share and a look of their own:
 * two outlines for the hair, colours, and perhaps a beard or glasses. The coordinates have their
 * origin in the middle of the face. The same drawing serves for a square profile picture and for a
 * tall camera picture with a room behind; only the visible part, the scale and the background
 * differ.
 */
interface Look {
  /** Two outlines: what hangs behind the face, and what lies on the forehead. */
  hair: readonly [string, string];
  /**
   * Also colours the eyebrows and the beard.
   */
  hairColor: string;
  skin: string;
  /**
   * Colours the neck, the ears and the line of the nose, which have to stand out from the face.
   */
  shade: string;
  clothes: string;
  wall: string;
  hasBeard?: boolean;
  hasGlasses?: boolean;
}

/**
 * The order within each pair matters: the first outline is painted before the neck and the body,
 * the second after the face and the glasses.
 */
const LONG = [
  'M-86-20C-96-130 96-130 86-20C92 60 104 120 92 190Q0 230-92 190C-104 120-92 60-86-20',
  'M-78 12C-86-70-40-112 8-108C60-106 88-66 78 14C70-24 54-48 22-66C-8-36-56-28-78 12',
] as const;
/**
 * The rear outline ends in a straight line at the height of the ears, so no hair shows beside the
 * neck.
 */
const SHORT = [
  'M-78 0C-90-120 90-120 78 0Z',
  'M-75 4C-92-84-44-124 10-116C66-116 90-72 75 4C70-22 66-40 56-52C20-44-30-48-54-60C-66-44-70-22-75 4',
] as const;
/**
 * The rear outline has two closed parts, the knot on top and the hair around the head.
 */
const KNOT = [
  'M-40-112A42 38 0 1 1 44-112A42 38 0 1 1-40-112M-80 10C-92-120 92-120 80 10Z',
  'M-76 8C-84-70-46-108 0-108C46-108 84-70 76 8C68-30 40-64 0-72C-40-64-68-30-76 8',
] as const;
const CURLS = [
  'M-84 40a34 34 0 0 1-18-56a36 36 0 0 1 14-56a38 38 0 0 1 46-42a44 44 0 0 1 84 0a38 38 0 0 1 46 42a36 36 0 0 1 14 56a34 34 0 0 1-18 56Z',
  'M-74 0a26 26 0 0 1 4-46a30 30 0 0 1 34-34a36 36 0 0 1 66-2a30 30 0 0 1 38 32a26 26 0 0 1 6 50c-8-20-16-34-30-42a30 30 0 0 1-44 2a30 30 0 0 1-46 4c-16 8-22 20-28 36',
] as const;

/**
 * With `satisfies` each look is checked while the four names remain known as keys, from which
 * `drawPerson` takes the type of its first parameter.
 */
const LOOKS = {
  Maya: {
    hair: LONG,
    hairColor: '#4a2617',
    skin: '#f0bd9a',
    shade: '#d6977a',
    clothes: '#e8a33d',
    wall: '#9fcfca',
  },
  Jonas: {
    hair: SHORT,
    hairColor: '#a8652e',
    skin: '#f6cfb2',
    shade: '#dda384',
    clothes: '#2f5d8c',
    wall: '#e6c9a4',
    hasBeard: true,
  },
  Leyla: {
    hair: KNOT,
    hairColor: '#1f1a24',
    skin: '#d99f74',
    shade: '#b77b54',
    clothes: '#c2415d',
    wall: '#f5b9aa',
    hasGlasses: true,
  },
  Sam: {
    hair: CURLS,
    hairColor: '#241813',
    skin: '#8f5a3c',
    shade: '#6f4029',
    clothes: '#f2efe6',
    wall: '#acbaf0',
  },
} satisfies Record<string, Look>;

/**
 * The body goes down to 600, far below the lower edges of both pictures at 150 and 444, so its end
 * is never seen.
 */
const BODY =
  'M-34 112Q0 150 34 112Q60 128 104 138Q168 156 178 250V600H-178V250Q-168 156-104 138Q-60 128-34 112';
const FACE = 'M-72-20C-74-116 74-116 72-20C72 44 40 92 0 92C-40 92-72 44-72-20';
const BEARD = 'M-72 6Q-62 10-54 36Q-30 22 0 24Q30 22 54 36Q62 10 72 6Q58 92 0 92Q-58 92-72 6';

/** Out of focus, as behind somebody who holds a phone. */
const ROOM = `<g filter="url(#blur)">
  <path d="M-190-370h66v118h-66zM-110-370h70v118h-70zM-190-240h66v120h-66zM-110-240h70v120h-70z" fill="#fff8e6"/>
  <path d="M60-250h150v12H60z" fill="#7c4a2d"/>
  <path d="M74-250v-62h18v62M122-250v-54h14v54" fill="#b45309"/>
  <path d="M96-250v-74h22v74" fill="#0f766e"/>
  <path d="M150 200q-30-190 10-250q10 60 2 110q30-80 60-90q-6 70-44 130q30-30 50-30q-10 60-50 130" fill="#3f7d4e"/>
</g>`;

/** An SVG: a picture for the profile, or what a camera sees of somebody at home. */
export function drawPerson(name: keyof typeof LOOKS, place: 'profile' | 'home'): string {
  // The annotation is needed to read `hasBeard` and `hasGlasses`, which some of the looks leave
  // out.
  const look: Look = LOOKS[name];
  const [behind, above] = look.hair;
  const isAtHome = place === 'home';
  // Both sizes keep the proportions of their view boxes, so nothing is stretched: 720 / 390 and
  // 1558 / 844 are both about 1.85.
  const size = isAtHome
    ? 'width="720" height="1558" viewBox="-195 -400 390 844"'
    : 'width="300" height="300" viewBox="-150 -150 300 300"';
  // SVG paints in the order of the text, so later shapes cover earlier ones: wall, room, rear
  // hair, neck, body, ears, face, and at last the hair on the forehead. The filter defined here is
  // also the one that the room refers to by its id.
  return `<svg xmlns="http://www.w3.org/2000/svg" ${size}>
    <filter id="blur" x="-50%" y="-50%" width="200%" height="200%"><feGaussianBlur stdDeviation="8"/></filter>
    <path d="M-200-400h400v900h-400z" fill="${look.wall}"/>
    ${isAtHome ? ROOM : ''}
    <g transform="${isAtHome ? 'translate(0 10) scale(1.25)' : ''}">
      <path d="${behind}" fill="${look.hairColor}"/>
      <path d="M-30 60h60v70q-30 30-60 0z" fill="${look.shade}"/>
      <path d="${BODY}" fill="${look.clothes}"/>
      <path d="M-37 112Q0 156 37 112" fill="none" stroke="#0002" stroke-width="7"/>
      <path d="M-86 0a14 14 0 0 1 28 0a14 14 0 0 1-28 0M58 0a14 14 0 0 1 28 0a14 14 0 0 1-28 0" fill="${look.shade}"/>
      <path d="${FACE}" fill="${look.skin}"/>
      <g filter="url(#blur)" fill="#e0564a" opacity=".3"><circle cx="-42" cy="26" r="12"/><circle cx="42" cy="26" r="12"/></g>
      ${look.hasBeard ? `<path d="${BEARD}" fill="${look.hairColor}"/>` : ''}
      <path d="M-26 44Q0 52 26 44Q20 68 0 68Q-20 68-26 44" fill="#7f1d2d"/>
      <path d="M-22 46Q0 53 22 46Q18 55 0 56Q-18 55-22 46" fill="#fff"/>
      <path d="M-3 2Q-12 24-8 27Q0 32 9 27" fill="none" stroke="${look.shade}" stroke-width="5" stroke-linecap="round"/>
      ${drawEye(-29, look)}${drawEye(29, look)}
      ${look.hasGlasses ? GLASSES : ''}
      <path d="${above}" fill="${look.hairColor}"/>
    </g>
  </svg>`;
}

/**
 * The lenses are centred at -30 and 30, around the eyes at -29 and 29.
 */
const GLASSES = `<g fill="#fff2" stroke="#1f2937" stroke-width="4">
  <rect x="-52" y="-22" width="44" height="36" rx="15"/>
  <rect x="8" y="-22" width="44" height="36" rx="15"/>
  <path d="M-8-8Q0-13 8-8M-52-8L-72-12M52-8L72-12" fill="none"/>
</g>`;

/**
 * The eye is moved, not mirrored, so iris and highlight sit slightly to the right in both and the
 * two eyes look the same way.
 */
const drawEye = (x: number, { hairColor }: Look) => `<g transform="translate(${x})">
  <ellipse cy="-4" rx="11" ry="8.5" fill="#fff"/>
  <circle cx="1" cy="-4" r="7" fill="#3b2314"/>
  <circle cx="3.5" cy="-7" r="2.2" fill="#fff"/>
  <g fill="none" stroke-linecap="round">
    <path d="M-13-5Q0-17 13-5" stroke="#2a1810" stroke-width="3.5"/>
    <path d="M-15-24Q0-33 15-24" stroke="${hairColor}" stroke-width="6"/>
  </g>
</g>`;
