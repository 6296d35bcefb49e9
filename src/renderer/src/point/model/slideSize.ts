// Slides of another size. All that stands on them, behind them and over them goes from the one stage to the other by the
// same move. What is made smaller for the narrow stage keeps its measures of the wide one (`wide`), and has them again there.

import { changedArtwork, isArtworkChanged } from './artwork'
import {
  type Box,
  CELL_MARGINS,
  type DeckLook,
  type ElementPatch,
  type FileBacking,
  type FileDesign,
  type NewElement,
  type SlideAnimation,
  type SlideElement,
  type SlideSize,
  type SlideTable,
  type StageGuides,
  textKind,
} from './records'
import { mapMarks } from './richText'
import { NARROW_STAGE_W, STAGE_H, stageWidth, WIDE_STAGE_W } from './stage'

/** "max": the content keeps its size and stays in the middle. "fit": it is made smaller. */
export type Resizing = NonNullable<DeckLook['resized']>

/** Between stages of these widths. What is in the middle stays there, and lengths are multiplied. */
export interface StageMove {
  from: number
  to: number
  by: number
}

const SMALLER = NARROW_STAGE_W / WIDE_STAGE_W
const FRAME = ['x', 'y', 'w', 'h'] as const

/** There and back is the same number again. */
const exact = (length: number) => Number(length.toFixed(6))

export const movedX = ({ from, to, by }: StageMove, x: number): number => exact((x - from / 2) * by + to / 2)
export const movedY = ({ by }: StageMove, y: number): number => exact((y - STAGE_H / 2) * by + STAGE_H / 2)

const fromFoot = ({ by }: StageMove, y: number) => exact(STAGE_H - (STAGE_H - y) * by)

/** From here down is the foot of a slide. What belongs there keeps to the lower edge, and all else to the middle. */
const FOOT = 0.85 * STAGE_H
const footOf = (move: StageMove) => (move.by > 1 ? fromFoot({ ...move, by: 1 / move.by }, FOOT) : FOOT)
const footerY = (move: StageMove, y: number) => (y >= footOf(move) ? fromFoot(move, y) : movedY(move, y))

function movedBox(move: StageMove, { x, y, w, h }: Box, isFooter: boolean): Box {
  const { from, to, by } = move
  if (by === 1) return { x: from === to ? x : movedX(move, x), y, w, h }
  return {
    x: Math.round(movedX(move, x)),
    y: Math.round(isFooter ? footerY(move, y) : movedY(move, y)),
    w: Math.round(w * by),
    h: Math.round(h * by),
  }
}

type Change = (length: number) => number

const withSizes = (text: NonNullable<SlideElement['text']>, change: Change) =>
  mapMarks(text, marks =>
    marks.map(mark => {
      const [, size, unit] = /^([\d.]+)(pt|px)$/.exec(mark.attrs?.fontSize ?? '') ?? []
      return size ? { ...mark, attrs: { ...mark.attrs, fontSize: `${change(Number(size))}${unit}` } } : mark
    }),
  )

/** The sizes of the letters exchanged: of the whole box, and of the runs that have their own. */
export function withType(el: NewElement, change: Change): ElementPatch {
  const text = textKind(el) && el.text && withSizes(el.text, change)
  return { size: el.size && change(el.size), ...(text && { text }) }
}

function movedTable({ margins: own, ...table }: SlideTable, by: number, type: Change): SlideTable {
  const moved = (lengths: readonly number[]) => lengths.map(length => exact(length * by))
  // The usual ones of a table that an earlier version made smaller are still as they were.
  const margins = own || by < 1 ? moved(own ?? CELL_MARGINS) : CELL_MARGINS
  const looks = table.looks?.map(row =>
    row.map(look => ({
      ...look,
      ...(look.margins && { margins: moved(look.margins) }),
      ...(look.text && { text: withSizes(look.text, type) }),
    })),
  )
  return {
    ...table,
    ...(margins.join() !== CELL_MARGINS.join() && { margins: [...margins] }),
    ...(looks && { looks }),
  }
}

