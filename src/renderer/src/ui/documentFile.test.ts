/*
 * Runs DocumentFile, which saves a document and keeps track of the file it lives in, against small
 * made-up stores, dialogs and a mocked bridge, so nothing reaches a disk. Most tests build a store
 * around a table of links from path to document, call saveTo with a path or save without one, and
 * then look at the paths written, the links, the title or the calls made. The mocked disk gives
 * the same time and bytes for any path, so a test makes a file look changed by altering the link,
 * or the mock itself. The write function of each test stands for the conversion and reports what
 * the file does not keep.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { bridge } from '../../../bridge'
import { type DocKind, newFileId } from '../lib/apps'
import type { DocStore } from '../lib/docStore'
import {
  type Behind,
  type FileLink,
  type FileLinks,
  fileOf as ownFileOf,
  withLink,
  withoutLink,
} from '../lib/fileLinks'
import { fileSign } from '../lib/fileSign'
import type { Dialogs } from './dialogs'
import { DocumentFile, type FileOwner } from './documentFile'

const ID = newFileId('point')
const PATH = '/home/a/Plan.pptx'
/**
 * What the mocked read answers for any path, so the sign of these bytes is the sign of whatever
 * lies on the disk.
 */
const SEVEN = new Uint8Array([7])

// Vitest lifts this call above the imports, so the factory may not use SEVEN directly. It is read
// only when read is called, and by then it is set.
vi.mock('../../../bridge', () => ({
  bridge: {
    files: {
      // A link with modified 5 therefore matches the disk, and one with 4 says that the file was
      // changed since.
      info: async () => ({ modified: 5 }),
      read: async () => ({ data: SEVEN }),
    },
    // Hands back the path it is offered, as if the user accepted the proposal.
    chooseSavePath: async (path: string) => path,
    writeSavedFile: async () => undefined,
  },
}))

vi.stubGlobal('document', { title: '' }) // a print takes it

/** A screen's file, beside a store that knows little. */
const fileOf = (store: object, dialogs: object, own: Partial<FileOwner> = {}) =>
  new DocumentFile({
    store: store as DocStore,
    docId: ID,
    dialogs: dialogs as Dialogs,
    toast: () => undefined,
    title: () => 'Plan',
    // Begins a saving and answers the function that ends it. That function is told whether the
    // document's own file was written.
    beginSaving: () => () => undefined,
    edited: () => undefined,
    hasOriginal: () => false,
    holdState: () => ({ state: () => SEVEN, end: () => undefined }),
    noteFiled: async () => undefined,
    leaveIn: async () => undefined,
    ...own,
  })

// The columns are the name, what the link holds beside its id and modified 5, whether the document
// has its original, and whether a question is expected. With modified 4 against 5 on the disk the
// sign decides: 'a' differs and leads to a question, the sign of SEVEN agrees and does not.
test.each<[string, Partial<FileLink>, boolean, boolean]>([
  ['was read by an earlier version, which kept nothing of it', {}, false, true],
  ['was read by an earlier version, and came along whole', {}, true, false],
  ['had nothing that was left out', { noted: true }, false, false],
  ['was written from the document before', { written: true }, false, false],
  ['has been changed since', { written: true, modified: 4 }, false, true],
  ['has other bytes since', { written: true, modified: 4, sign: 'a' }, false, true],
  [
    'has the same bytes, copied again',
    { written: true, modified: 4, sign: await fileSign(SEVEN) },
    false,
    false,
  ],
])(
  'a file is written over after a question only where it may hold more: it %s',
  async (_name, link, hasOriginal, isAsked) => {
    const own = { id: ID, modified: 5, ...link }
    // Answers each question with the go-ahead, so every row ends as "written" and only the number
    // of questions tells them apart.
    const choose = vi.fn(async () => 'write')
    const store = {
      links: () => ({ [PATH]: own }),
      fileOf: () => ({ path: PATH, ...own }),
      linkFile: async () => undefined,
    }
    const file = fileOf(store, { choose }, { hasOriginal: () => hasOriginal })
    const write = async () => ({ bytes: new Uint8Array(1), isOriginal: hasOriginal })
    const end = await file.save({ filters: [], name: 'Plan', extension: 'pptx', write, stays: '' })
    expect([end, choose.mock.calls.length > 0]).toEqual(['written', isAsked])
  },
)

