import {
  emptyValueOf,
  type FieldKind,
  type Kind,
  type RecordType,
  withoutMark,
} from './recordType.ts';

/** A table of earlier versions, and the records that take its place. */
export interface OlderTable {
  name: string;
  record: RecordType;
  /** The older table's columns that have no field of the same name in the record. */
  columns?: Record<string, FieldKind>;
  /** SQL for the fields that are not simply the column of that name: another one, or what follows from several. */
  changed?: Record<string, string>;
  /** A join with another table that `changed` needs. */
  join?: string;
  /** Which rows are worth a record. Without it: all that have its key. */
  condition?: string;
}

/**
 * SQL for the value of a column, or `empty` if it is of another kind: older columns took everything. The comparisons
 * tell the kinds apart. For SQLite all numbers are smaller than all texts, and all bytes are larger; with NULL neither
 * is true.
 */
const readers: Record<Kind, (column: string, empty: string) => string> = {
  text: (column, empty) => `iif(${column} < x'', ${column}, ${empty})`,
  integer: (column, empty) => `iif(${column} < '', CAST(${column} AS INTEGER), ${empty})`,
  real: (column, empty) => `iif(${column} < '', ${column}, ${empty})`,
  truth: (column, empty) => `iif(${column} < '', ${column} > 0, ${empty})`,
  texts: (column, empty) => `CASE WHEN ${column} < x'' AND json_valid(${column})
    THEN CASE json_type(${column}) WHEN 'array' THEN (
      SELECT json_group_array(ifnull(CAST(value AS TEXT), '')) FROM json_each(${column})
    ) ELSE ${empty} END ELSE ${empty} END`,
  bytes: (column, empty) => `iif(${column} >= x'', ${column}, ${empty})`,
};

/** Returns SQL that reads the older rows as the new records. `stored` are the columns that the table really has. */
export function selectOlder(table: OlderTable, stored: string[]): string {
  const { name, record, columns, changed = {}, join = '' } = table;
  const read = Object.entries({ ...record.fields, ...columns }).map(([column, kind]) => {
    const empty = emptyValueOf(kind);
    const value = readers[withoutMark(kind)](`"${column}"`, empty);
    return `${stored.includes(column) ? value : empty} AS "${column}"`;
  });
  const sqlFor = (field: string) => changed[field] ?? `"${field}"`;
  const values = Object.keys(record.fields).map((field) => `${sqlFor(field)} AS "${field}"`);
  const { condition = `${sqlFor(record.key)} <> ''` } = table;
  return `SELECT ${values} FROM (SELECT ${read} FROM "${name}") ${join} WHERE ${condition}`;
}
