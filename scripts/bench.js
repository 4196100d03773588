import { needChromium } from './browsers.js';
import { installMissing } from './installMissing.js';

installMissing();
needChromium();
const { register } = await import('tsx/esm/api');
register();
await import('../bench/run.ts');
