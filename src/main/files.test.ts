/*
 * Checks how files are saved, opened and named, on real files in a temporary folder that each test
 * gets anew. The saving tests cover two ways: writeWhole, which replaces a file, and writeOver,
 * which writes into an open one and keeps its old content until that has worked. Failures are
 * staged by spying on file handles, and a crash by putting half-written content in place by hand.
 * Writes and clean-up may go on after a call has returned, so several tests wait with
 * filesWritten, or poll, before they look.
 */
import {
  chmodSync,
  chownSync,
  lstatSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { open } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  cleanFileName,
  filesWritten,
  JsonFile,
  openWhole,
  standingFolder,
  undoCutOffWrites,
  writeOver,
  writeWhole,
} from './files'

let folder = ''
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'files-'))
})
// Taking back the environment here also covers a test that failed halfway, so its data folder does
// not leak into the next one.
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

test('a file is replaced whole, keeps its rights and its links, and leaves nothing beside it', async () => {
  const path = join(folder, 'كتاب.docx')
  writeFileSync(path, 'old', { mode: 0o600 })
  symlinkSync(path, join(folder, 'link.docx'))
  // Written through the link: the target must get the text, and the link must still be in the
  // folder afterwards.
  await writeWhole(join(folder, 'link.docx'), 'new')
  expect(readFileSync(path, 'utf8')).toBe('new')
  expect(statSync(path).mode & 0o777).toBe(0o600)
  expect(readdirSync(folder).sort()).toEqual(['link.docx', 'كتاب.docx'])
  await expect(writeWhole(join(folder, 'none', 'a.txt'), 'x')).rejects.toThrow('ENOENT')
})

test('a file counts as written once the disk has its bytes and its place', async () => {
  // writeWhole opens handles of its own, so the spy has to sit on their shared prototype. This
  // handle is opened just to reach it.
  const handle = await open(folder)
  const methods = Object.getPrototypeOf(handle)
  await handle.close()
  const flushed: string[] = []
  const sync = vi.spyOn(methods, 'sync').mockImplementation(async function (this: typeof handle) {
    // On a folder's flush this reads the file by its final name. Getting 'new' there shows that
    // the file was already in place, and its bytes flushed, before the folder was.
    flushed.push((await this.stat()).isDirectory() ? readFileSync(join(folder, 'a.docx'), 'utf8') : 'bytes')
  })
  await writeWhole(join(folder, 'a.docx'), 'new')
  sync.mockRestore()
  expect(flushed).toEqual(['bytes', 'new'])
})

test('what a crash left beside a file goes with a later write, but nothing that others may be writing', async () => {
  const path = join(folder, 'a.xlsx')
  // Two hours back. Of the three leftovers only the one that is both this old and named after
  // a.xlsx may go; the young one could belong to a write still under way.
  const old = new Date(Date.now() - 7_200_000)
  const [left, others, young] = ['.a.xlsx.0a1b2c3d.part', '.b.xlsx.0a1b2c3d.part', '.a.xlsx.11111111.part']
  for (const name of ['a.xlsx', left, others, young]) writeFileSync(join(folder, name), 'old')
  for (const name of [left, others]) utimesSync(join(folder, name), old, old)
  await writeWhole(path, 'new')
  // Polled, because the clean-up need not be finished when writeWhole resolves.
  await expect.poll(() => readdirSync(folder).sort()).toEqual([young, others, 'a.xlsx'])
})

test('a link to a file that is away stays a link, and nothing counts as saved', async () => {
  const link = join(folder, 'plan.docx')
  symlinkSync(join(folder, 'share', 'plan.docx'), link)
  await expect(writeWhole(link, 'new')).rejects.toThrow('ENOENT')
  expect(lstatSync(link).isSymbolicLink()).toBe(true)
})

test('a file that is shared with a group stays shared with it', async () => {
  const path = join(folder, 'plan.docx')
  writeFileSync(path, 'old')
  // Only root may give a file away; other users run the test with their own ids. The mode is set
  // by chmod, since a mode given at creation would be cut by the umask.
  if (process.getuid?.() === 0) chownSync(path, 1, 2)
  chmodSync(path, 0o664)
  const { uid, gid, mode } = statSync(path)
  await writeWhole(path, 'new')
  expect(readFileSync(path, 'utf8')).toBe('new')
  expect(statSync(path)).toMatchObject({ uid, gid, mode })
})

test('a write-protected file stays as it is', async () => {
  const path = join(folder, 'a.docx')
  writeFileSync(path, 'old', { mode: 0o444 })
  await expect(writeWhole(path, 'new')).rejects.toThrow('EACCES')
  expect(readFileSync(path, 'utf8')).toBe('old')
  expect(readdirSync(folder)).toEqual(['a.docx'])
})

