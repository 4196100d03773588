import type { Plugin } from 'vite';
import sovna from '../package.json' with { type: 'json' };

/** Tells the app its version, for people who report something. The variable BUILD_NUMBER adds which build it is. */
export function appVersion(): Plugin {
  return {
    name: 'app-version',
    config() {
      const { BUILD_NUMBER } = process.env;
      const build = BUILD_NUMBER ? `+${BUILD_NUMBER}` : '';
      process.env.VITE_APP_VERSION = sovna.version + build;
    },
  };
}
