// The order in which a form's fields are filled in. LibreOffice lists those of a row from the left, also on an Arabic page,
// and boxes to tick ahead of a text beside them; only their numbers in the file tell how they follow each other there.

import type { Box } from './geometry'

/** From one to the one after it or before. */
export type FieldWay = 'next' | 'last'

interface Field extends Box {
  id: string // begins with its number
}

const PROGRAM = /^LibreOffice/

const isBeside = (a: Box, b: Box) => Math.abs(a.y + a.h / 2 - b.y - b.h / 2) < Math.min(a.h, b.h) / 2

export function inFillingOrder<F extends Field>(fields: readonly F[], producer = ''): readonly F[] {
  if (!PROGRAM.test(producer)) return fields
  const rows: F[][] = []
  for (const field of fields) {
    const last = rows.at(-1)?.at(-1)
    if (last && isBeside(last, field)) rows.at(-1)!.push(field)
    else rows.push([field])
  }
  return rows.flatMap(row => {
    const numbered = row.toSorted((a, b) => parseInt(a.id, 10) - parseInt(b.id, 10))
    const steps = numbered.slice(1).map((field, i) => Math.sign(field.x - numbered[i]!.x))
    return new Set(steps).size === 1 ? numbered : row
  })
}
