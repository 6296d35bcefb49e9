// Testing: a workbook file opened, changed, and saved into the file that came.

import * as Y from 'yjs'
import { type Archive, openArchive } from '../../office'
import { Calc } from '../calc'
import { chartDataInFile } from '../charts'
import {
  type BookSnapshot,
  calculateAll,
  growRows,
  readXlsx,
  savedXlsx,
  snapshotOf,
  storedMaps,
} from '../files'
import { unkey } from '../model/address'
import { loadBookData } from '../model/bookData'
import { type Sheet, Workbook } from '../model/workbook'
import './letters'

export interface SavedFile {
  before: Archive
  after: Archive
  /** Names of parts with other bytes, of new ones, and of those that are gone. */
  changed: string[]
  isOriginal: boolean
  lost: string[]
  gone: string[]
  bytes: Uint8Array
}

/** What the page hands to the worker. */
export function snapshotFor(book: Workbook, calc: Calc): BookSnapshot {
  // The loop has no body: running through the steps is what calculates the book, and the snapshot
  // has to come after it.
  for (const _ of calculateAll(book, calc));
  const snapshot = snapshotOf(book, calc)
  book.sheets().forEach((sheet, i) => {
    snapshot.sheets[i].stored = storedMaps(sheet)
    // An object goes in with its picture or with its chart's data, and without its kind. One that
    // has neither is left out.
    for (const [id, { src, chart, kind: _kind, ...object }] of sheet.peek('objects')?.entries() ?? []) {
      const data = chart && chartDataInFile(book, calc, sheet, chart)
      if (src) snapshot.sheets[i].objects.push({ ...object, id, src })
      else if (data) snapshot.sheets[i].objects.push({ ...object, id, chart, data })
    }
    // From back to front, with 0 where no depth is given. Pictures in cells are added after this,
    // so they come last whatever the depths are.
    snapshot.sheets[i].objects.sort((a, b) => (a.z ?? 0) - (b.z ?? 0))
    for (const [k, { pic }] of sheet.cells.entries()) {
      const [r, c] = unkey(k)
      if (pic) snapshot.sheets[i].objects.push({ src: pic, anchor: { r, c, dx: 0, dy: 0 }, w: 20, h: 20 })
    }
  })
  // Through JSON and back, the snapshot shares no object with the book, and fields that are
  // undefined drop out.
  return JSON.parse(JSON.stringify(snapshot))
}

export async function savedAfter(
  file: Uint8Array,
  change: (book: Workbook, sheet: Sheet) => void,
): Promise<SavedFile> {
  // What was carried along from reading is handed to savedXlsx below, together with the changed
  // book.
  const { book: data, carried } = await readXlsx(file, { complete: growRows })
  const book = new Workbook(new Y.Doc())
  loadBookData(book, data, 'seed')
  const calc = new Calc(book)
  change(book, book.sheets()[0])
  // A part with macros decides the kind of file that is written.
  const isMacroBook = openArchive(file).names.some(name => /vbaProject\.bin$/i.test(name))
  const written = await savedXlsx(snapshotFor(book, calc), isMacroBook ? 'xlsm' : 'xlsx', carried)
  calc.close()
  const [before, after] = [file, written.bytes].map(bytes => openArchive(bytes))
  // Names from both files, as a new part is only in the second and a removed one only in the
  // first. Parts in both count as changed when their signs differ.
  const names = new Set([...before.names, ...after.names])
  return {
    before,
    after,
    changed: [...names].filter(
      name => !before.has(name) || !after.has(name) || before.signOf(name) !== after.signOf(name),
    ),
    isOriginal: !!written.isOriginal,
    lost: written.lost,
    gone: written.gone ?? [],
    bytes: written.bytes,
  }
}
