import { haveAtHand } from './assetBundle.ts';

/** Loads the English texts in the same file as the chats: on a slow phone, each further file takes time. */
haveAtHand(
  import.meta.glob(
    ['../*/assets/locale/i18n_en.json', '!../{vl_common,vl_login}/assets/locale/i18n_en.json'],
    { import: 'default', eager: true },
  ),
);
