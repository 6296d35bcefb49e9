// Three windows write, insert, delete and sort rows of one workbook at once, through the real server and over slow lines that
// break now and then: all end with the same cells, and no word is gone that nobody deleted.
// DEVICE_RUNS tries more of them, from DEVICE_SEED on.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import * as Y from 'yjs'
import type { Session } from '../../src/common/session'
import { type SaveState, SyncClient } from '../../src/renderer/src/lib/syncClient'
import { random } from '../../src/renderer/src/lib/testing/random'
import { shiftCells } from '../../src/renderer/src/sheet/model/positions'
import { Workbook } from '../../src/renderer/src/sheet/model/workbook'
import { TYPED_VALUES } from '../../src/renderer/src/sheet/testing/books'
import { sortRange } from '../../src/renderer/src/sheet/testing/lists'
import { makeLine } from './line'
import { ServerProcess } from './serverProcess'

vi.stubGlobal('WebSocket', WebSocket)

const RUNS = Number(process.env.DEVICE_RUNS ?? 3)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)
const ROWS = 8

let server: ServerProcess
let account: Session

beforeAll(async () => {
  server = await ServerProcess.create()
  account = { ...(await server.register()), serverUrl: server.url }
})
afterAll(() => server?.remove())

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

async function openWindow(docId: string) {
  const line = await makeLine(() => Number(new URL(server.url).port))
  const ydoc = new Y.Doc()
  const book = new Workbook(ydoc)
  const events = { onUnauthorized: vi.fn(), onDocsChanged: vi.fn(), onStatus: vi.fn() }
  const client = new SyncClient(line.url, account.token, events, account.user.id)
  const close = () => {
    client.destroy()
    line.close()
  }
  const window = { ydoc, book, line, state: 'offline' as SaveState, told: new Set<string>(), close }
  book.onOverruled = cells => {
    for (const { record } of cells) window.told.add(String(record.v))
  }
  client.attach(docId, ydoc, null, '', { onSaveState: next => (window.state = next) })
  await vi.waitUntil(() => window.state === 'saved', 10_000)
  return window
}
type Window = Awaited<ReturnType<typeof openWindow>>

const cellsOf = ({ book }: Window) =>
  JSON.stringify([...book.sheets()[0].cells.entries()].sort(([a], [b]) => (a < b ? -1 : 1)))
const wordsOf = ({ book }: Window) => [...book.sheets()[0].cells.values()].map(({ v }) => String(v))

async function play(seed: number) {
  const next = random(seed)
  const docId = crypto.randomUUID()
  const first = await openWindow(docId)
  first.book.ensureSheet('S')
  const [sheet] = first.book.sheets()
  for (let r = 0; r < ROWS; r++)
    for (let c = 0; c < 3; c++) first.book.setCell(sheet, r, c, { v: `start ${r} ${c}` })
  await vi.waitUntil(() => first.state === 'saved', 10_000)
  const windows = [first, await openWindow(docId), await openWindow(docId)]
  const written = new Set(wordsOf(first))
  const deleted = new Set<string>()
  for (const { line } of windows) line.delayMs = next(40)
  for (let step = 0; step < 40; step++) {
    const window = windows[next(3)]
    const { book } = window
    const [sheet] = book.sheets()
    const before = wordsOf(window)
    const act = next(7)
    if (act < 3) book.setCell(sheet, next(ROWS), next(3), { v: `typed ${step}` })
    else if (act === 3) shiftCells(book, sheet, 'rows', next(ROWS), 1)
    else if (act === 4) shiftCells(book, sheet, 'rows', next(ROWS), -1)
    else if (act === 5) book.undo.undo()
    else {
      const range = { top: 0, left: 0, bottom: sheet.usedEnd().row, right: 2 }
      sortRange(book, sheet, TYPED_VALUES, range, [{ col: next(3), desc: next(2) === 1 }], false)
    }
    const after = new Set(wordsOf(window))
    for (const word of after) written.add(word)
    for (const word of before) if (!after.has(word)) deleted.add(word)
    if (!next(20)) window.line.cut()
    await pause(next(30))
  }
  const isQuiet = () =>
    windows.every(({ state }) => state === 'saved') && new Set(windows.map(cellsOf)).size === 1
  await vi.waitUntil(isQuiet, { timeout: 60_000, interval: 50 }).catch(() => undefined)
  await pause(300)
  const told = new Set(windows.flatMap(window => [...window.told]))
  const left = new Set(wordsOf(first))
  const lost = [...written].filter(word => !left.has(word) && !deleted.has(word) && !told.has(word))
  const states = windows.map(({ state }) => state).join()
  const isEqual = new Set(windows.map(cellsOf)).size === 1
  for (const window of windows) window.close()
  return { seed, lost, isEqual, states }
}

test('three windows that move rows of one workbook at once lose nothing', async () => {
  for (let seed = FIRST; seed < FIRST + RUNS; seed++)
    expect(await play(seed)).toEqual({ seed, lost: [], isEqual: true, states: 'saved,saved,saved' })
}, 3_600_000)
