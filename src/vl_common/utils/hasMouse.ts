/** Returns whether people have a mouse. Their keyboard covers nothing, while that of a phone takes half of the screen. */
export function hasMouse(): boolean {
  return matchMedia('(hover: hover) and (pointer: fine)').matches;
}
