import { offer } from '../platform/remote.ts';
import { algorithmTasks } from './algorithmTasks.ts';

offer(algorithmTasks);
