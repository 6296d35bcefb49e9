// Writing a file from a snapshot: the page only takes it, and stays free for edits while the worker packs it.

import { lang } from '../../../i18n'
import { WarmWorker } from '../../../lib/warmWorker'
import { type Carried, carriedIn } from '../../../office'
import type { WorkbookWriter } from '../../commands'
import {
  type BookSnapshot,
  calculateAll,
  drawPictures,
  type ExcelKind,
  LOSSES,
  notInCells,
  notInXlsx,
  snapshotOf,
  type WrittenFile,
} from '../../files'
import { inSlices, nextTurn } from '../../model/slices'
import { picturesReady } from '../../objects'
import type { WriteMessage } from './writingWorker'

const worker = new WarmWorker<WriteMessage, WrittenFile>(
  () => new Worker(new URL('./writingWorker.ts', import.meta.url), { type: 'module', name: lang }),
)

async function packed(
  kind: WriteMessage['kind'],
  snapshot: BookSnapshot,
  lost: Set<string>,
  carried?: Carried,
): Promise<Uint8Array> {
  await nextTurn()
  const file = await worker.ask({ kind, json: JSON.stringify(snapshot), carried })
  for (const name of file.lost) lost.add(name)
  return file.bytes
}

export const cellsWriter =
  (kind: 'ods' | 'xml'): WorkbookWriter['write'] =>
  async ({ book, calc }, _path, lost) => {
    await inSlices(calculateAll(book, calc))
    for (const name of notInCells(book)) lost.add(name)
    return packed(kind, snapshotOf(book, calc), lost)
  }

export const excelWriter =
  (kind: ExcelKind): WorkbookWriter['write'] =>
  async ({ book, calc }, _path, lost) => {
    await picturesReady(book.sheets())
    await inSlices(calculateAll(book, calc))
    const snapshot = snapshotOf(book, calc)
    for (const name of notInXlsx(book)) lost.add(name)
    const drawn = await Promise.all(
      book.sheets().map((sheet, i) => drawPictures(snapshot.sheets[i], book, sheet, calc)),
    )
    if (drawn.includes(false)) lost.add(LOSSES.objects)
    return packed(kind, snapshot, lost, carriedIn(book.ydoc))
  }