test('Save goes on in the document’s own file after a copy of its cells was written', async () => {
  const docId = newFileId('sheet')
  const links: Record<string, Partial<FileLink>> = {}
  const written: string[] = []
  const store = {
    links: () => links,
    // Only the workbook ever counts as the document's file in this store. The list is noted in
    // links but not answered here.
    fileOf: () => (links['/a/books.xlsx'] ? { path: '/a/books.xlsx' } : null),
    linkFile: async (path: string, link: FileLink) => void (links[path] = link),
    forgetFile: async () => undefined,
  }
  const file = fileOf(store, {}, { docId, title: () => 'books' })
  const write = async (path: string) => {
    written.push(path)
    return { bytes: SEVEN }
  }
  const writing = { filters: [], name: 'books', extension: 'xlsx', write, stays: '' }
  await file.saveTo('/a/list.csv', writing)
  await file.save(writing) // it has no other file yet
  await file.saveTo('/a/books.xlsx', writing)
  await file.saveTo('/a/list.csv', writing)
  await file.save(writing)
  // The first five characters' worth of folder is not compared: slice(3) drops "/a/". The second
  // entry is the plain Save before there was a workbook, and the last is the one after the copy,
  // which returns to the workbook.
  expect(written.map(path => path.slice(3))).toEqual([
    ...['list.csv', 'list.csv', 'books.xlsx', 'list.csv', 'books.xlsx'],
  ])
  expect(await file.target()).toBe('/a/books.xlsx')
})

test('what is changed while a new file is noted is known to be missing in it', async () => {
  let links: FileLinks = {}
  let edited: 'here' | undefined
  const store = {
    links: () => links,
    fileOf: (id: string) => ownFileOf(links, id),
    linkFile: async (path: string, link: FileLink) => {
      // The change falls into the moment after the bytes were written and before the link is
      // stored.
      edited = 'here'
      links = withLink(links, path, link)
    },
    noteBehind: async (id: string, change: (behind?: Behind) => Behind | undefined) => {
      // linkFile has run by now, so the document has a file. The path is split off because it is
      // the key in the table and not part of the link.
      const { path, ...link } = ownFileOf(links, id)!
      links = withLink(links, path, { ...link, behind: change(link.behind) })
    },
  }
  const write = async () => ({ bytes: SEVEN })
  const file = fileOf(store, {}, { edited: () => edited })
  await file.saveTo(PATH, { filters: [], name: 'Plan', extension: 'pptx', write, stays: '' })
  // The link was made before the change, so this value can only have come in through noteBehind
  // afterwards.
  expect(links[PATH].behind).toBe('here')
})

test('Save writes where the document lives since another window has saved it elsewhere', async () => {
  let links: FileLinks = {}
  const store = {
    links: () => links,
    fileOf: (id: string) => ownFileOf(links, id),
    linkFile: async (path: string, link: FileLink) => void (links = withLink(links, path, link)),
    rename: () => undefined,
  }
  const written: string[] = []
  const write = async (path: string) => {
    written.push(path)
    return { bytes: SEVEN }
  }
  const writing = { filters: [], name: 'a', extension: 'pptx', write, stays: '' }
  // Two objects for the same document over one table of links, as two windows would have them.
  const [here, there] = [fileOf(store, {}), fileOf(store, {})]
  await here.saveTo('/a/report.pptx', writing)
  await there.saveTo('/a/final.pptx', writing)
  // This object last wrote report.pptx itself, but the shared links now name final.pptx, and they
  // count for more than its own memory.
  await here.save(writing)
  expect([written.at(-1), await here.target()]).toEqual(['/a/final.pptx', '/a/final.pptx'])
})

