// Files on disk: written whole or not at all.
import { createHash, randomUUID } from 'node:crypto'
import { close, fstat, open as openFd, type Stats } from 'node:fs'
import {
  access,
  constants,
  type FileHandle,
  lstat,
  mkdir,
  open,
  readdir,
  readFile,
  realpath,
  rename,
  rm,
  stat,
  utimes,
} from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { type OpenedFile, Stored } from '../bridge'
import { dataFolder } from './settings'

const MISSING = 'ENOENT'
/** What some shares do not know at all. Windows has a name of its own for it. */
const UNKNOWN_THERE = ['EINVAL', 'ENOSYS', 'ENOTSUP', 'EISDIR', 'EPERM']
/** No file can take the old one's place: the folder allows none, or none with the same owner, group and rights. */
const NO_NEW_FILE = new Set([...UNKNOWN_THERE, 'EACCES', 'EROFS', 'EXDEV'])

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code ?? ''

const isThere = (path: string) =>
  access(path).then(
    () => true,
    () => false,
  )

// Node's own `writeFile` goes in 400 small steps for a large file, and waits for its turn at each.
async function writeAll(file: FileHandle, data: Uint8Array, from = 0) {
  for (let at = from; at < data.length; )
    at += (await file.write(data, at, data.length - at, at)).bytesWritten
}

/** Waits for the disk to have it, where there is such a thing. */
async function flush(file: FileHandle): Promise<void> {
  await file.sync().catch(error => {
    if (!UNKNOWN_THERE.includes(codeOf(error))) throw error
  })
}

/** A power cut, or a stick that is pulled out, would else leave the old file in its place. */
async function flushFolder(path: string): Promise<void> {
  const folder = await open(path, constants.O_RDONLY).catch(() => null) // some systems open none
  try {
    if (folder) await flush(folder)
  } finally {
    await folder?.close()
  }
}

/** A link stays a link. One that leads nowhere now may do so again: a file in its place would be another one. */
async function targetOf(path: string): Promise<string> {
  try {
    return await realpath(path)
  } catch (error) {
    if ((await lstat(path).catch(() => null))?.isSymbolicLink()) throw error
    return path
  }
}

/** Renaming would replace a protected file all the same. Its mode counts for an administrator too, who may write anything. */
async function mustBeWritable(path: string, mode: number): Promise<void> {
  if (!(mode & 0o222))
    throw Object.assign(new Error(`EACCES: write-protected, '${path}'`), { code: 'EACCES' })
  await access(path, constants.W_OK)
}

/** Whoever could read or write the old file can do so with the new one. */
async function shareLike(before: Stats, file: FileHandle): Promise<void> {
  const made = await file.stat()
  if (made.uid !== before.uid || made.gid !== before.gid) await file.chown(before.uid, before.gid)
  if (made.mode !== before.mode) await file.chmod(before.mode & 0o7777)
}

/** Settled when the disk has it. */
async function writeNew(path: string, data: Uint8Array, before: Stats | null, mode: number): Promise<void> {
  const file = await open(path, constants.O_CREAT | constants.O_EXCL | constants.O_WRONLY, mode)
  try {
    if (before) await shareLike(before, file)
    await writeAll(file, data)
    await flush(file)
  } finally {
    await file.close()
  }
}

/** The last write to each file, while it is under way: two windows may save to the same one. */
const writes = new Map<string, Promise<void>>()

/** Settled when no file is being written. */
export async function filesWritten(): Promise<void> {
  while (writes.size) await Promise.all(writes.values())
}

/** One job after another on a file. */
async function inTurn(target: string, job: () => Promise<unknown>): Promise<void> {
  const write = (writes.get(target) ?? Promise.resolve()).then(job)
  const end = write
    .catch(() => undefined) // told to the one who wrote
    .then(() => {
      if (writes.get(target) === end) writes.delete(target)
    })
  writes.set(target, end)
  await write
}

/** A crash leaves the old file or the new one. One write to a file follows another. */
export async function writeWhole(path: string, text: Uint8Array | string): Promise<void> {
  const data = typeof text === 'string' ? Buffer.from(text) : text
  const target = await targetOf(path)
  await inTurn(target, () => replace(target, data))
}

/** Writes beside the target, flushes, then renames. */
async function replace(target: string, data: Uint8Array): Promise<void> {
  const before = await stat(target).catch(() => null)
  if (before) await mustBeWritable(target, before.mode)
  const beside = join(dirname(target), `${partStart(target)}${randomUUID().slice(0, 8)}.part`)
  try {
    await writeNew(beside, data, before, before ? 0o600 : 0o666)
    await rename(beside, target)
    await flushFolder(dirname(target))
  } catch (error) {
    await rm(beside, { force: true })
    // The file itself may still be one that can be written.
    if (!before || !NO_NEW_FILE.has(codeOf(error))) throw error
    await writeOver(await open(target, 'r+'), data, target)
  }
  await forgetWrite(target) // also an earlier one that was cut off
  if (before) void removeLeft(target).catch(() => undefined) // they are only in the way
}

