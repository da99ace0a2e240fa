import type Database from 'better-sqlite3-multiple-ciphers'
import { type Kind, kindNamed, kindNames, syncedSettings } from './synced-tables'

// Triggers that note which fields of which records change, so that no writer needs to know of sync.
// They follow from the table of what is shared, and are made anew where a store has others.

const IS_ON = 'EXISTS (SELECT 1 FROM sync_self)'

// Costs nothing worth mentioning where all is as it should be.
export function noteChanges(db: Database.Database): void {
  const present = db
    .prepare<[], { name: string; sql: string }>(
      `SELECT name, sql FROM sqlite_schema
       WHERE type = 'trigger' AND sql LIKE '%INSERT INTO sync_changes%'`,
    )
    .all()
  const known = new Set(present.map(({ sql }) => sql))
  const wrong = present.filter(({ sql }) => !triggers.includes(sql))
  const missing = triggers.filter(sql => !known.has(sql))
  if (wrong.length === 0 && missing.length === 0) return
  db.transaction(() => {
    for (const { name } of wrong) db.exec(`DROP TRIGGER "${name}"`)
    for (const sql of missing) db.exec(sql)
    // Newer devices may have sent fields that this one only knows now.
    db.exec(
      `UPDATE sync_records SET is_unsettled = 2
       WHERE substr(id, 1, instr(id, '/') - 1) IN (${listOf(kindNames)})
         AND state -> '$.live.values' <> '{}'`,
    )
  })()
}

// Whoever deletes a file without knowing of a page that has come to show it, such as a copy of its own,
// lets that keep it.
const ofShownFile = `CREATE TRIGGER sync_shown_file AFTER INSERT ON file_refs
WHEN NEW.version_id IS NULL AND ${IS_ON} BEGIN
  INSERT INTO sync_changes (record, fields)
    SELECT 'file/' || id, 'name' FROM files WHERE id = NEW.file_id AND item_id <> NEW.item_id;
END`

const triggers = [
  ...kindNames.flatMap(name => triggersOf(name, kindNamed(name))),
  ...ofSettings(),
  ofShownFile,
]

function triggersOf(record: string, kind: Kind): string[] {
  const { bodyTable, isPlace, owner, table } = kind
  const name = record.replaceAll('-', '_')
  const noted = [
    `CREATE TRIGGER sync_new_${name} AFTER INSERT ON ${table} WHEN ${IS_ON} BEGIN
  INSERT INTO sync_changes (record, fields) VALUES ('${record}/' || NEW.id, '*');
END`,
    `CREATE TRIGGER sync_${name} AFTER UPDATE ON ${table} WHEN ${IS_ON} BEGIN
  INSERT INTO sync_changes (record, fields)
    SELECT '${record}/' || NEW.id, fields FROM (SELECT concat_ws(' ',
      ${changedFields(kind).join(',\n      ')}
    ) AS fields) WHERE fields <> '';
END`,
    `CREATE TRIGGER sync_gone_${name} AFTER DELETE ON ${table}
WHEN ${owner ? `OLD.${owner} IS NOT NULL AND ` : ''}${IS_ON} BEGIN
  INSERT INTO sync_changes (record, fields, last_values)
    VALUES ('${record}/' || OLD.id, '-', ${isPlace ? lastValues(kind) : 'NULL'});
END`,
  ]
  if (!bodyTable) return noted
  return [
    ...noted,
    `CREATE TRIGGER sync_${name}_text AFTER UPDATE ON ${bodyTable}
WHEN NEW.body IS NOT OLD.body AND ${IS_ON} BEGIN
  INSERT INTO sync_changes (record, fields) VALUES ('${record}/' || NEW.item_id, 'text');
END`,
  ]
}

function changedFields({ bodyTable, fields, owner, text }: Kind): string[] {
  return Object.entries({ ...fields, ...(text && { text }) }).flatMap(([field, checks]) => {
    const columns = Object.keys(checks).filter(column => !bodyTable || column !== 'body')
    // Nobody can change how something was made.
    if (field === 'made') return []
    const row = (name: string) => `(${columns.map(column => `${name}.${column}`).join(', ')})`
    const isOwned = owner && columns.includes(owner) ? ` AND NEW.${owner} IS NOT NULL` : ''
    return `IIF(${row('NEW')} IS NOT ${row('OLD')}${isOwned}, '${field}', NULL)`
  })
}

// What the row held last, for a deleted record can come back.
function lastValues({ fields, text = {} }: Kind): string {
  const columns = [...Object.values(fields), text].flatMap(Object.keys)
  return `json_object(${columns.map(column => `'${column}', OLD.${column}`).join(', ')})`
}

// Each space, project and so on in them is a field, which is compared later.
function ofSettings(): string[] {
  const events = [
    ['sync_new_setting', 'INSERT', 'NEW', '*'],
    ['sync_setting', 'UPDATE', 'NEW', '*'],
    ['sync_gone_setting', 'DELETE', 'OLD', '-'],
  ]
  return events.map(
    ([name, event, row, note]) => `CREATE TRIGGER ${name} AFTER ${event} ON store_settings
WHEN ${row}.key IN (${listOf(syncedSettings)}) AND ${IS_ON} BEGIN
  INSERT INTO sync_changes (record, fields) VALUES ('setting/' || ${row}.key, '${note}');
END`,
  )
}

function listOf(names: readonly string[]): string {
  return names.map(name => `'${name}'`).join(', ')
}
