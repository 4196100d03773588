interface ImportMetaEnv {
  /** A `WrittenOperator` as JSON. */
  readonly VITE_OPERATOR: string;
}