const partStart = (path: string) => `.${basename(path).slice(0, 60)}.`
/** Others may be writing to the file as well, from another computer. */
const NO_WRITE_MS = 3_600_000

/** What earlier writes to the file, cut off by a crash, have left beside it. */
async function removeLeft(path: string): Promise<void> {
  const folder = dirname(path)
  const start = partStart(path)
  const isPart = (name: string) =>
    name.startsWith(start) && /^[\da-f]{8}\.part$/.test(name.slice(start.length))
  const now = (await stat(path)).mtimeMs // by the clock of whoever keeps the files
  for (const name of (await readdir(folder)).filter(isPart)) {
    const left = join(folder, name)
    if (now - (await stat(left)).mtimeMs > NO_WRITE_MS) await rm(left, { force: true })
  }
}

const writtenOver = () => join(dataFolder(), 'written-over')
const noteFor = (path: string) =>
  join(writtenOver(), createHash('sha256').update(path).digest('hex').slice(0, 16))
/** Where the old bytes of a file are while it is written over. */
const keptFor = (path: string) => `${noteFor(path)}-${basename(path).slice(-60)}`
/** And the new ones: by both, half of the write is told from what others have written since. */
const nextFor = (path: string) => `${noteFor(path)}-next`
const partFor = (path: string) => `${nextFor(path)}.part`

async function keep(path: string, old: Uint8Array, { atime, mtime }: Stats): Promise<void> {
  await mkdir(writtenOver(), { recursive: true, mode: 0o700 })
  await forgetWrite(path)
  await writeNew(noteFor(path), Buffer.from(path), null, 0o600)
  await writeNew(keptFor(path), old, null, 0o600)
  await utimes(keptFor(path), atime, mtime)
}

/** The new bytes come last, under their name when they are whole: with them, all of it is there. */
async function keepNext(path: string, next: Uint8Array): Promise<void> {
  await rm(partFor(path), { force: true })
  await writeNew(partFor(path), next, null, 0o600)
  await rename(partFor(path), nextFor(path))
}

async function remove(...lefts: string[]): Promise<void> {
  for (const left of lefts) await rm(left, { force: true })
}

const forgetWrite = (path: string) => remove(nextFor(path), partFor(path), keptFor(path), noteFor(path))

type TellKept = (path: string, kept: string) => void
let tellKept: TellKept = (path, kept) => console.error('[cut off]', path, kept)

/** The file gets its old bytes again, or the person is told once where they stay. */
async function settleCutOff(path: string): Promise<void> {
  if (await undoCutOff(path)) return forgetWrite(path)
  const kept = `${noteFor(path)}-${Date.now()}-${basename(path).slice(-60)}` // the next write forgets all others
  await rename(keptFor(path), kept)
  await forgetWrite(path)
  tellKept(path, kept)
}

/**
 * Files that were being written over when the program or the way there was cut off get their old bytes again, those on a share
 * that is away when they are opened. Settled when it is known which they are: whoever opens or writes one waits for it.
 * `tell`, also for those opened later: a file may be damaged otherwise, or was saved by others since.
 */
export async function undoCutOffWrites(tell: TellKept): Promise<void> {
  tellKept = tell
  const names = await readdir(writtenOver()).catch((): string[] => []) // no file was ever written over
  for (const name of names.filter(name => !name.includes('-'))) {
    const path = await readFile(join(writtenOver(), name), 'utf8')
    inTurn(path, () => settleCutOff(path)).catch(async error => {
      console.error('[cut off]', error)
      if (await isLongGone(path)) await forgetWrite(path)
    })
  }
}

/** A share that is away may have left an empty folder: that looks as if somebody had deleted the file. */
async function isLongGone(path: string): Promise<boolean> {
  if ((await isThere(path)) || !(await isThere(dirname(path)))) return false
  return Date.now() - (await stat(noteFor(path))).mtimeMs > LONG_MS
}
const LONG_MS = 30 * 24 * 3_600_000

/**
 * With their time: by that, the document that lives in the file knows it again. False where the file has neither the old bytes
 * nor the new ones, nor some of both.
 */
async function undoCutOff(path: string): Promise<boolean> {
  if (!(await isThere(nextFor(path)))) return true
  const file = await open(path, 'r+')
  try {
    const [old, next] = [await readFile(keptFor(path)), await readFile(nextFor(path))]
    const now = await file.readFile()
    if (!now.equals(old) && !now.equals(next)) {
      const begun = (await stat(nextFor(path))).mtimeMs
      const longest = LONGEST_WRITE_MS + next.length / SLOWEST_SHARE
      const isLater = (await file.stat()).mtimeMs > begun + longest
      if (isLater || !isHalfWritten(now, old, next)) return false
      await refill(file, old)
      const { atime, mtime } = await stat(keptFor(path))
      await file.utimes(atime, mtime).catch(() => undefined) // another user's: only its owner may
    }
  } finally {
    await file.close()
  }
  await forgetWrite(path)
  return true
}

/** What others have saved since may differ from both in a few digits alone. */
const LONGEST_WRITE_MS = 60_000
const SLOWEST_SHARE = 100 // bytes in a millisecond