test.each([
  ['another file', ['الصوت'], 'b.pptx', true],
  ['a print', ['الصوت'], 'b.pdf', false],
  ['the same file', ['الصوت'], 'a.pptx', false],
  ['another file, and nobody was told that it lacks anything', undefined, 'b.pptx', true],
])('what its file lacks stays with it when the document is saved in %s', async (_name, lost, to, isLeft) => {
  // Where lost is undefined the key is left out altogether, as in a link whose user was told of
  // nothing.
  let links: FileLinks = { '/a/a.pptx': { id: ID, modified: 5, written: true, ...(lost && { lost }) } }
  const store = {
    links: () => links,
    fileOf: (id: string) => ownFileOf(links, id),
    get: () => undefined,
    linkFile: async (path: string, link: FileLink) => void (links = withLink(links, path, link)),
    rename: () => undefined,
  }
  const leaveIn = vi.fn(async () => undefined)
  const file = fileOf(store, {}, { title: () => 'a', leaveIn })
  const write = async () => ({ bytes: SEVEN })
  await file.saveTo(`/a/${to}`, { filters: [], name: 'a', extension: 'pptx', write, stays: '' })
  // The link as it was before the saving, with its path. toEqual treats lost: undefined like a
  // missing key, so this also fits the last row.
  const left = { path: '/a/a.pptx', id: ID, modified: 5, written: true, lost }
  // Only a move to another file that the document then lives in leaves something behind. A print
  // has another path too, but the document stays where it was.
  expect(leaveIn.mock.calls).toEqual(isLeft ? [[left]] : [])
})

test('what a file was written from is noted without what is typed meanwhile, unless the file keeps it all', async () => {
  const store = { links: () => ({}), fileOf: () => null, linkFile: async () => undefined }
  // Stands for the content of the document: 1 when a saving begins, 2 after something was typed
  // during it.
  let now = 1
  const noteFiled = vi.fn(async () => undefined)
  const holdState = () => {
    // Built when the hold begins and not when state() is called, so a later change of now does not
    // reach it.
    const state = new Uint8Array([now])
    return { state: () => state, end: () => undefined }
  }
  const file = fileOf(store, { info: async () => undefined }, { holdState, noteFiled })
  for (const less of [{ lost: ['الصوت'] }, { isLess: true }, {}]) {
    now = 1
    const write = async () => {
      // Lets the saving go on for a moment before the content changes, as typing during a slow
      // write would.
      await Promise.resolve()
      now = 2
      return { bytes: SEVEN, ...less }
    }
    await file.saveTo(PATH, { filters: [], name: 'Plan', extension: 'pptx', write, stays: '' })
  }
  const filed = { sign: await fileSign(SEVEN), state: new Uint8Array([1]) }
  // A file that lacks something, by lost or by isLess, is noted with its sign and the state held
  // before the typing, 1 and not 2. One that keeps everything needs no such state and gives null.
  expect(noteFiled.mock.calls).toEqual([[filed], [filed], [null]])
})

test('what a file does not keep is said, also where another document was told of the same', async () => {
  // The id is a new one, so the file at this path belongs to another document, for which the same
  // loss is already noted. That must not silence the notice for this one.
  const link = { id: newFileId('point'), modified: 5, written: true, lost: ['الصوت'] }
  const info = vi.fn(async () => undefined)
  const store = {
    links: () => ({ [PATH]: link }),
    fileOf: () => null,
    get: () => undefined,
    linkFile: async () => undefined,
  }
  const file = fileOf(store, { info })
  const write = async () => ({ bytes: SEVEN, lost: ['الصوت'] })
  await file.saveTo(PATH, { filters: [], name: 'Plan', extension: 'pptx', write, stays: 'بلا {0}' })
  // The {0} in stays is filled with what was lost.
  expect(info).toHaveBeenCalledWith('تم الحفظ', 'بلا الصوت')
})

test.each([
  ['one without a name', 'مستند بدون عنوان', 'Plan'],
  ['the letters of one without a name', 'Untitled document (merged)', 'Plan'],
  ['the letters of one with a name', 'Invitation (merged)', undefined],
])('saved for the first time, %s gets the name of its file or keeps its own', async (_name, title, given) => {
  const rename = vi.fn()
  const store = { links: () => ({}), fileOf: () => null, linkFile: async () => undefined, rename }
  const file = fileOf(store, {}, { title: () => title })
  const write = async () => ({ bytes: SEVEN })
  await file.saveTo(PATH, { filters: [], name: title, extension: 'pptx', write, stays: '' })
  // The first argument of rename is the document's id, so only the second is compared. The name
  // given is that of the file without folder and extension: /home/a/Plan.pptx gives "Plan".
  expect(rename.mock.calls.map(([, name]) => name)).toEqual(given ? [given] : [])
})

