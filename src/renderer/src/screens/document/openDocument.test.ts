// Opening a document that another device has just made, before its content has come to the account.

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Awareness } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { OpenDocument } from './openDocument'

/**
 * Hoisted because vi.mock is lifted above the imports, and its factory needs this object. It holds
 * the callback of the latest writer made, so a test can call it in the writer's stead.
 */
const copy = vi.hoisted(() => ({ noted: async (): Promise<unknown> => undefined }))
vi.mock('./localWriter', () => ({
  LocalWriter: class {
    constructor(...[, , , noted]: [string, unknown, unknown, () => Promise<unknown>]) {
      copy.noted = noted
    }
    /**
     * False says that the copy is not a whole one, so the tests begin without content from this
     * computer.
     */
    read = async () => false
    markWhole = () => undefined
    flush = async () => true
    close = async () => undefined
  },
}))
vi.mock('../../lib/accountDb', () => ({ accountDb: () => ({ change: async () => undefined }) }))
vi.mock('../../lib/drafts', () => ({ Drafts: class {} }))

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('window', new EventTarget())
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const linesOf = (ydoc: Y.Doc) => ydoc.getArray<string>('lines')

async function open(seed?: { fresh: true }, listed?: () => Promise<unknown>) {
  // Both are replaced in attach by the objects that OpenDocument passes, so a test can play the
  // other devices on them.
  let ydoc = new Y.Doc()
  let awareness = new Awareness(ydoc)
  const opened = new OpenDocument({
    ...{ userId: 'u', docId: 'd', title: 'list', seed, listed, onEnd: () => undefined },
    sync: {
      attach: (_id: string, doc: Y.Doc, others: Awareness, _title: string, { onSynced }: any) => {
        ydoc = doc
        awareness = others
        // Synced at once and with nothing brought: the account is reached, but it has no content
        // for the document yet.
        onSynced()
        return () => undefined
      },
    } as never,
    content: {
      isEmpty: doc => !linesOf(doc).length,
      plant: doc => linesOf(doc).push(['new']),
      watchChanges: doc => {
        let happened = false
        doc.on('update', (_update, _origin, _doc, { local }) => {
          // Only local transactions count as own changes; Y.applyUpdate makes one that is not
          // local.
          happened ||= local
        })
        return { happened: () => happened, close: () => undefined } as never
      },
    },
  })
  // Moves no time, but lets promises that are already settled run their callbacks before the test
  // looks.
  await vi.advanceTimersByTimeAsync(0)
  return { opened, ydoc, awareness, lines: () => linesOf(opened.ydoc).toArray() }
}

test('the content comes from the device that made it, and nothing stands beside that', async () => {
  const { opened, ydoc, lines } = await open()
  await vi.advanceTimersByTimeAsync(20_000)
  expect([opened.getState().phase, lines()]).toEqual(['waiting', []])
  const maker = new Y.Doc()
  linesOf(maker).push(['from a file'])
  Y.applyUpdate(ydoc, Y.encodeStateAsUpdate(maker))
  expect([opened.getState().phase, lines()]).toEqual(['open', ['from a file']])
  await vi.advanceTimersByTimeAsync(200_000)
  expect(lines()).toEqual(['from a file'])
  opened.close()
})

test('one that nobody brings is begun anew, but not while its maker has it open', async () => {
  const { opened, awareness, lines } = await open()
  // Another client's presence stands for the maker having the document open. While it is there,
  // 100 seconds pass without planting; once it is gone, the same wait ends with the planted line.
  awareness.states.set(7, {})
  await vi.advanceTimersByTimeAsync(100_000)
  expect(lines()).toEqual([])
  awareness.states.delete(7)
  await vi.advanceTimersByTimeAsync(100_000)
  expect([opened.getState().phase, lines()]).toEqual(['open', ['new']])
  opened.close()
  const made = await open({ fresh: true })
  expect(made.lines()).toEqual(['new'])
  made.opened.close()
})

