// Rebuilding: a database with pages that SQLite cannot read. Nothing can be written over them, so all that is readable goes
// into a new file at the next start, and the old one stays beside it.

import { existsSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import Database from 'better-sqlite3'

const PARTS = ['', '-wal', '-shm']
const dueFile = (path: string) => `${path}.unreadable`
const failedFile = (path: string) => `${path}.not-rebuilt`

export const isUnreadable = (error: unknown): boolean =>
  /^SQLITE_CORRUPT/.test(String((error as { code?: unknown } | null)?.code))

/** False where that was tried before and has failed: starting anew would help nobody. */
export function askForRebuilding(path: string): boolean {
  if (existsSync(failedFile(path))) return false
  writeFileSync(dueFile(path), '')
  return true
}

/** Before the database is opened. `schema` makes its tables. */
export function rebuildIfDue(path: string, schema: string): void {
  if (!existsSync(dueFile(path))) return
  const fresh = `${path}.new`
  const remove = () => {
    for (const part of PARTS) rmSync(fresh + part, { force: true })
  }
  remove()
  try {
    copyReadable(path, fresh, schema)
    const aside = `${path.replace(/\.db$/, '')}-damaged-${new Date().toISOString().replace(/\D/g, '').slice(0, 14)}.db`
    for (const part of PARTS) if (existsSync(path + part)) renameSync(path + part, aside + part)
    renameSync(fresh, path)
    console.error('[store] rebuilt; the damaged database is', aside)
  } catch (error) {
    console.error('[store] not rebuilt:', error)
    remove()
    writeFileSync(failedFile(path), '')
  }
  rmSync(dueFile(path), { force: true })
}

function copyReadable(from: string, to: string, schema: string): void {
  const old = new Database(from, { readonly: true })
  const made = new Database(to)
  try {
    made.exec(schema)
    made.pragma('foreign_keys = OFF')
    const names = (db: Database.Database, sql: string) => db.prepare<[], string>(sql).pluck().all()
    const tables = names(
      made,
      `SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%' AND name <> 'openings'`,
    )
    const known = new Set(names(old, `SELECT name FROM sqlite_schema WHERE type = 'table'`))
    for (const table of tables) {
      if (!known.has(table)) continue
      const columns = names(old, `SELECT name FROM pragma_table_info('${table}')`)
      const read = (wanted: string[]) =>
        old.prepare<[number], unknown[]>(`SELECT ${wanted} FROM ${table} WHERE rowid = ?`).raw()
      const write = (given: string[]) =>
        made.prepare(`INSERT INTO ${table} (${given}) VALUES (${given.map(() => '?')})`)
      const [readWhole, writeWhole] = [read(columns), write(columns)]
      // Of a document whose state is lost, its owner, title and versions are not.
      const short = table === 'documents' ? columns.filter(name => name !== 'state') : null
      for (const row of old.prepare<[], number>(`SELECT rowid FROM ${table}`).pluck().all()) {
        try {
          writeWhole.run(readWhole.get(row)!)
        } catch (error) {
          if (!isUnreadable(error)) throw error
          console.error('[store] unreadable:', table, row)
          if (short) write(short).run(read(short).get(row)!)
        }
      }
    }
    // Devices bring what is missing since.
    made.exec(`UPDATE documents SET state =
      (SELECT state FROM versions WHERE doc_id = documents.id ORDER BY id DESC LIMIT 1) WHERE state IS NULL AND deleted_at IS NULL`)
    made.pragma('wal_checkpoint(TRUNCATE)')
  } finally {
    old.close()
    made.close()
  }
}