test('a file that can only be written over stays whole when the disk is full, or comes back after it', async () => {
  vi.stubEnv('QUORVEL_USER_DATA', join(folder, 'data'))
  const path = join(folder, 'a.docx')
  writeFileSync(path, 'the old one')
  // Plays a disk with room for `length` bytes: a write across the limit is cut short, and one that
  // starts at or beyond it fails. A room of 0 also stops the old content from being put back.
  const roomFor = async (length: number) => {
    const file = await open(path, 'r+')
    const write = file.write.bind(file)
    const limited = async (data: Uint8Array, at: number, size: number, position: number) => {
      if (position >= length) throw new Error('ENOSPC')
      return write(data, at, Math.min(size, length - position), position)
    }
    vi.spyOn(file, 'write').mockImplementation(limited as never)
    return file
  }
  const save = async (room: number, text: string) => writeOver(await roomFor(room), Buffer.from(text), path)
  // The text has 20 bytes, so 16 get written before the failure. The old content has 11 and fits
  // in the same room, so it can be put back.
  await expect(save(16, 'a new and longer one')).rejects.toThrow('ENOSPC')
  expect(readFileSync(path, 'utf8')).toBe('the old one')
  await save(20, 'a new and longer one')
  expect(readFileSync(path, 'utf8')).toBe('a new and longer one')
  // Shorter than what was there, so the file must also be cut to its new length.
  await save(20, 'short')
  expect(readFileSync(path, 'utf8')).toBe('short')
  const left = () => readdirSync(join(folder, 'data', 'written-over'))
  expect(left()).toEqual([])

  const { mtimeMs } = statSync(path)
  const tell = vi.fn()
  // Stands for the next start of the program: cut-off writes are undone, and what that sets going
  // is waited for before the file is read.
  const afterStart = async () => {
    await undoCutOffWrites(tell)
    await filesWritten()
    return readFileSync(path, 'utf8')
  }
  await expect(save(0, 'new')).rejects.toThrow(/^EKEPT: '.*a\.docx'/)
  writeFileSync(path, 'newrt') // half of each: no content to go back to, also where the next try fails
  await expect(save(0, 'newer')).rejects.toThrow('EKEPT')
  writeFileSync(path, 'newrt')
  // 'newrt' is the first three bytes of 'new' and the last two of 'short', so it is taken for a
  // cut-off write and 'short' returns, with its old modification time.
  expect(await afterStart()).toBe('short')
  expect(Math.round(statSync(path).mtimeMs)).toBe(Math.round(mtimeMs))
  expect(left()).toEqual([])

  await expect(save(0, 'newer')).rejects.toThrow('EKEPT')
  writeFileSync(path, 'newer') // its last step alone is missing
  // Here the new text is complete, so it stays and the kept copy goes.
  expect(await afterStart()).toBe('newer')
  expect(left()).toEqual([])

  await expect(save(0, 'new')).rejects.toThrow('EKEPT')
  writeFileSync(path, 'newer'.slice(0, 4)) // a share that comes back after the start
  // No start comes in between: opening the file is enough to turn 'newe' back into the 5 bytes of
  // 'newer'.
  const opened = await openWhole(path, 100)
  expect(opened?.data.length).toBe(5)
  opened?.data.close()
  expect(readFileSync(path, 'utf8')).toBe('newer')
  expect(tell).not.toHaveBeenCalled()
  expect(left()).toEqual([])

  // Neither an empty file nor a foreign text is a mix of old and new, so it is left as it is. The
  // person is told once, although two starts follow, and the copy with 'sound' stays until it is
  // removed by hand.
  for (const other of ['', 'saved by others since']) {
    writeFileSync(path, 'sound')
    await expect(save(0, 'newer')).rejects.toThrow('EKEPT')
    writeFileSync(path, other)
    await expect(save(0, 'newest')).rejects.toThrow('EKEPT')
    writeFileSync(path, other)
    expect([await afterStart(), await afterStart()]).toEqual([other, other])
    const [[of, kept]] = tell.mock.calls
    expect([of, tell.mock.calls.length]).toEqual([path, 1])
    await save(20, 'whole') // the person was told where it is, and may look only now
    expect([readFileSync(kept, 'utf8'), left().length]).toEqual(['sound', 1])
    rmSync(kept)
    tell.mockClear()
  }

  await expect(save(0, 'whine')).rejects.toThrow('EKEPT')
  writeFileSync(path, 'whone') // of both, but long after
  // utimes counts in seconds. A change 90 seconds after the failed write is not taken for that
  // write's own, even though each byte of 'whone' is in 'whole' or 'whine'.
  const later = Date.now() / 1000 + 90
  utimesSync(path, later, later)
  for (let time = 0; time < 2; time++) (await openWhole(path, 100))?.data.close()
  expect([readFileSync(path, 'utf8'), tell.mock.calls.length, left().length]).toEqual(['whone', 1, 1])
  rmSync(tell.mock.calls[0][1])
  await save(20, 'whole')

  await expect(save(0, 'newer')).rejects.toThrow('EKEPT')
  rmSync(path)
  await undoCutOffWrites(tell)
  await filesWritten()
  expect(left()).toHaveLength(3) // it may be a share that is away
  // The entry without a hyphen in its name carries the age. Set back to 1970, it lets the next
  // start give up on the missing file and clear all three entries.
  const [note] = left().filter(name => !name.includes('-'))
  utimesSync(join(folder, 'data', 'written-over', note), 0, 0)
  await undoCutOffWrites(tell)
  await vi.waitFor(() => expect(left()).toEqual([]))
})