/** All that is measured in it, beside its box. */
const movedInside = (el: NewElement, by: number, type: Change): ElementPatch => ({
  ...withType(el, type),
  ...(el.spacing && { spacing: exact(el.spacing * by) }),
  ...(el.table && { table: movedTable(el.table, by, type) }),
})

const smallerType = (size: number, by: number) => Math.max(6, Math.round(size * by))

function shrunk(el: NewElement, move: StageMove, isFooter: boolean): ElementPatch {
  const sizes = new Set<number>()
  const inside = movedInside(el, move.by, size => {
    sizes.add(size)
    return smallerType(size, move.by)
  })
  const onWide = movedBox({ from: move.from, to: WIDE_STAGE_W, by: 1 }, el, isFooter)
  const isKept = move.by === SMALLER && move.to === NARROW_STAGE_W
  const wide = isKept ? { ...onWide, sizes: [...sizes] } : el.wide
  return { ...movedBox(move, el, isFooter), ...inside, wide }
}

/** What nobody changed since it was made smaller, as `narrow`, is as on the wide slide. The rest is taken from `large`. */
const frameAgain = (el: NewElement, narrow: Box, large: Box): Partial<Box> =>
  Object.fromEntries(FRAME.map(side => [side, (el[side] === narrow[side] ? el.wide! : large)[side]]))

/** Measures that were changed on the narrow slide grow as the others do. */
function grown(el: NewElement, move: StageMove, isFooter: boolean): ElementPatch {
  const wide = el.wide!
  const narrow = movedBox({ from: move.to, to: move.from, by: SMALLER }, wide, isFooter)
  const frame = frameAgain(el, narrow, movedBox(move, el, isFooter))
  const largerType = (size: number) =>
    wide.sizes.find(each => smallerType(each, SMALLER) === size) ?? Math.round(size / SMALLER)
  return { ...frame, ...movedInside(el, 1 / SMALLER, largerType), wide: undefined }
}

/** What was made smaller becomes larger again. What came later keeps its size. */
const scaleOf = ({ wide }: NewElement, { from, to, by }: StageMove) =>
  wide && from === NARROW_STAGE_W && to === WIDE_STAGE_W ? 1 / SMALLER : Math.min(1, by)

/** A number, a date or a footer stands on the design's foot. */
export function movedEl(el: NewElement, move: StageMove, isFooter = !!el.field): ElementPatch {
  if (move.from === move.to) return {}
  const own = { ...move, by: scaleOf(el, move) }
  if (own.by > 1) return grown(el, own, isFooter)
  return own.by < 1 ? shrunk(el, own, isFooter) : { x: movedX(own, el.x) }
}

/** Ways lead as far as the element that they move has become larger. `els` are those before the move. */
export function movedWays(
  anims: readonly SlideAnimation[] | undefined,
  els: readonly SlideElement[],
  move: StageMove,
): SlideAnimation[] | undefined {
  if (!anims?.some(({ way }) => way)) return undefined
  const scales = new Map(els.map(el => [el.id, scaleOf(el, move)]))
  return anims.map(({ way, ...anim }) => ({
    ...anim,
    ...(way && { way: way.map(at => exact(at * (scales.get(anim.el) ?? 1))) }),
  }))
}

export const movedGuides = ({ x, y }: StageGuides, move: StageMove): StageGuides => ({
  x: x.map(at => movedX(move, at)),
  y: y.map(at => movedY(move, at)),
})

/** To the usual size that is chosen. Slides that were made smaller become larger again. */
export function moveTo(size: SlideSize, how: Resizing, look: DeckLook): StageMove {
  const [from, to] = [stageWidth(look), stageWidth({ size })]
  if (to === NARROW_STAGE_W) return { from, to, by: how === 'fit' && !look.resized ? SMALLER : 1 }
  return { from, to, by: look.resized === 'fit' ? 1 / SMALLER : 1 }
}

/** How slides came to the size that they have by now: from that of their file, which is as wide as `made`. */
export function moveSince(look: DeckLook = {}, made = look.stageW): StageMove {
  const to = stageWidth(look)
  const other = to === WIDE_STAGE_W ? NARROW_STAGE_W : WIDE_STAGE_W
  const from = made ?? (look.resized ? other : to)
  return { from, to, by: look.resized === 'fit' && to === NARROW_STAGE_W ? SMALLER : 1 }
}

