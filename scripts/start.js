import { installMissing } from './installMissing.js';

installMissing();
const { register } = await import('tsx/esm/api');
register();
await import('../dev/start.ts');
