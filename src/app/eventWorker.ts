import { offer } from '../platform/remote.ts';
import { eventTasks } from './eventTasks.ts';

offer(eventTasks);
