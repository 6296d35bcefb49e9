// What is inserted as whole slides, or points to them: photo albums, zooms, and slides of another deck.

import { tr } from '../../i18n'
import {
  type Box,
  type Direction,
  type FileDesign,
  fitToStage,
  layoutBoxes,
  mapMarks,
  type NewElement,
  type NewSlide,
  newId,
  type RichText,
  SLIDE_LINK,
  type SlideData,
  STAGE_H,
  type TextMark,
  textOf,
  WIDE_STAGE_W,
  withoutFileLook,
} from '../model'
import { formatDate } from './dates'

export interface AlbumPicture {
  name: string // of its file
  src: string
  /**
   * Only the proportions of w and h matter, since albumEls scales the picture to its cell.
   */
  w: number
  h: number
}

export interface AlbumOptions {
  perSlide: 1 | 2 | 4
  captions: boolean
  titleSlide: boolean
  title: string
}

export type ZoomMode = 'summary' | 'section' | 'slide'

/**
 * Goes through a whole row before the next y, which sets the order in which pictures fill a slide.
 */
const cells = (xs: number[], ys: number[], w: number, h: number) =>
  ys.flatMap(y => xs.map(x => ({ x, y, w, h })))

const ALBUM_CELLS: Record<AlbumOptions['perSlide'], Box[]> = {
  1: cells([80], [50], 1120, 620),
  2: cells([60, 660], [90], 560, 540),
  4: cells([80, 660], [30, 370], 540, 320),
}

const ZOOM = { w: 320, h: 180, gap: 30, perRow: 3 }

/** The largest part of the area beside what is shown there. What fills half of it is its ground. */
function roomIn(area: Box, shown: readonly Box[]): Box {
  // Shrinks with each shape that cuts into it, so later shapes are measured against what is left.
  // With a room of 1120 x 620 at 80, 50, a logo at 1000, 30 of 240 x 60 leaves the 580 px below
  // it, as that is larger than the part to its left.
  let room = area
  for (const { x, y, w, h } of shown) {
    const [right, bottom] = [room.x + room.w, room.y + room.h]
    const isApart = x >= right || x + w <= room.x || y >= bottom || y + h <= room.y
    if (isApart || w * h > (room.w * room.h) / 2) continue
    // The full strips below, above, right and left of the shape. They overlap at the corners,
    // which is harmless because one alone is kept. A shape that sticks out of the room gives a
    // negative size on that side, and the filter drops it.
    const parts = [
      { x: room.x, y: y + h, w: room.w, h: bottom - y - h },
      { x: room.x, y: room.y, w: room.w, h: y - room.y },
      { x: x + w, y: room.y, w: right - x - w, h: room.h },
      { x: room.x, y: room.y, w: x - room.x, h: room.h },
    ].filter(part => part.w > 0 && part.h > 0)
    const [largest = room] = parts.toSorted((a, b) => b.w * b.h - a.w * a.h)
    room = largest
  }
  return room
}

/** Boxes that lie in one area, as they lie in another. */
function moved(boxes: readonly Box[], from: Box, to: Box): Box[] {
  // The two directions scale separately, so cells may change their proportions; albumEls fits each
  // picture into its cell afterwards without distorting it.
  const [sx, sy] = [to.w / from.w, to.h / from.h]
  return boxes.map(({ x, y, w, h }) => ({
    x: Math.round(to.x + (x - from.x) * sx),
    y: Math.round(to.y + (y - from.y) * sy),
    w: Math.round(w * sx),
    h: Math.round(h * sy),
  }))
}

/** Rows run from the side where the deck begins. */
const inRow = <B extends Box>(box: B, stageW: number, dir?: Direction): B =>
  dir === 'rtl' ? { ...box, x: stageW - box.x - box.w } : box

/**
 * Lines go to the boxes of the layout by position.
 */
const filled = (layout: string, stageW: number, lines: string[]) =>
  layoutBoxes(layout, stageW).map((box, i) => ({ ...box, text: textOf([lines[i]]) }))

function albumEls({ name, src, ...size }: AlbumPicture, cell: Box, captions: boolean): NewElement[] {
  // The caption takes the lowest 40 px of the cell: 36 for its box, with 2 above and 2 below.
  const roomH = captions ? cell.h - 40 : cell.h
  // The tighter side decides, and small pictures grow too. A 4000 x 1000 picture in a captioned
  // 560 x 540 cell has 500 px of height, so the scale is min(0.14, 0.5) and it becomes 560 x 140.
  const scale = Math.min(cell.w / size.w, roomH / size.h)
  const [w, h] = [Math.round(size.w * scale), Math.round(size.h * scale)]
  const [x, y] = [Math.round(cell.x + (cell.w - w) / 2), Math.round(cell.y + (roomH - h) / 2)]
  const picture: NewElement = { kind: 'image', src, alt: name, x, y, w, h }
  if (!captions) return [picture]
  // Takes off only the last extension: 'a.b.png' becomes 'a.b'.
  const text = textOf([name.replace(/\.[^.]*$/, '')])
  return [picture, { kind: 'text', ...cell, y: cell.y + cell.h - 38, h: 36, size: 14, align: 'center', text }]
}

