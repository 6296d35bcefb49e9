// Runs: neighbours in the stack that scroll and are clipped alike. A scroll moves the runs, not each object.

import type { SheetObject } from '../../model/records'
import { objectClip, objectRect, type StackEntry } from '../../objects'
import type { Pane, PaneAxis, ScreenBox } from '../../objects/anchors'
import { changedRect } from '../../objects/dragging'
import type { Preview } from './useObjectDrag'

export interface Run {
  /** Of its lowest object, near or not: a scroll never hands an object to another run, which would build it anew. */
  id: string
  /** What sets it apart from the run before. */
  manner: string
  clip: ScreenBox
  /** The point of the grid that its boxes count from. */
  x: number
  y: number
  /** Highlighter strokes are multiplied with what lies under them. */
  blends: boolean
  items: { id: string; object: SheetObject; box: ScreenBox }[]
}

/** Objects further than this outside the grid are not drawn. */
const MARGIN = 50
/** Which ones are drawn changes only once in so many pixels of scrolling: each change paints the layer anew. */
const STEP = 64
/** The browser is inexact with places of millions of pixels, so boxes count from a point that is near. */
const STRIDE = 2 ** 16

const shiftOf = ({ frozen, scroll }: PaneAxis, line: number) => (line < frozen ? 0 : scroll % STRIDE)

const isHighlighter = ({ kind, spec }: SheetObject) =>
  kind === 'ink' && (spec as { pen?: { kind?: string } } | undefined)?.pen?.kind === 'highlighter'

function isNear({ x, y, w, h }: ScreenBox, { rot }: SheetObject, pane: Pane & { height: number }): boolean {
  const reach = MARGIN + (rot ? Math.abs(w - h) / 2 : 0)
  const isWithin = (start: number, length: number, { scroll }: PaneAxis, room: number) => {
    const at = start + (scroll % STEP)
    return at + length > -reach && at < room + STEP + reach
  }
  const start = pane.rtl ? pane.width - x - w : x
  return isWithin(start, w, pane.cols, pane.width) && isWithin(y, h, pane.rows, pane.height)
}

const exact = (place: number) => Math.round(place * 64) / 64
const FIRST_CELL = { anchor: { r: 0, c: 0, dx: 0, dy: 0 }, w: 0, h: 0 }

export function runsOf(
  stack: readonly StackEntry[],
  pane: Pane & { height: number },
  preview: Preview | null,
): Run[] {
  const { rows, cols, rtl } = pane
  const runs: Run[] = []
  for (const [id, object] of stack) {
    const change = preview?.ids.has(id) && preview.change
    const { r, c } = object.anchor
    const clip = objectClip(change ? FIRST_CELL : object, pane)
    const blends = isHighlighter(object)
    const manner = `${r < rows.frozen} ${c < cols.frozen} ${clip.w} ${clip.y} ${blends}`
    if (runs.at(-1)?.manner !== manner) {
      runs.push({
        id,
        manner,
        clip,
        x: shiftOf(cols, c) * (rtl ? 1 : -1),
        y: -shiftOf(rows, r),
        blends,
        items: [],
      })
    }
    const box = change ? changedRect(object, change, pane) : objectRect(object, pane)
    if (!change && !isNear(box, object, pane)) continue
    const run = runs.at(-1)!
    run.items.push({ id, object, box: { ...box, x: exact(box.x - run.x), y: exact(box.y - run.y) } })
  }
  return runs.filter(({ items }) => items.length)
}