test.each([
  ['keeps the number while the list has another one of this name', ['Plan'], []],
  ['is called as its file again once that one is gone', ['Other'], ['Plan']],
])('a document that bears a number beside its file %s', async (_name, others, given) => {
  const rename = vi.fn()
  const link = { id: ID, modified: 5, noted: true }
  const store = {
    links: () => ({ [PATH]: link }),
    fileOf: () => ({ path: PATH, ...link }),
    linkFile: async () => undefined,
    // The titles in the list decide: while another document is called "Plan" the number stays, and
    // without one "Plan (2)" becomes "Plan".
    list: () => others.map(title => ({ title })),
    rename,
  }
  const file = fileOf(store, {}, { title: () => 'Plan (2)' })
  const write = async () => ({ bytes: SEVEN })
  await file.saveTo(PATH, { filters: [], name: '', extension: 'pptx', write, stays: '' })
  expect(rename.mock.calls.map(([, name]) => name)).toEqual(given)
})

test('a document whose file another one has taken is called as the other file that it is then saved in', async () => {
  let links: FileLinks = {}
  let title = 'Plan'
  const store = {
    links: () => links,
    fileOf: (id: string) => ownFileOf(links, id),
    get: () => ({ title: 'Plan' }),
    linkFile: async (path: string, link: FileLink) => void (links = withLink(links, path, link)),
    // Changes the variable that title() reads, so the next saving already sees the new name.
    rename: (_id: string, name: string) => void (title = name),
  }
  const file = fileOf(store, { choose: async () => 'other' }, { title: () => title })
  const write = async () => ({ bytes: SEVEN })
  const writing = { filters: [], name: 'Plan', extension: 'pptx', write, stays: '' }
  await file.saveTo(PATH, writing)
  // Another document now holds the path, so the links no longer give this one any file. The time
  // and bytes mocked below are new as well, so the file cannot pass for the one written before.
  links = { [PATH]: { id: newFileId('point'), modified: 6, written: true } }
  vi.spyOn(bridge!.files, 'info').mockResolvedValue({ modified: 6 } as never)
  vi.spyOn(bridge!.files, 'read').mockResolvedValue({ data: new Uint8Array([8]) } as never)
  // Later tests count on modified 5 and SEVEN again, so the spies go even when an expectation
  // fails.
  onTestFinished(() => void vi.restoreAllMocks())
  // The answer "other" leads to another file. chooseSavePath returns what it was offered, so the
  // number in the title comes from the proposal.
  expect([await file.save(writing), title]).toEqual(['written', 'Plan (2)'])
  await file.saveTo('/home/a/Final.pptx', writing)
  expect(title).toBe('Final')
})

