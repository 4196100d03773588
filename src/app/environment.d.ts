interface ImportMetaEnv {
  /** A `WrittenOperator` as JSON. */
  readonly VITE_OPERATOR: string;
  /** `2.1.0+45`: the version and the number of this build. */
  readonly VITE_APP_VERSION: string;
}