test('a file that one window has written is behind in none, until somebody changes something', async () => {
  const [one, other] = [await open({ fresh: true }), await open()]
  Y.applyUpdate(other.ydoc, Y.encodeStateAsUpdate(one.opened.ydoc))
  const windows = [one.opened, other.opened]
  // Updates between the two windows wait here until come() runs, so a test can let news of the
  // file overtake the change itself.
  const late: (() => void)[] = []
  const join = (from: Y.Doc, to: Y.Doc) =>
    from.on('update', (update, origin) => origin !== to && late.push(() => Y.applyUpdate(to, update, from)))
  join(one.opened.ydoc, other.opened.ydoc)
  join(other.opened.ydoc, one.opened.ydoc)
  const come = () => {
    for (const bring of late.splice(0)) bring()
  }
  const edited = async () => {
    await vi.advanceTimersByTimeAsync(1000)
    // Fake time drives the timers of the code, but a BroadcastChannel delivers outside it, so a
    // short real wait is needed before the states are read.
    vi.useRealTimers()
    await new Promise(resolve => setTimeout(resolve, 20)) // the channel between windows
    vi.useFakeTimers()
    return windows.map(window => window.getState().edited)
  }
  linesOf(other.opened.ydoc).push(['typed there'])
  come()
  expect(await edited()).toEqual(['others', 'here'])
  linesOf(one.opened.ydoc).push(['typed here'])
  // The file now has both lines, though the other window has not received the second. Its own
  // change is within what was written, so it is no longer behind either.
  one.opened.beginSaving()(true)
  expect(await edited()).toEqual([undefined, undefined])
  come() // what the file has already
  expect(await edited()).toEqual([undefined, undefined])
  linesOf(other.opened.ydoc).push(['not in the file'])
  // Written without the other window's new line, which is still in the queue: only that window
  // knows that the file lacks something.
  one.opened.beginSaving()(true)
  expect(await edited()).toEqual([undefined, 'here'])
  come()
  expect(await edited()).toEqual(['others', 'here'])
  one.opened.beginSaving()(true)
  expect(await edited()).toEqual([undefined, undefined])
  // A deletion leaves the state vector as it was, so only comparing the delete sets can show that
  // the file lacks it.
  linesOf(other.opened.ydoc).delete(0) // no writer's clock tells of it
  one.opened.beginSaving()(true)
  expect(await edited()).toEqual([undefined, 'here'])
  come()
  expect(await edited()).toEqual(['others', 'here'])
  linesOf(one.opened.ydoc).delete(0)
  one.opened.beginSaving()(true)
  expect(await edited()).toEqual([undefined, undefined])
  come() // the file lacks it already
  expect(await edited()).toEqual([undefined, undefined])
  for (const window of windows) window.close()
})

test('that the file lacks a change is noted before the copy has the change', async () => {
  const end = vi.fn()
  // Calling end() later resolves the promise that listed gave out, so the test decides when the
  // noting is finished.
  const listed = vi.fn(() => new Promise<void>(resolve => end.mockImplementation(resolve)))
  const { opened, lines } = await open({ fresh: true }, listed)
  linesOf(opened.ydoc).push(['typed'])
  expect([lines(), opened.getState().edited]).toEqual([['new', 'typed'], undefined])
  const mayWrite = vi.fn()
  void copy.noted().then(mayWrite)
  // The change shows as 'here' as soon as noting begins, while the list has yet to answer.
  expect([opened.getState().edited, listed.mock.calls.length]).toEqual(['here', 1])
  await vi.advanceTimersByTimeAsync(0)
  expect(mayWrite).not.toHaveBeenCalled()
  end()
  await vi.advanceTimersByTimeAsync(0)
  expect(mayWrite).toHaveBeenCalled()
  opened.close()
})

// LocalWriter flushes only after this promise is fulfilled, so one that rejected or hung along
// with the list would keep the change out of the copy. It must be fulfilled within a second in
// both cases.
test.each<[string, () => Promise<unknown>]>([
  ['fails', () => Promise.reject(new Error('no list'))],
  ['never ends', () => new Promise(() => undefined)],
])('the copy has a change soon, also when noting it %s', async (_name, listed) => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { opened } = await open({ fresh: true }, listed)
  linesOf(opened.ydoc).push(['typed'])
  const mayWrite = vi.fn()
  // The second handler swallows a rejection, so that a failure shows in the expectation below and
  // not as an unhandled error.
  void copy.noted().then(mayWrite, () => undefined)
  await vi.advanceTimersByTimeAsync(1000)
  expect(mayWrite).toHaveBeenCalled()
  opened.close()
})