const EDGE = 1
/** Down to here a slide has no room for words. Strips there keep to the upper edge, and their height. */
const HEAD = 0.05 * STAGE_H
/** Of the slide's width or height: what is as long is a band. */
const LONG = 0.8

/** Of the slide's width: a panel at its side that is wider holds something, and ends where that does. */
const SIDE = 0.05

/** What reached an edge goes on reaching it, and bands reach from edge to edge. */
export function movedArtwork<El extends NewElement>(el: El, move: StageMove): El {
  const { from, to } = move
  if (from === to) return el
  const by = scaleOf(el, move)
  const moved = stretched(el, { from, to, by })
  if (by <= 1) return moved
  const narrow = stretched({ ...el, ...el.wide }, { from: to, to: from, by: SMALLER })
  return { ...moved, ...frameAgain(el, narrow, moved) }
}

function stretched<El extends NewElement>(el: El, move: StageMove): El {
  const { from, to, by } = move
  const lowerEdge = el.y + el.h
  const isHead = by !== 1 && lowerEdge <= HEAD * Math.min(1, 1 / by)
  const moved = { ...el, ...movedEl(el, move, true), ...(isHead && { y: Math.round(el.y * by) }) }
  if (el.rot) return moved
  const reaches = {
    left: el.x <= EDGE,
    right: el.x + el.w >= from - EDGE,
    top: el.y <= EDGE,
    bottom: lowerEdge >= STAGE_H - EDGE,
  }
  const isWide = el.w >= LONG * from
  if (!isWide && el.h < LONG * STAGE_H) {
    const over = (past: number) => exact(past * by)
    const [right, bottom] = [to + over(el.x + el.w - from), STAGE_H + over(lowerEdge - STAGE_H)]
    const x = reaches.left ? over(el.x) : reaches.right ? right - moved.w : moved.x
    return { ...moved, x, y: reaches.top ? over(el.y) : reaches.bottom ? bottom - moved.h : moved.y }
  }
  const inner = reaches.left ? moved.x + moved.w : to - moved.x
  const w = !isWide && reaches.left !== reaches.right && el.w > SIDE * from && inner > 0 ? inner : moved.w
  const x = reaches.left ? 0 : reaches.right && !isWide ? to - w : moved.x
  const y = reaches.top ? 0 : moved.y
  const right = reaches.right ? to : (isWide ? moved.x : x) + w
  const foot = isHead ? y + moved.h : by === 1 ? lowerEdge : Math.round(footerY(move, lowerEdge))
  const bottom = reaches.bottom ? STAGE_H : foot
  return { ...moved, x, y, w: right - x, h: bottom - y }
}

/** What the deck's own Slide Master shows is moved as artwork. What keeps its size stays in the middle. */
export const movedOnMaster = (el: SlideElement, move: StageMove): SlideElement =>
  scaleOf(el, move) === 1 ? { ...el, ...movedEl(el, move) } : movedArtwork(el, move)

const known = new WeakMap<FileDesign, Map<string, FileDesign>>()

/** What stands behind the slides of a file by now, for the size that they have. The same until one of them changes. */
export function sizedDesign(design: FileDesign, look?: DeckLook): FileDesign {
  const move = moveSince(look)
  const isChanged = isArtworkChanged(design)
  if (move.from === move.to && !isChanged) return design
  const sized = known.get(design) ?? new Map<string, FileDesign>()
  known.set(design, sized)
  const key = Object.values(move).join()
  const behind = <Layer extends FileBacking>(layer: Layer): Layer => {
    const els = layer.els.map(el => movedArtwork(el, move))
    return { ...layer, els: isChanged ? changedArtwork(els, design) : els }
  }
  if (!sized.has(key))
    sized.set(key, {
      masters: design.masters.map(behind),
      layouts: design.layouts.map(layout => ({
        ...behind(layout),
        boxes: layout.boxes.map(box => ({ ...box, ...movedEl(box, move) })),
      })),
    })
  return sized.get(key)!
}
