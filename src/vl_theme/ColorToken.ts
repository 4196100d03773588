/** The colours by their meaning. Each is a variable of tokens.css, so it is right in light and dark. */
export const ColorToken = {
  sovna: 'var(--sovna)',
  secondarySovna: 'var(--secondary-sovna)',
  primary: 'var(--primary)',
  onPrimary: 'var(--on-primary)',
  primaryContainer: 'var(--primary-container)',
  onPrimaryContainer: 'var(--on-primary-container)',
  secondary: 'var(--secondary)',
  onSecondary: 'var(--on-secondary)',
  secondaryContainer: 'var(--secondary-container)',
  onSecondaryContainer: 'var(--on-secondary-container)',
  error: 'var(--error)',
  onError: 'var(--on-error)',
  surface: 'var(--surface)',
  onSurface: 'var(--on-surface)',
  onSurfaceSovna: 'var(--on-surface-sovna)',
  onSurfaceVariant: 'var(--on-surface-variant)',
  surfaceContainer: 'var(--surface-container)',
  surfaceContainerHigh: 'var(--surface-container-high)',
  cardContainer: 'var(--card-container)',
  white: 'var(--white)',
  black: 'var(--black)',
  green: 'var(--green)',
} as const;

export type ColorToken = (typeof ColorToken)[keyof typeof ColorToken];
