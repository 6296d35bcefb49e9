// Clean objects: a floating object's record from a file or another device, with only what can be drawn.

import { isRecord } from '../../../../common/cleaning'
import { cleanInk } from '../../ink'
import { cleanChart } from '../charts'
import { MAX_COLS, MAX_ROWS, type ObjectAnchor, type SheetObject } from '../model/records'

type Plain = Record<string, unknown>
type Content = Pick<SheetObject, 'src' | 'spec' | 'chart' | 'filter'>

/** Pixels, of a side or an offset. */
const LONGEST = 100_000
/** How long a stroke took that does not say. */
const STROKE_MS = 600

const isNumber = (value: unknown): value is number => Number.isFinite(value)
const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''

const within = (value: unknown, least: number, most: number, otherwise = least) =>
  isNumber(value) ? Math.max(least, Math.min(most, value)) : otherwise

function chartContent(stored: Plain): Content | null {
  const chart = cleanChart(stored.chart)
  return chart && { chart }
}

function controlContent({ filter }: Plain): Content | null {
  if (!isRecord(filter) || !isText(filter.table) || !isNumber(filter.col)) return null
  const { table, col, title } = filter
  return {
    filter: {
      table,
      col: Math.trunc(within(col, 0, MAX_COLS - 1)),
      ...(typeof title === 'string' && { title }),
    },
  }
}

const CONTENTS: Record<SheetObject['kind'], (stored: Plain) => Content | null> = {
  picture: ({ src }) => (isText(src) && /^data:image\//i.test(src) ? { src } : null),
  // `renderDrawing` checks every field that it reads.
  drawing: ({ spec }) => (isRecord(spec) ? { spec } : null),
  ink(stored) {
    const spec = cleanInk(stored.spec, STROKE_MS)
    return spec && { spec }
  },
  chart: chartContent,
  map: chartContent,
  slicer: controlContent,
  timeline: controlContent,
}

export const cleanAnchor = ({ r, c, dx, dy }: Plain): ObjectAnchor => ({
  r: Math.trunc(within(r, 0, MAX_ROWS - 1)),
  c: Math.trunc(within(c, 0, MAX_COLS - 1)),
  dx: within(dx, -LONGEST, LONGEST, 0),
  dy: within(dy, -LONGEST, LONGEST, 0),
})

/** The nearest of 0, 90, 180 and 270. */
export const quarterTurn = (degrees: number): number => (((Math.round(degrees / 90) % 4) + 4) % 4) * 90

/** Null for an unknown kind, and for an object that has nothing to show. A place or a size that is none is mended. */
export function cleanObject(value: unknown): SheetObject | null {
  if (!isRecord(value) || !isText(value.kind) || !Object.hasOwn(CONTENTS, value.kind)) return null
  const kind = value.kind as SheetObject['kind']
  const content = CONTENTS[kind](value)
  if (!content) return null
  const { anchor, w, h, z, group, name, alt, hidden, flipH, flipV } = value
  const rot = isNumber(value.rot) ? quarterTurn(value.rot) : 0
  return {
    kind,
    anchor: cleanAnchor(isRecord(anchor) ? anchor : {}),
    w: within(w, 1, LONGEST, 200),
    h: within(h, 1, LONGEST, 150),
    ...(isNumber(z) && { z }),
    ...(isText(group) && { group }),
    ...(isText(name) && { name }),
    ...(isText(alt) && { alt }),
    ...(hidden === true && { hidden }),
    ...(rot > 0 && { rot }),
    ...(flipH === true && { flipH }),
    ...(flipV === true && { flipV }),
    ...content,
  }
}
