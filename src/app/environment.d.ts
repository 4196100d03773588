interface ImportMetaEnv {
  /** The `Operator` as JSON. */
  readonly VITE_OPERATOR: string;
}