// "+" is a change; whatever else is saved.
test.each<[DocKind, string | null, string, string, boolean]>([
  ['sheet', null, '+ a.xlsx', 'a.xlsx', false],
  ['sheet', null, '+ a.xlsx + a.csv', 'a.xlsx', true],
  ['sheet', null, '+ a.xlsx + a.ods a.pdf', 'a.xlsx', true],
  ['sheet', null, '+ a.xlsx + a.csv a.xlsx', 'a.xlsx', false],
  ['sheet', null, '+ a.xlsx + b.veltgrid', 'b.veltgrid', false],
  ['sheet', null, '+ a.csv', 'a.csv', false],
  ['sheet', null, '+ a.csv + a.xlsx', 'a.xlsx', false],
  ['sheet', 'list.csv', '+ best.csv', 'best.csv', false],
  ['sheet', 'list.csv', '+ list.xlsx + list.csv', 'list.xlsx', true],
  ['sheet', 'list.ods', '+ list.csv', 'list.ods', true],
  ['sheet', 'list.ods', '+ new.ods', 'new.ods', false],
  ['word', 'a.docx', '+ a.odt a.rtf a.txt a.pdf', 'a.docx', true],
  ['word', 'a.txt', '+ a.html', 'a.html', false],
  ['word', 'table.xlsx', '+ a.txt', 'a.txt', false], // it was only read from there
  ['point', 'a.pptx', '+ a.pdf', 'a.pptx', true],
  ['point', 'a.pptx', '+ b.ppsx', 'b.ppsx', false],
])(
  'a %s from %s, with %s, lives in %s, which lacks something: %s',
  async (kind, opened, steps, own, lacks) => {
    const docId = newFileId(kind)
    // A document that was opened from a file starts with a link to it. Null starts without any.
    let links: FileLinks = opened ? { [opened]: { id: docId, modified: 5, noted: true } } : {}
    // Counts of the changes made and of those that the document's own file holds. The file lacks
    // something while the first is greater.
    let [changes, saved] = [0, 0]
    const store = {
      links: () => links,
      fileOf: () => ownFileOf(links, docId),
      linkFile: async (path: string, link: FileLink) => void (links = withLink(links, path, link)),
      forgetFile: async (path: string) => void (links = withoutLink(links, path)),
      rename: () => undefined,
    }
    const file = fileOf(
      store,
      { info: async () => undefined },
      {
        docId,
        edited: () => (changes > saved ? 'here' : undefined),
        beginSaving() {
          // The count is taken when the saving begins, so a change made during it would still be
          // missing afterwards. A copy or a print leaves saved alone.
          const before = changes
          return isOwnWritten => {
            if (isOwnWritten) saved = before
          }
        },
      },
    )
    // A print gives no bytes to note, yet its saving still has to end as "written".
    const write = async (path: string) => ({ bytes: path.endsWith('.pdf') ? null : SEVEN })
    // For "+ a.xlsx + a.csv" the workbook brings saved to 1. The second change makes 2, and the
    // csv is only a copy, so the document stays in a.xlsx, which lacks something because 2 is
    // greater than 1.
    for (const step of steps.split(' ')) {
      if (step === '+') changes++
      else {
        const end = await file.saveTo(step, { filters: [], name: 'a', extension: '', write, stays: '' })
        expect(end).toBe('written')
      }
    }
    expect([store.fileOf()?.path, changes > saved]).toEqual([own, lacks])
  },
)

test.each([
  ['what the file does not keep', false],
  ['that it could not be written', true],
])('whoever goes on typing while a file is saved is told only in a pause: %s', async (_name, fails) => {
  // Only timeouts and the performance clock stand still. Promises go on as usual, so the saving
  // can proceed until it waits for the pause.
  vi.useFakeTimers({ toFake: ['setTimeout', 'performance'] })
  vi.stubGlobal('window', new EventTarget())
  onTestFinished(() => {
    vi.useRealTimers()
    vi.stubGlobal('window', undefined)
  })
  const key = { key: 'a', getModifierState: () => false }
  const info = vi.fn(async () => undefined)
  const store = { links: () => ({}), fileOf: () => null, linkFile: async () => undefined }
  let end: () => void = () => undefined
  // Settles when the toast is shown or, in the failing row, when write calls end just before it
  // throws. The clock may be moved only after that.
  const ended = new Promise<void>(resolve => {
    end = resolve
  })
  const file = fileOf(store, { info }, { toast: end })
  // Not awaited yet: the saving waits for a pause in the typing, and that comes only when the
  // clock is moved below.
  const saved = file.saveTo(PATH, {
    ...{ filters: [], name: 'Plan', extension: 'pptx', stays: '' },
    async write() {
      // A plain Event has no key or getModifierState, so both are copied on to it to make it look
      // like a key press.
      window.dispatchEvent(Object.assign(new Event('keydown'), key))
      if (!fails) return { bytes: SEVEN, lost: ['الصوت'] }
      end()
      throw new Error('expected here')
    },
  })
  await ended
  // 900 ms without a key is still too short for the notice. The 200 below make 1100, which is
  // enough, so the limit lies between the two.
  await vi.advanceTimersByTimeAsync(900)
  expect(info).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(200)
  // Also settles without an error where write has thrown: the failure is told through info and
  // does not reach the caller.
  await saved
  expect(info).toHaveBeenCalled()
})
