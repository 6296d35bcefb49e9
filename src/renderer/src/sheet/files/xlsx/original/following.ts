// Results that follow from a change: told by what formulas name, so that the workbook as it was needs no calculating.

import { AreaIndex } from '../../../calc/areas'
import { parseRange, splitReference } from '../../../model/address'
import { formulaRefs } from '../../../model/references'

export interface ChangedPlace {
  /** In small letters, as formulas name it. */
  sheet: string
  r: number
  c: number
}

export interface ChangedResult extends ChangedPlace {
  f: string
  /** The file's own result may be right in place of this one. */
  isDoubtful?: boolean
}

/** They tell when and where they were worked out, so each program and each moment has other results. */
const OF_THE_MOMENT = /\b(?:RAND|RANDBETWEEN|RANDARRAY|NOW|TODAY|CELL|INFO)\s*\(/i
/** They read cells that their text does not name, or which rows are hidden. */
const READS_OTHERS = /\b(?:INDIRECT|OFFSET|GETPIVOTDATA|ANCHORARRAY|SUBTOTAL|AGGREGATE)\s*\(|#(?![A-Z])/i
/** They tell where a formula stands. */
const TELLS_PLACE = /\b(?:ROW|COLUMN|SHEET|CELL)S?\s*\(/i
/** Names that stand for one another. */
const DEEPEST = 10

export interface Following {
  /** They lead back to a changed cell, one by way of another. */
  found: ReadonlySet<ChangedResult>
  /** They may differ from the file's without any change: they are doubtful, of the moment, or lead back to such. */
  unsteady: ReadonlySet<ChangedResult>
  /** Their texts do not tell all that they read. */
  open: readonly ChangedResult[]
}

/** The formula that a defined name or a table stands for in the formula of a cell. */
export type MeaningOf = (name: string, at: ChangedPlace) => string | undefined

/** `results` are those that the file has otherwise. */
export function followingFrom(
  changed: readonly ChangedPlace[],
  results: readonly ChangedResult[],
  meaningOf: MeaningOf = () => undefined,
): Following {
  const readers = new Map<string, AreaIndex<ChangedResult>>()
  const [open, first]: ChangedResult[][] = [[], []]
  for (const result of results) {
    const { formulas, references, isKnown } = meantBy(result, meaningOf)
    if (formulas.some(f => OF_THE_MOMENT.test(f)) || result.isDoubtful) first.push(result)
    let isOpen = !isKnown || formulas.some(f => READS_OTHERS.test(f))
    for (const text of references) {
      const { sheet, range } = splitReference(text.replaceAll('$', ''))
      const cells = sheet?.includes(':') ? null : parseRange(range)
      const name = (sheet ?? result.sheet).toLowerCase()
      if (!readers.has(name)) readers.set(name, new AreaIndex())
      if (cells) readers.get(name)!.add(cells, result)
      else isOpen = true
    }
    if (isOpen) open.push(result)
  }
  return {
    found: reached(readers, [], changed),
    unsteady: reached(readers, first.length ? [...first, ...open] : []),
    open,
  }
}

/** The formula and those of the names in it, with all the cells that they name. */
function meantBy(result: ChangedResult, meaningOf: MeaningOf) {
  const formulas = new Set([result.f])
  const references: string[] = []
  let isKnown = true
  for (const f of formulas) {
    for (const { text, named } of formulaRefs(f, true)) {
      const meaning = named && meaningOf(text, result)
      if (!named) references.push(text)
      else if (meaning && formulas.size < DEEPEST) formulas.add(meaning)
      else isKnown = false
    }
  }
  return { formulas: [...formulas], references, isKnown }
}

/** Whether its result hangs on this workbook: one that reads only others has the same wherever cells move here. */
export function readsBook(result: ChangedResult, meaningOf: MeaningOf): boolean {
  const { formulas, references, isKnown } = meantBy(result, meaningOf)
  return !isKnown || references.length > 0 || formulas.some(f => READS_OTHERS.test(f) || TELLS_PLACE.test(f))
}

/** The given results with all that read them, or one of the further places. */
function reached(
  readers: ReadonlyMap<string, AreaIndex<ChangedResult>>,
  results: readonly ChangedResult[],
  places: readonly ChangedPlace[] = [],
): Set<ChangedResult> {
  const found = new Set(results)
  // The readers of many cells stand in one list, which is gone through once.
  const passed = new Set<object>()
  const left: ChangedPlace[] = [...results, ...places]
  for (let at = left.pop(); at; at = left.pop()) {
    for (const piece of readers.get(at.sheet)?.piecesAt(at.r, at.c) ?? []) {
      if (passed.has(piece)) continue
      passed.add(piece)
      for (const result of Array.isArray(piece) ? piece : [piece as ChangedResult]) {
        if (found.has(result)) continue
        found.add(result)
        left.push(result)
      }
    }
  }
  return found
}
