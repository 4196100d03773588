import { BrowserFiles } from '../../platform/browser/BrowserFiles.ts';
import { offer } from '../../platform/threads/remote.ts';

offer(new BrowserFiles());
