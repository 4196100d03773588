import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { newRecord } from '../common/database/recordType.ts';
import { CircleConfigISAR } from './CircleConfigISAR.ts';
import type { OpenCircle } from './OpenCircle.ts';

/** The user's settings for this circle. */
export class CircleConfig {
  readonly current: ValueNotifier<CircleConfigISAR>;

  constructor(private readonly circle: OpenCircle) {
    this.current = new ValueNotifier(newRecord(CircleConfigISAR, { circleId: circle.id }));
  }

  async init(): Promise<void> {
    const [stored] = await this.circle.database.find(CircleConfigISAR);
    if (stored) this.current.value = stored;
  }

  saveConfig(changes: Partial<Omit<CircleConfigISAR, 'circleId'>>): void {
    const config = { ...this.current.value, ...changes };
    this.circle.database.saveToDB(CircleConfigISAR, config);
    this.current.value = config;
  }
}
