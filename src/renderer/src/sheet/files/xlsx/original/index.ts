// Saving into the workbook that came: what nobody changed goes back byte for byte, and of the rest only what the change
// concerns is written.

import type { Carried } from '../../../../office'
import type { WrittenFile } from '../../losses'
import type { BookSnapshot } from '../../snapshot'
import { type ExcelKind, writeXlsx } from '../write'
import { type Anew, BookPatch } from './book'
import { faultsIn } from './check'
import { type KeptFile, openKept, withoutCellPictures } from './file'
import { Then } from './then'
import { Unpatchable } from './xml'

/** Writes into the kept file what was changed; where there is none, or no sound way, the whole workbook anew. */
export async function savedXlsx(
  now: BookSnapshot,
  kind: ExcelKind = 'xlsx',
  carried?: Carried,
  /** Takes how much is done, from 0 to 1. */
  tell: (done: number) => void = () => undefined,
): Promise<WrittenFile> {
  try {
    const file = openKept(carried, now)
    if (file) return await intoKept(file, withoutCellPictures(now, file), kind, carried!, tell)
  } catch (error) {
    if (error instanceof Unpatchable) console.info('[xlsx] written anew:', error.message)
    else console.warn('[xlsx]', error)
  }
  return writeXlsx(now, kind, carried, tell)
}

/** What reads otherwise is written anew by itself: a cell first, then its sheet. */
async function intoKept(
  file: KeptFile,
  now: BookSnapshot,
  kind: ExcelKind,
  carried: Carried,
  tell: (done: number) => void,
): Promise<WrittenFile> {
  const then = new Then(file.read, now)
  const anew: Anew = { sheets: new Set(), cells: new Map() }
  try {
    for (;;) {
      tell(0.15)
      const patch = new BookPatch(file, then, now, kind, carried, anew)
      let faults: readonly Unpatchable[] = []
      try {
        patch.write(done => tell(0.15 + 0.6 * done))
        tell(0.75)
        if (patch.isChanged) {
          const { archive, rows } = patch.toRead()
          faults = await faultsIn(archive, file, then, now, rows)
        }
        tell(0.9)
        if (!faults.length) return { ...patch.finish(), isOriginal: true }
      } catch (error) {
        if (!(error instanceof Unpatchable)) throw error
        faults = [error]
      }
      for (const fault of faults) {
        const { sheet, cells, message } = fault
        if (sheet === undefined || anew.sheets.has(sheet)) throw fault
        console.info('[xlsx] written anew:', message)
        if (cells.length && !anew.cells.has(sheet)) anew.cells.set(sheet, cells)
        else anew.sheets.add(sheet)
      }
    }
  } finally {
    then.close()
  }
}