/** Of both, and zeros where a power cut left the disk without either. */
function isHalfWritten(bytes: Buffer, old: Buffer, next: Buffer): boolean {
  const [least, most] = [old.length, next.length].sort((a, b) => a - b)
  if (bytes.length < least || bytes.length > most) return false
  for (let at = 0; at < bytes.length; at += STRETCH) {
    const [now, before, after] = [bytes, old, next].map(all => all.subarray(at, at + STRETCH))
    const isOfBoth = () => now.every((byte, i) => !byte || byte === before[i] || byte === after[i])
    if (!now.equals(before) && !now.equals(after) && !isOfBoth()) return false
  }
  return true
}
const STRETCH = 65_536 // bytes, compared at once

/** What makes it longer than `from` comes first: a full disk then leaves the rest as it was. */
async function refill(file: FileHandle, data: Uint8Array, from = 0): Promise<void> {
  await writeAll(file, data, from)
  await flush(file)
  await writeAll(file, data.subarray(0, from))
  await file.truncate(data.length)
  await flush(file)
}

/** Where no file can take its place. The data folder has its old bytes until it has the new ones, or the old ones again. */
export async function writeOver(file: FileHandle, data: Uint8Array, path: string): Promise<void> {
  let isWhole = !(await isThere(nextFor(path)))
  try {
    const isSound = await undoCutOff(path)
    isWhole = isSound
    const before = await file.readFile()
    if (isSound) await keep(path, before, await file.stat())
    await keepNext(path, data)
    isWhole = false
    const refusal = await refill(file, data, before.length).catch(async error => {
      await refill(file, before)
      return error
    })
    await file.close()
    isWhole = isSound || !refusal
    if (refusal) throw refusal
  } catch (error) {
    await file.close().catch(() => undefined)
    throw isWhole ? error : new Error(`EKEPT: '${keptFor(path)}'`, { cause: error })
  } finally {
    if (isWhole) await forgetWrite(path)
  }
}

/** An open file, whose bytes a page gets without the host reading them. */
export class StoredFile extends Stored {
  constructor(
    readonly fd: number,
    length: number,
  ) {
    super(length)
  }

  /** For one that no page has taken. */
  close(): void {
    close(this.fd, error => error && console.error('[files]', error))
  }
}

export interface OpenFile extends Omit<OpenedFile, 'data'> {
  data: StoredFile
}

/** For a page. Null when it is no regular file or larger than the limit; fails when it cannot be read. */
export async function openWhole(path: string, limit: number): Promise<OpenFile | null> {
  const target = await targetOf(path)
  const settle = async () => (await isThere(nextFor(target))) && settleCutOff(target)
  await inTurn(target, settle).catch(error => console.error('[cut off]', error))
  // A pipe without a writer would hold the host.
  const fd = await promisify(openFd)(path, constants.O_RDONLY | constants.O_NONBLOCK)
  const info = await promisify(fstat)(fd)
  const data = new StoredFile(fd, info.size)
  if (info.isFile() && info.size <= limit)
    return { name: basename(path), path, modified: Math.round(info.mtimeMs), data }
  data.close()
  return null
}

/** A record that the host keeps as JSON in the data folder. One write follows another. */
export class JsonFile<T> {
  private writing: Promise<void> = Promise.resolve()

  constructor(
    private readonly path: string,
    private readonly clean: (value: unknown) => T,
  ) {}

  /** A damaged file counts as missing; it is put aside, so that nothing in it is lost. */
  async read(): Promise<T> {
    let text: string
    try {
      text = await readFile(this.path, 'utf8')
    } catch (error) {
      if (codeOf(error) !== MISSING) console.error('[data folder]', error)
      return this.clean(undefined)
    }
    try {
      return this.clean(JSON.parse(text))
    } catch (error) {
      console.error('[data folder]', this.path, error)
      await rename(this.path, `${this.path}.damaged`).catch(() => undefined) // it stays where it is
      return this.clean(undefined)
    }
  }

  write(value: T): Promise<void> {
    const text = JSON.stringify(value instanceof Map ? Object.fromEntries(value) : value)
    const turn = this.writing.then(() => writeWhole(this.path, text))
    this.writing = turn.catch(() => undefined) // told to the one who wrote
    return turn
  }
}

/**
 * Where a dialog begins: in the folder, or in the nearest one above that is still there and takes files. Of a stick
 * that was pulled out nothing is left but the system's own folders: then it is undefined.
 */
export async function standingFolder(folder: string): Promise<string | undefined> {
  const allows = (path: string, mode: number) =>
    access(path, mode).then(
      () => true,
      () => false,
    )
  if (await allows(folder, constants.F_OK)) return folder
  for (let above = dirname(folder); above !== dirname(above); above = dirname(above))
    if (await allows(above, constants.W_OK)) return above
}

const FORBIDDEN = /[\\/:*?"<>|\r\n\t]/g

/** A name that can stand in a folder. */
export const cleanFileName = (name: unknown, length: number, fallback: string): string =>
  String(name ?? '')
    .replace(FORBIDDEN, ' ')
    .trim()
    .slice(0, length) || fallback
