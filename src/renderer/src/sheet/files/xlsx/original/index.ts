// Saving into the workbook that came: what nobody changed goes back byte for byte, and of the rest only what the change
// concerns is written.

import type { Carried } from '../../../../office'
import type { WrittenFile } from '../../losses'
import type { BookSnapshot } from '../../snapshot'
import { type ExcelKind, writeXlsx } from '../write'
import { BookPatch } from './book'
import { faultsIn } from './check'
import { type KeptFile, openKept } from './file'
import { Then } from './then'
import { Unpatchable } from './xml'

/** Writes into the kept file what was changed; where there is none, or no sound way, the whole workbook anew. */
export async function savedXlsx(
  now: BookSnapshot,
  kind: ExcelKind = 'xlsx',
  carried?: Carried,
): Promise<WrittenFile> {
  try {
    const file = openKept(carried, now)
    if (file) return await intoKept(file, now, kind, carried!)
  } catch (error) {
    if (error instanceof Unpatchable) console.info('[xlsx] written anew:', error.message)
    else console.warn('[xlsx]', error)
  }
  return writeXlsx(now, kind, carried)
}

/** A sheet in which something has no sound way is written anew by itself. */
async function intoKept(
  file: KeptFile,
  now: BookSnapshot,
  kind: ExcelKind,
  carried: Carried,
): Promise<WrittenFile> {
  const then = new Then(file.read, now)
  const anew = new Set<number>()
  try {
    for (;;) {
      const patch = new BookPatch(file, then, now, kind, carried, anew)
      let wrong: Unpatchable
      try {
        const written = patch.write()
        const faults = patch.isChanged ? await faultsIn(written.bytes, file, then, now) : []
        if (!faults.length) return { ...written, isOriginal: true }
        wrong = faults.find(({ sheet }) => sheet !== undefined && !anew.has(sheet)) ?? faults[0]
      } catch (error) {
        if (!(error instanceof Unpatchable)) throw error
        wrong = error
      }
      if (wrong.sheet === undefined || anew.has(wrong.sheet)) throw wrong
      console.info('[xlsx] sheet written anew:', wrong.sheet, wrong.message)
      anew.add(wrong.sheet)
    }
  } finally {
    then.close()
  }
}
