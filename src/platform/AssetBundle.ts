/** The files that modules bring along, by their path: "vl_common/assets/locale/i18n_en.json". */
export interface AssetBundle {
  readonly paths: string[];
  /** The content of a JSON file. */
  load(path: string): Promise<unknown>;
}