test('two writes to one file follow each other, and the end waits for both', async () => {
  const path = join(folder, 'a.docx')
  writeFileSync(path, 'old')
  symlinkSync(path, join(folder, 'link.docx'))
  const long = 'x'.repeat(20_000_000)
  const first = writeWhole(path, long)
  // Waits until the first write has visibly begun, with a third entry in the folder or a file that
  // has grown; the 20 million characters keep it busy long enough for the second to arrive
  // meanwhile.
  await vi.waitUntil(() => readdirSync(folder).length > 2 || statSync(path).size > 3, { interval: 1 })
  // Goes through the link and is not awaited: both names must lead to one queue, and filesWritten
  // has to wait for this write as well.
  void writeWhole(join(folder, 'link.docx'), 'new')
  await first
  expect(statSync(path).size).toBe(long.length)
  await filesWritten()
  expect(readFileSync(path, 'utf8')).toBe('new')
})

test.each([
  ['EINVAL', 'new'], // a share that knows no flush
  ['EIO', 'old'],
])('where flushing fails with %s, the file is the %s one', async (code, left) => {
  const path = join(folder, 'a.docx')
  writeFileSync(path, 'old')
  const file = await open(path, 'r+')
  // Fails once only, so a flush made while the old content is put back works. EINVAL must not
  // reject at all; with EIO the catch below checks the code.
  vi.spyOn(file, 'sync').mockRejectedValueOnce(Object.assign(new Error(code), { code }))
  vi.stubEnv('QUORVEL_USER_DATA', folder)
  await writeOver(file, Buffer.from('new'), path).catch(error => expect(error.code).toBe('EIO'))
  expect(readFileSync(path, 'utf8')).toBe(left)
})

test('only regular files within the limit are opened', async () => {
  const path = join(folder, 'a.txt')
  writeFileSync(path, 'abc')
  expect(await openWhole(path, 3)).toMatchObject({ name: 'a.txt', path, data: { length: 3 } })
  // The limit counts as allowed: 3 bytes open with a limit of 3 and give null with 2.
  expect(await openWhole(path, 2)).toBeNull()
  expect(await openWhole(folder, 100)).toBeNull()
})

test('a dialog begins in the nearest folder that is still there', async () => {
  expect(await standingFolder(folder)).toBe(folder)
  expect(await standingFolder(join(folder, 'gone', 'too'))).toBe(folder)
  // The nearest folder left here is the root, which is not offered.
  expect(await standingFolder('/gone/too')).toBeUndefined()
})

test('a damaged record counts as missing and is put aside', async () => {
  const path = join(folder, 'a.json')
  const file = new JsonFile(path, value => (Array.isArray(value) ? value : []))
  expect(await file.read()).toEqual([])
  writeFileSync(path, '[1, 2')
  const quiet = vi.spyOn(console, 'error').mockReturnValue(undefined)
  expect(await file.read()).toEqual([])
  quiet.mockRestore()
  expect(readFileSync(`${path}.damaged`, 'utf8')).toBe('[1, 2')
  // Of two writes started together, the later one has to be what remains.
  await Promise.all([file.write([1]), file.write([1, 2])])
  expect(await file.read()).toEqual([1, 2])
})

test.each([
  ['أ/ب: "ج"', 'أ ب   ج'],
  ['  \n ', 'file'],
  [null, 'file'],
  ['x'.repeat(150), 'x'.repeat(100)],
])('a name that can stand in a folder: %j', (name, clean) => {
  expect(cleanFileName(name, 100, 'file')).toBe(clean)
})
