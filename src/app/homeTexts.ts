import { haveAtHand } from './assetBundle.ts';

/** English for whoever is signed in comes in the same file as their chats: a slow phone waits for each single one. */
haveAtHand(
  import.meta.glob(
    ['../*/assets/locale/i18n_en.json', '!../{vl_common,vl_login}/assets/locale/i18n_en.json'],
    { import: 'default', eager: true },
  ),
);
