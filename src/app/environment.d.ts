interface ImportMetaEnv {
  /** The relay that the first page asks. */
  readonly VITE_RELAY_URL: string;
}
