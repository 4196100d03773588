const GRADIENTS = [
  ['#bdc3c7', '#2c3e50'],
  ['#efcdd1', '#de8c97'],
  ['#7de5ff', '#2193b0'],
  ['#ff98ba', '#ef3b1b'],
  ['#58ff9d', '#11998e'],
  ['#de7dff', '#6a20ff'],
  ['#fceabb', '#f8b500'],
  ['#e7b8b1', '#94716b'],
] as const;

/** Returns the colours of a person or group: the same on all devices. */
export function avatarGradient(identifier: string): string {
  let hash = 0;
  for (let i = 0; i < identifier.length; i++) {
    hash = (Math.imul(hash, 31) + identifier.charCodeAt(i)) >>> 0;
  }
  const [top, bottom] = GRADIENTS[hash % GRADIENTS.length] ?? GRADIENTS[0];
  return `linear-gradient(${top}, ${bottom})`;
}
