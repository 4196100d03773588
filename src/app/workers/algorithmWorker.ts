import { fileTasks } from '../../platform/browser/fileTasks.ts';
import { offer } from '../../platform/threads/remote.ts';
import { algorithmTasks } from './algorithmTasks.ts';

offer({ ...algorithmTasks, ...fileTasks() });
