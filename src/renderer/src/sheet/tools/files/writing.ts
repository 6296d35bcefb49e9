// Writing a file from a snapshot: the page only takes it, and stays free for edits while the worker packs it.

import { lang } from '../../../i18n'
import { GivenUp, WarmWorker } from '../../../lib/warmWorker'
import { type Carried, carriedIn } from '../../../office'
import { fitSheets, type SheetController, type WorkbookWriter } from '../../commands'
import {
  type BookSnapshot,
  calculateAll,
  drawPictures,
  type ExcelKind,
  LOSSES,
  notInCells,
  notInXlsx,
  snapshotOf,
  storedMaps,
  type WrittenFile,
} from '../../files'
import { inSlices, nextTurn } from '../../model/slices'
import { picturesReady } from '../../objects'
import type { CellPiece, WriteMessage } from './writingWorker'

const worker = new WarmWorker<WriteMessage, WrittenFile | null>(
  () => new Worker(new URL('./writingWorker.ts', import.meta.url), { type: 'module', name: lang }),
)

/** Entries of a list that are sent together. */
const PIECE = 2 ** 14

/**
 * The snapshot as JSON, which the page makes several times as fast as a clone of so many small records. Those of a long list
 * would be one text of hundreds of megabytes, so they go in pieces. Stored records are never changed: the page may go on.
 */
async function inPieces(
  { sheets, props }: BookSnapshot,
  signal: AbortSignal,
): Promise<Pick<WriteMessage, 'json' | 'cells'>> {
  const encoder = new TextEncoder()
  const cells: CellPiece[] = []
  const rest = sheets.map(sheet => ({ ...sheet, keys: [], records: [], results: [] }))
  const json = JSON.stringify({ sheets: rest, props })
  for (const [i, sheet] of sheets.entries())
    for (const list of ['keys', 'records', 'results'] as const)
      for (let at = 0; at < sheet[list].length; at += PIECE) {
        await nextTurn()
        if (signal.aborted) throw new GivenUp()
        const bytes = encoder.encode(JSON.stringify(sheet[list].slice(at, at + PIECE)))
        cells.push({ sheet: i, list, bytes })
      }
  return { json, cells }
}

async function packed(
  ctl: SheetController,
  kind: WriteMessage['kind'],
  snapshot: BookSnapshot,
  lost: Set<string>,
  carried?: Carried,
): Promise<WrittenFile> {
  const file = await ctl.whileWatched(async watch => {
    const message = { kind, ...(await inPieces(snapshot, watch.signal)), carried }
    const buffers = message.cells.map(({ bytes }) => bytes.buffer)
    return worker.ask(message, undefined, buffers, watch)
  })
  if (!file) throw new Error('the workbook could not be written')
  for (const name of file.lost) lost.add(name)
  return file
}

export const cellsWriter =
  (kind: 'ods' | 'xml'): WorkbookWriter['write'] =>
  async (ctl, _path, lost) => {
    const { book, calc } = ctl
    await inSlices(calculateAll(book, calc))
    fitSheets(ctl)
    for (const name of notInCells(book)) lost.add(name)
    return (await packed(ctl, kind, snapshotOf(book, calc), lost)).bytes
  }

export const excelWriter =
  (kind: ExcelKind): WorkbookWriter['write'] =>
  async (ctl, _path, lost) => {
    const { book, calc } = ctl
    await picturesReady(book.sheets())
    await inSlices(calculateAll(book, calc))
    fitSheets(ctl)
    const snapshot = snapshotOf(book, calc)
    const carried = carriedIn(book.ydoc)
    if (carried?.asRead)
      book.sheets().forEach((sheet, i) => {
        snapshot.sheets[i].stored = storedMaps(sheet)
      })
    const drawn = await Promise.all(
      book.sheets().map((sheet, i) => drawPictures(snapshot.sheets[i], book, sheet, calc)),
    )
    const isWhole = !drawn.includes(false)
    const file = await packed(ctl, kind, snapshot, lost, carried)
    for (const name of notInXlsx(book)) lost.add(name)
    if (file.isOriginal) return { bytes: file.bytes, isOriginal: true, gone: file.gone ?? [] }
    if (!isWhole) lost.add(LOSSES.objects)
    return file.bytes
  }
