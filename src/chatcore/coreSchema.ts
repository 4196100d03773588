import { ConfigDBISAR } from './common/config/ConfigDBISAR.ts';
import { schemaOf } from './common/database/recordType.ts';

/** The tables of a circle's database: one line for each type of record. */
export const coreSchema = [schemaOf(ConfigDBISAR)];
