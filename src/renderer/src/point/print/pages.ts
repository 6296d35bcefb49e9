// The geometry of notes pages and handouts, in px of a page drawn at any width.

import { type Box, type HandoutSettings, STAGE_H } from '../model'

export interface PageSize {
  w: number
  h: number
}

export interface HandoutSlot {
  slide: Box
  /** Ruled for writing. */
  lines?: Box
}

/** 7.5 and 10 inches. */
const SHORT_SIDE = 720
const LONG_SIDE = 960

export const NOTES_SIZE = 12 // points, where the deck sets none
export const SLIDES_PER_PAGE = [1, 2, 3, 4, 6, 9] as const

/** Columns and rows of an upright page. */
const GRIDS: Record<HandoutSettings['perPage'], [number, number]> = {
  1: [1, 1],
  2: [1, 2],
  3: [1, 3],
  4: [2, 2],
  6: [2, 3],
  9: [3, 3],
}

export const printedWidth = (landscape?: boolean): number => (landscape ? LONG_SIDE : SHORT_SIDE)

/** `scale` is 1 for the printed page. */
export function pageSize(width: number, landscape?: boolean): PageSize & { scale: number } {
  return {
    w: width,
    h: (width * printedWidth(!landscape)) / printedWidth(landscape),
    scale: width / printedWidth(landscape),
  }
}

/** `x` is measured from the page's start side. `more` is for notes that go on on another page. */
export function notesBoxes({ w, h }: PageSize, stageW: number): Record<'slide' | 'notes' | 'more', Box> {
  /** In the middle of a column. An upright slide is no higher than its room. */
  const slideAt = (x: number, column: number, room: number) => {
    const width = Math.min(column, (room * stageW) / STAGE_H)
    return { x: x + (column - width) / 2, y: 0.08 * h, w: width, h: (width * STAGE_H) / stageW }
  }
  if (w > h) {
    const notes = { x: 0.58 * w, y: 0.08 * h, w: 0.36 * w, h: 0.82 * h }
    return { slide: slideAt(0.06 * w, 0.5 * w, 0.82 * h), notes, more: notes }
  }
  const slide = slideAt(0.12 * w, 0.76 * w, 0.5 * h)
  const y = 0.17 * h + slide.h
  const column = { x: 0.11 * w, w: 0.78 * w }
  return {
    slide,
    notes: { ...column, y, h: 0.91 * h - y },
    more: { ...column, y: 0.08 * h, h: 0.83 * h },
  }
}

export function handoutGrid({ perPage, landscape }: HandoutSettings) {
  const [few, many] = GRIDS[perPage]
  return { cols: landscape ? many : few, rows: landscape ? few : many, ruled: perPage === 3 }
}

/** `x` is measured from the page's start side: the slides run as the deck is read. */
export function handoutSlots(page: PageSize, settings: HandoutSettings, stageW: number): HandoutSlot[] {
  const { cols, rows, ruled } = handoutGrid(settings)
  const area = { x: 0.07 * page.w, y: 0.08 * page.h, w: 0.86 * page.w, h: 0.84 * page.h }
  const cellW = ((ruled && cols === 1 ? 0.55 : 1) * area.w) / cols
  const cellH = ((ruled && rows === 1 ? 0.5 : 1) * area.h) / rows
  const w = Math.min(0.9 * cellW, (0.86 * cellH * stageW) / STAGE_H)
  const h = (w * STAGE_H) / stageW
  return Array.from({ length: settings.perPage }, (_, i) => {
    const x = area.x + (i % cols) * cellW + (cellW - w) / 2
    const y = area.y + Math.floor(i / cols) * cellH + (cellH - h) / 2
    const beside = { x: area.x + 0.6 * area.w, y, w: 0.4 * area.w, h }
    const under = { x, y: y + h + 0.08 * cellH, w, h: 0.42 * area.h }
    return { slide: { x, y, w, h }, lines: ruled ? (cols === 1 ? beside : under) : undefined }
  })
}
