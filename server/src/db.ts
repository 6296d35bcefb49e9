// Database: the one SQLite file of a document server, and every query that is made of it.

import { chmodSync, existsSync, mkdirSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import Database from 'better-sqlite3'
import type { Opening } from '../../src/common/sync'
import { rebuildIfDue } from './rebuilding'

/**
 * Named versions count too. pruneVersions has to run after an insert for this to hold, as the
 * table itself sets no limit.
 */
const MAX_VERSIONS_PER_DOC = 100
/** What a document or a message takes beside its content: many empty ones fill a disk too. */
export const ROW_BYTES = 500

// A document's state can be a hundred megabytes. It stands last in its row: what follows such a value can only be
// read by walking through all of it.
const SCHEMA = `
PRAGMA journal_mode = WAL;
PRAGMA foreign_keys = ON;

CREATE TABLE IF NOT EXISTS users (
  id TEXT PRIMARY KEY,
  email TEXT NOT NULL UNIQUE COLLATE NOCASE,
  name TEXT NOT NULL,
  password_salt BLOB NOT NULL,
  password_hash BLOB NOT NULL,
  created_at INTEGER NOT NULL
);

CREATE TABLE IF NOT EXISTS sessions (
  token_hash TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users(id) ON DELETE CASCADE,
  created_at INTEGER NOT NULL,
  expires_at INTEGER NOT NULL
);

CREATE TABLE IF NOT EXISTS documents (
  id TEXT PRIMARY KEY,
  owner_id TEXT NOT NULL REFERENCES users(id) ON DELETE CASCADE,
  title TEXT NOT NULL,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  state BLOB
);
CREATE INDEX IF NOT EXISTS documents_owner ON documents (owner_id, updated_at DESC);

-- What was typed into a large document since its state was last written whole.
CREATE TABLE IF NOT EXISTS tails (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  doc_id TEXT NOT NULL REFERENCES documents(id) ON DELETE CASCADE,
  changes BLOB NOT NULL
);
CREATE INDEX IF NOT EXISTS tails_doc ON tails (doc_id);

-- How often the database was saved to, each time that it was opened. One that was emptied, rebuilt or put back to an older
-- state lacks some of that: then devices bring again what they have.
CREATE TABLE IF NOT EXISTS openings (id TEXT PRIMARY KEY, saves INTEGER NOT NULL);

-- Documents that held the server for too long, and are not opened any more.
CREATE TABLE IF NOT EXISTS refused (
  doc_id TEXT PRIMARY KEY REFERENCES documents(id) ON DELETE CASCADE,
  refused_at INTEGER NOT NULL
);

-- Stored content that could not be read. Nothing is thrown away: somebody may still get something out of it.
CREATE TABLE IF NOT EXISTS damaged (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  doc_id TEXT NOT NULL REFERENCES documents(id) ON DELETE CASCADE,
  found_at INTEGER NOT NULL,
  content BLOB NOT NULL
);

CREATE TABLE IF NOT EXISTS versions (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  doc_id TEXT NOT NULL REFERENCES documents(id) ON DELETE CASCADE,
  label TEXT,
  created_at INTEGER NOT NULL,
  state BLOB NOT NULL
);
CREATE INDEX IF NOT EXISTS versions_doc ON versions (doc_id, created_at DESC);

CREATE TABLE IF NOT EXISTS feedback (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  user_id TEXT NOT NULL REFERENCES users(id) ON DELETE CASCADE,
  kind TEXT NOT NULL,
  topic TEXT,
  text TEXT NOT NULL,
  diagnostics TEXT,
  created_at INTEGER NOT NULL,
  reply TEXT,
  replied_at INTEGER,
  screenshot_type TEXT,
  screenshot BLOB
);
CREATE INDEX IF NOT EXISTS feedback_user ON feedback (user_id, created_at DESC);
`

/** The write-ahead log is cut back to this after a large save. */
const LOG_BYTES = 32 * 1024 * 1024

/**
 * The whole row, with salt and hash. sessionUser picks only id, email and name, so these two do
 * not travel along with a session.
 */
export interface UserRow {
  id: string
  email: string
  name: string
  password_salt: Buffer
  password_hash: Buffer
  created_at: number
}

/**
 * Leaves out the state, so that listing documents does not load their content.
 */
export interface DocRow {
  id: string
  title: string
  created_at: number
  updated_at: number
}

export interface OwnedDocRow extends DocRow {
  owner_id: string
  /**
   * Null while the document is in use. Deleting only sets the time: the row stays, and its content
   * goes when emptyDeleted and the two dropDeleted queries are run for the owner.
   */
  deleted_at: number | null
}

export interface VersionRow {
  id: number
  /**
   * Null marks an automatic version. Those are the first to go when versions are pruned, and the
   * only ones that thinVersions takes.
   */
  label: string | null
  created_at: number
}

export interface FeedbackRow {
  id: number
  kind: string
  topic: string | null
  text: string
  created_at: number
  reply: string | null
  replied_at: number | null
  /**
   * SQLite has no booleans: IS NOT NULL gives 0 or 1. It is asked of screenshot_type, so the
   * picture itself is not read, and a picture has to be stored together with its type.
   */
  has_screenshot: 0 | 1
}

/**
 * Compiles all statements at once, which fails if a table or column is missing. So the schema must
 * be in place before this is called.
 */
function prepare(raw: Database.Database) {
  // P and R are only claimed: nothing compares them with the SQL. P must list the values in the
  // order of the question marks, and R the columns that the query selects.
  const query = <P extends unknown[], R = unknown>(sql: string) => raw.prepare<P, R>(sql)
  // accountBytes counts deleted documents too, at least with their ROW_BYTES. thinVersions adds up
  // what the older versions would free: with three of 300 bytes and 400 wanted, the sums before
  // each are 0, 300 and 600, so the first two go. pruneVersions leaves out place 1, the newest,
  // and deletes as many as there are above the limit: one of 101, and none of 100. Queries that
  // take the same id twice, such as pruneVersions and keepDamaged, need it passed twice.
  return {
    insertUser: query<[string, string, string, Buffer, Buffer, number]>(
      `INSERT INTO users (id, email, name, password_salt, password_hash, created_at) VALUES (?, ?, ?, ?, ?, ?)`,
    ),
    userByEmail: query<[string], UserRow>(`SELECT * FROM users WHERE email = ?`),

    insertSession: query<[string, string, number, number]>(
      `INSERT INTO sessions (token_hash, user_id, created_at, expires_at) VALUES (?, ?, ?, ?)`,
    ),
    sessionUser: query<[string, number], Pick<UserRow, 'id' | 'email' | 'name'>>(
      `SELECT users.id, users.email, users.name FROM sessions JOIN users ON users.id = sessions.user_id
       WHERE token_hash = ? AND expires_at > ?`,
    ),
    deleteSession: query<[string]>(`DELETE FROM sessions WHERE token_hash = ?`),
    deleteExpired: query<[number]>(`DELETE FROM sessions WHERE expires_at <= ?`),

    listDocs: query<[string], DocRow>(
      `SELECT id, title, created_at, updated_at FROM documents
       WHERE owner_id = ? AND deleted_at IS NULL ORDER BY updated_at DESC`,
    ),
    doc: query<[string], OwnedDocRow>(
      `SELECT id, owner_id, title, created_at, updated_at, deleted_at FROM documents WHERE id = ?`,
    ),
    docState: query<[string], { state: Buffer | null }>(`SELECT state FROM documents WHERE id = ?`),
    insertDoc: query<[string, string, string, number, number]>(
      `INSERT INTO documents (id, owner_id, title, created_at, updated_at) VALUES (?, ?, ?, ?, ?)`,
    ),
    renameDoc: query<[string, number, string]>(`UPDATE documents SET title = ?, updated_at = ? WHERE id = ?`),
    softDeleteDoc: query<[number, number, string]>(
      `UPDATE documents SET deleted_at = ?, updated_at = ? WHERE id = ?`,
    ),
    saveState: query<[Uint8Array, number, string]>(
      `UPDATE documents SET state = ?, updated_at = ? WHERE id = ?`,
    ),

    keepDamaged: query<[number, string, string]>(
      `INSERT INTO damaged (doc_id, found_at, content)
       SELECT doc_id, ?, content FROM (
         SELECT id AS doc_id, state AS content FROM documents WHERE id = ? AND state IS NOT NULL
         UNION ALL SELECT doc_id, changes FROM tails WHERE doc_id = ?)`,
    ),

    setState: query<[Uint8Array | null, string]>(`UPDATE documents SET state = ? WHERE id = ?`),

    countSave: query<[string]>(
      `INSERT INTO openings VALUES (?, 1) ON CONFLICT DO UPDATE SET saves = saves + 1`,
    ),
    openings: query<[], Opening>(`SELECT id, saves FROM openings ORDER BY rowid DESC LIMIT 100`),

    refuse: query<[string, number]>(`INSERT OR REPLACE INTO refused (doc_id, refused_at) VALUES (?, ?)`),
    refused: query<[string]>(`SELECT 1 FROM refused WHERE doc_id = ?`),
    recentlyRefused: query<[string, number], { n: number }>(
      `SELECT count(*) AS n FROM refused JOIN documents ON documents.id = doc_id
       WHERE owner_id = (SELECT owner_id FROM documents WHERE id = ?) AND refused_at > ?`,
    ),

    insertTail: query<[string, Uint8Array]>(`INSERT INTO tails (doc_id, changes) VALUES (?, ?)`),
    tails: query<[string], { changes: Buffer }>(`SELECT changes FROM tails WHERE doc_id = ? ORDER BY id`),
    deleteTails: query<[string]>(`DELETE FROM tails WHERE doc_id = ?`),

    insertVersion: query<[string, Uint8Array, string | null, number]>(
      `INSERT INTO versions (doc_id, state, label, created_at) VALUES (?, ?, ?, ?)`,
    ),
    listVersions: query<[string], VersionRow & { size: number }>(
      `SELECT id, label, created_at, length(state) AS size FROM versions
       WHERE doc_id = ? ORDER BY created_at DESC, id DESC`,
    ),
    version: query<[string, number], VersionRow & { state: Buffer }>(
      `SELECT id, state, label, created_at FROM versions WHERE doc_id = ? AND id = ?`,
    ),
    lastVersion: query<[string], { id: number; label: string | null; created_at: number }>(
      `SELECT id, label, created_at FROM versions WHERE doc_id = ? ORDER BY id DESC LIMIT 1`,
    ),
    nameVersion: query<[string, number]>(`UPDATE versions SET label = ? WHERE id = ?`),
    // Of their values SQLite reads the lengths alone.
    accountBytes: query<[string], { bytes: number }>(
      `WITH who AS (SELECT ? AS id),
         own AS (SELECT id, ifnull(length(state), 0) + ${ROW_BYTES} AS size FROM documents
           WHERE owner_id = (SELECT id FROM who))
       SELECT total(size) + (SELECT total(length(state)) FROM versions WHERE doc_id IN (SELECT id FROM own))
         + (SELECT total(length(changes)) FROM tails WHERE doc_id IN (SELECT id FROM own))
         + (SELECT total(${ROW_BYTES} + length(text) + ifnull(length(diagnostics), 0) + ifnull(length(screenshot), 0))
           FROM feedback WHERE user_id = (SELECT id FROM who)) AS bytes
       FROM own`,
    ),
    docBytes: query<[string], { bytes: number }>(
      `SELECT ifnull(length(state), 0)
         + (SELECT total(length(changes)) FROM tails WHERE doc_id = documents.id) AS bytes
       FROM documents WHERE id = ?`,
    ),
    emptyDeleted: query<[string]>(
      `UPDATE documents SET state = NULL WHERE owner_id = ? AND deleted_at IS NOT NULL AND state IS NOT NULL`,
    ),
    dropDeletedVersions: query<[string]>(
      `DELETE FROM versions WHERE doc_id IN (SELECT id FROM documents WHERE owner_id = ? AND deleted_at IS NOT NULL)`,
    ),
    dropDeletedTails: query<[string]>(
      `DELETE FROM tails WHERE doc_id IN (SELECT id FROM documents WHERE owner_id = ? AND deleted_at IS NOT NULL)`,
    ),
    /** The oldest automatic versions of an account, until so many bytes are free. */
    thinVersions: query<[string, number]>(
      `DELETE FROM versions WHERE id IN (
         SELECT id FROM (
           SELECT id, total(length(state)) OVER (ORDER BY created_at, id) - length(state) AS freed
           FROM versions
           WHERE label IS NULL AND doc_id IN (SELECT id FROM documents WHERE owner_id = ?)
         )
         WHERE freed < ?)`,
    ),
    // The oldest automatic versions go first, then the oldest named ones; the newest of all stays.
    pruneVersions: query<[string, string]>(
      `DELETE FROM versions WHERE id IN (
         SELECT id FROM (
           SELECT id, label, created_at, row_number() OVER (ORDER BY created_at DESC, id DESC) AS place
           FROM versions WHERE doc_id = ?
         )
         WHERE place > 1 ORDER BY label IS NOT NULL, created_at, id
         LIMIT max(0, (SELECT count(*) FROM versions WHERE doc_id = ?) - ${MAX_VERSIONS_PER_DOC})
       )`,
    ),

    insertFeedback: query<
      [string, string, string | null, string, string | null, Uint8Array | null, string | null, number]
    >(
      `INSERT INTO feedback (user_id, kind, topic, text, diagnostics, screenshot, screenshot_type, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    ),
    myFeedback: query<[string], FeedbackRow>(
      `SELECT id, kind, topic, text, created_at, reply, replied_at, screenshot_type IS NOT NULL AS has_screenshot
       FROM feedback WHERE user_id = ? ORDER BY created_at DESC, id DESC LIMIT 100`,
    ),
    recentFeedbackCount: query<[string, number], { n: number }>(
      `SELECT count(*) AS n FROM feedback WHERE user_id = ? AND created_at > ?`,
    ),
  }
}

/**
 * One connection with its statements. Each thread opens its own, since a better-sqlite3 connection
 * cannot be handed to another thread.
 */
export interface ServerDb {
  raw: Database.Database
  /**
   * Bound to raw: once that is closed, none of them can run.
   */
  q: ReturnType<typeof prepare>
  close(): void
}

/**
 * Prepares at once, so a reader can only be opened on a file in which openDb has already made the
 * tables.
 */
const serverDb = (raw: Database.Database): ServerDb => ({
  raw,
  q: prepare(raw),
  close: () => void raw.close(),
})

/** For its user alone; SQLite gives a new log the rights of the database. */
function prepareFile(path: string): void {
  // The mode holds for folders that are made here; one that exists keeps its rights.
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
  // The check comes first and throws, so a file that fails it is left as it was. A new file is
  // made empty here and not by SQLite, so that its rights are narrowed before anything is in it.
  if (existsSync(path)) {
    checkWhole(path)
    rebuildIfDue(path, SCHEMA)
  } else writeFileSync(path, '')
  // The log and its index lie beside the database when another connection has it open or the last
  // one did not close it.
  for (const file of [path, `${path}-wal`, `${path}-shm`]) if (existsSync(file)) chmodSync(file, 0o600)
}

/** Throws for a damaged database before anything is written into it. It leaves out the documents' bytes, which may be gigabytes. */
function checkWhole(path: string): void {
  // An empty file is a valid database without tables, as prepareFile itself makes it.
  if (!statSync(path).size) return
  // Opened for reading only, and closed again before openDb opens the file to write.
  const raw = new Database(path, { readonly: true })
  try {
    // Taken from the file and not from SCHEMA, so a database from before some table was added is
    // checked as it stands. With pluck each result is the name itself instead of a row.
    const names = raw.prepare<[], string>(`SELECT name FROM sqlite_schema WHERE type = 'table'`).pluck().all()
    // Without NOT INDEXED, SQLite may count the entries of a smaller index and never touch the
    // table. Counting visits the table's own pages but not those onto which long values run over,
    // so a broken state goes unnoticed here and shows when it is read.
    for (const name of names)
      raw.prepare(`SELECT count(*) FROM "${name.replaceAll('"', '""')}" NOT INDEXED`).get()
    // The loop has passed over the indexes, and this one serves the list of an account's
    // documents. INDEXED BY is an error when there is no such index, so a database with documents
    // must have it too.
    if (names.includes('documents'))
      raw.prepare(`SELECT count(*) FROM documents INDEXED BY documents_owner`).get()
  } finally {
    // Also after an error, so that no open handle stays on a damaged file.
    raw.close()
  }
}

/** Opens the database, or makes it. One thread writes through it. */
export function openDb(path: string): ServerDb {
  // A database in memory has no file to check, rebuild or protect.
  if (path !== ':memory:') prepareFile(path)
  const raw = new Database(path)
  // Runs at every opening. IF NOT EXISTS leaves existing tables as they are, so a column added to
  // SCHEMA does not reach a database that already has the table. SQLite keeps foreign_keys for the
  // connection and not in the file: without it here, ON DELETE CASCADE would do nothing.
  raw.exec(SCHEMA)
  // Every save is on the disk when it returns, also if the power fails right after.
  raw.pragma('synchronous = FULL')
  // In bytes, 33,554,432. Like synchronous it holds for this connection alone and has to be set at
  // each opening.
  raw.pragma(`journal_size_limit = ${LOG_BYTES}`)
  // Comes last, because the statements can only be prepared once SCHEMA has made the tables.
  return serverDb(raw)
}

/** A second way in, for a thread that only reads: it never waits for a write. */
export const openReader = (path: string): ServerDb => serverDb(new Database(path, { readonly: true }))
