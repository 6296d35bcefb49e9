// Paper: the sizes and margins that a sheet prints on.

import type { SheetPageSetup } from './records'

const PX_PER_INCH = 96
const MM_PER_INCH = 25.4

/** Millimetres, portrait: width and height. */
export const PAPER: Readonly<Record<string, readonly [number, number]>> = {
  A4: [210, 297],
  Letter: [215.9, 279.4],
  Legal: [215.9, 355.6],
  A3: [297, 420],
  A5: [148, 210],
  B5: [176, 250],
  Executive: [184.2, 266.7],
  Tabloid: [279.4, 431.8],
}

/** Top, bottom, left and right. */
export type Margins = readonly [number, number, number, number]

/** Inches. */
export const MARGINS: Readonly<Record<'normal' | 'narrow' | 'wide', Margins>> = {
  normal: [0.75, 0.75, 0.7, 0.7],
  narrow: [0.75, 0.75, 0.25, 0.25],
  wide: [1, 1, 1, 1],
}

/** Inches that the margins always leave between them. */
const LEAST_ROOM = 1

/** Millimetres after orientation: width and height. */
export function paperMillimetres({ size, orientation }: SheetPageSetup): [number, number] {
  const [w, h] = size && Object.hasOwn(PAPER, size) ? PAPER[size] : PAPER.A4
  return orientation === 'landscape' ? [h, w] : [w, h]
}

/** Two margins that face each other give way together. */
function leavingRoom(one: number, other: number, millimetres: number): [number, number] {
  const share = Math.min(1, (millimetres / MM_PER_INCH - LEAST_ROOM) / (one + other))
  return [one * share, other * share]
}

/** In inches. */
export function marginsOf(page: SheetPageSetup): Margins {
  const { margins = 'normal', custom } = page
  if (margins !== 'custom') return MARGINS[margins] ?? MARGINS.normal
  if (!custom) return MARGINS.normal
  const { top, bottom, left, right } = custom
  const [w, h] = paperMillimetres(page)
  return [...leavingRoom(top / 2.54, bottom / 2.54, h), ...leavingRoom(left / 2.54, right / 2.54, w)]
}

/** The whole paper after orientation, and its margins, in pixels. */
export function paperOf(page: SheetPageSetup): { w: number; h: number; margins: Margins } {
  const [w, h] = paperMillimetres(page).map(mm => (mm / MM_PER_INCH) * PX_PER_INCH)
  const margins = marginsOf(page).map(inches => inches * PX_PER_INCH) as unknown as Margins
  return { w, h, margins }
}

/** The room between the margins, in pixels. */
export function printableSize(page: SheetPageSetup): { w: number; h: number } {
  const { w, h, margins } = paperOf(page)
  const [top, bottom, left, right] = margins
  return { w: w - left - right, h: h - top - bottom }
}
