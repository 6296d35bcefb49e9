// Clean objects: a floating object's record from a file or another device, with only what can be drawn.

import {
  type Cleaner,
  type Cleaners,
  filledWith,
  isRecord,
  keyOf,
  NEEDED,
  number,
  recordOf,
  recordWith,
  text,
  that,
  within,
  word,
  yes,
} from '../../../../common/cleaning'
import { cleanInk } from '../../ink'
import { cleanChart } from '../charts'
import { picture } from '../model/checks'
import { MAX_COLS, MAX_ROWS, type ObjectAnchor, type SheetObject } from '../model/records'

type Content = Pick<SheetObject, 'src' | 'spec' | 'chart' | 'filter'>
type Frame = Omit<SheetObject, 'kind' | keyof Content>

/** Pixels, of a side or an offset. */
const LONGEST = 100_000
/** How long a stroke took that does not say. */
const STROKE_MS = 600

const lineBelow =
  (end: number): Cleaner<number> =>
  value => {
    const line = within(0, end - 1)(value)
    return line === undefined ? undefined : Math.trunc(line)
  }

export const cleanAnchor = filledWith<ObjectAnchor>(
  {
    r: lineBelow(MAX_ROWS),
    c: lineBelow(MAX_COLS),
    dx: within(-LONGEST, LONGEST),
    dy: within(-LONGEST, LONGEST),
  },
  { r: 0, c: 0, dx: 0, dy: 0 },
)

/** The nearest of 0, 90, 180 and 270. */
export const quarterTurn = (degrees: number): number => (((Math.round(degrees / 90) % 4) + 4) % 4) * 90

const FRAME: Cleaners<Frame> = {
  anchor: cleanAnchor,
  w: within(1, LONGEST),
  h: within(1, LONGEST),
  z: number,
  group: word,
  name: word,
  alt: word,
  hidden: yes,
  rot: value => quarterTurn(number(value) ?? 0) || undefined,
  flipH: yes,
  flipV: yes,
}
/** A place or a size that is none is mended. */
const frame = recordWith<Frame>(FRAME, { anchor: { r: 0, c: 0, dx: 0, dy: 0 }, w: 200, h: 150 })

const chart = recordWith<Pick<SheetObject, 'chart'>>({ chart: cleanChart }, { chart: NEEDED })
const control = recordWith<Pick<SheetObject, 'filter'>>(
  {
    filter: recordWith<NonNullable<SheetObject['filter']>>(
      { table: word, col: lineBelow(MAX_COLS), title: text },
      { table: NEEDED, col: NEEDED },
    ),
  },
  { filter: NEEDED },
)
const drawn = (spec: Cleaner<object>) => recordWith<Pick<SheetObject, 'spec'>>({ spec }, { spec: NEEDED })

const CONTENTS: Readonly<Record<SheetObject['kind'], Cleaner<Content>>> = {
  picture: recordWith<Pick<SheetObject, 'src'>>({ src: picture }, { src: NEEDED }),
  drawing: drawn(that(isRecord)), // `renderDrawing` checks every field that it reads
  ink: drawn(value => cleanInk(value, STROKE_MS)),
  chart,
  map: chart,
  slicer: control,
  timeline: control,
}

/** Nothing of an unknown kind, or of an object that has nothing to show. */
export const cleanObject: Cleaner<SheetObject> = value => {
  const kind = keyOf(CONTENTS)(recordOf(value)?.kind)
  const content = kind && CONTENTS[kind](value)
  return content && { kind, ...frame(value)!, ...content }
}