/** `shown` is what the design shows on such slides. */
export function albumSlides(
  pictures: readonly AlbumPicture[],
  options: AlbumOptions,
  stageW: number,
  dir?: Direction,
  shown: readonly Box[] = [],
): NewSlide[] {
  const { perSlide, captions, titleSlide, title } = options
  const slides: NewSlide[] = []
  if (titleSlide) {
    slides.push({
      layout: 'title',
      els: filled('title', stageW, [title || tr('ألبوم صور'), formatDate('long')]),
    })
  }
  // Fitted to the stage before mirroring, because inRow measures from the edge of the actual
  // stage.
  const usual = ALBUM_CELLS[perSlide].map(cell => inRow(fitToStage(cell, stageW), stageW, dir))
  const [left, top] = [Math.min(...usual.map(({ x }) => x)), Math.min(...usual.map(({ y }) => y))]
  // The box around all cells. roomIn looks for space within it, so pictures never spread beyond
  // their usual area.
  const area = {
    x: left,
    y: top,
    w: Math.max(...usual.map(({ x, w }) => x + w)) - left,
    h: Math.max(...usual.map(({ y, h }) => y + h)) - top,
  }
  // Worked out once from the full set of cells, so a last slide with fewer pictures keeps the same
  // places and sizes.
  const albumCells = moved(usual, area, roomIn(area, shown))
  for (let at = 0; at < pictures.length; at += perSlide) {
    const els = pictures
      .slice(at, at + perSlide)
      .flatMap((picture, i) => albumEls(picture, albumCells[i], captions))
    slides.push({ layout: 'blank', els })
  }
  return slides
}

/** In rows of three. Without a `top`, the last row stands near the bottom. */
export function zoomEls(
  targets: readonly string[],
  stageW: number,
  dir?: Direction,
  top?: number,
): NewElement[] {
  const { w, h, gap, perRow } = ZOOM
  // Centres the widest row on the wide stage; fitToStage adapts the result to the real one. A
  // shorter last row begins where the others do instead of being centred.
  const left = (WIDE_STAGE_W - (Math.min(perRow, targets.length) * (w + gap) - gap)) / 2
  // Each further row lifts the first by 210 px, so that the last one ends 60 px above the bottom
  // however many there are.
  const first = top ?? STAGE_H - h - 60 - Math.floor((targets.length - 1) / perRow) * (h + gap)
  return targets.map((target, i) => {
    const box = { x: left + (i % perRow) * (w + gap), y: first + Math.floor(i / perRow) * (h + gap), w, h }
    return { kind: 'zoom', target, ...inRow(fitToStage(box, stageW), stageW, dir) }
  })
}

export function summarySlide(targets: readonly string[], stageW: number, dir?: Direction): NewSlide {
  return {
    layout: 'titleOnly',
    els: [...filled('titleOnly', stageW, [tr('ملخص')]), ...zoomEls(targets, stageW, dir, 190)],
  }
}

/**
 * Zooms, actions and links that lead from one of them to another lead to its copy. What they have from the `design` of
 * their file stays there.
 */
export function reusedSlides(slides: readonly SlideData[], design?: FileDesign): NewSlide[] {
  const layoutOf = ({ fileLayout }: SlideData) => design?.layouts.find(({ id }) => id === fileLayout)
  // All new ids exist before any slide is copied, so that a link to a later slide finds its copy
  // as well.
  const ids = new Map<string | undefined, string>(slides.map(({ id }) => [id, newId()]))
  // An id that is not among the reused slides stays as it is, and so does a missing one.
  const followed = (id?: string) => ids.get(id) ?? id
  const followedMark = (mark: TextMark): TextMark => {
    const href: string = mark.attrs?.href ?? ''
    if (!href.startsWith(SLIDE_LINK)) return mark
    // Only the href goes into the new mark; any other attributes are left behind.
    return { ...mark, attrs: { href: SLIDE_LINK + followed(href.slice(SLIDE_LINK.length)) } }
  }
  const followedText = (text: RichText) => mapMarks(text, marks => marks.map(followedMark))
  // The overrides follow the spreads because later keys win: text, table and target with followed
  // links must replace those of the element. New objects are built throughout, leaving the source
  // slides unchanged here.
  return slides.map(slide => ({
    ...slide,
    id: ids.get(slide.id),
    section: undefined,
    comments: undefined,
    fileLayout: undefined,
    els: slide.els.map(el => ({
      ...el,
      ...withoutFileLook(el, layoutOf(slide)),
      text: el.text && followedText(el.text),
      table: el.table?.looks
        ? {
            ...el.table,
            looks: el.table.looks.map(row =>
              row.map(look => (look.text ? { ...look, text: followedText(look.text) } : look)),
            ),
          }
        : el.table,
      target: followed(el.target),
      action: el.action?.slide ? { ...el.action, slide: followed(el.action.slide) } : el.action,
    })),
  }))
}
