// The roles of a slide's elements in a design, and the ways in which they are placed.

import { type ElementPatch, newId, plainText, type SlideElement } from '../model'

export type Area = readonly [x: number, y: number, w: number, h: number]

export interface Roles {
  /** One or none. */
  titles: SlideElement[]
  texts: SlideElement[]
  pictures: SlideElement[]
  others: SlideElement[]
  fields: SlideElement[]
}

const GAP = 16
const LOWEST_TEXT = 20

/** Decorations have none: they belong to the design before. */
export function rolesOf(els: readonly SlideElement[]): Roles {
  const content = els.filter(({ field, deco }) => !field && !deco)
  const title =
    content.find(({ ph }) => ph === 'title') ??
    content.find(({ kind, text }) => kind === 'text' && plainText(text).trim())
  const fields = els.filter(({ field }) => field)
  const roles: Roles = { titles: [], texts: [], pictures: [], others: [], fields }
  for (const el of content) {
    if (el === title) roles.titles.push(el)
    else if (el.kind === 'text') roles.texts.push(el)
    else if (el.kind === 'image' || el.kind === 'media') roles.pictures.push(el)
    else roles.others.push(el)
  }
  return roles
}

/** One under another, sharing the area's height. */
export function column(
  els: readonly SlideElement[],
  [x, y, w, h]: Area,
  look?: ElementPatch,
): SlideElement[] {
  const each = Math.max(LOWEST_TEXT, (h - GAP * (els.length - 1)) / els.length)
  return els.map((el, i) => ({
    ...el,
    ...look,
    x,
    y: Math.round(y + i * (each + GAP)),
    w,
    h: Math.round(each),
  }))
}

/** As large as the area allows, in its middle and upright. */
export function fitIn({ rot: _turn, ...picture }: SlideElement, [x, y, w, h]: Area): SlideElement {
  const scale = Math.min(w / (picture.w || 1), h / (picture.h || 1))
  const size = { w: Math.round(picture.w * scale), h: Math.round(picture.h * scale) }
  return { ...picture, ...size, x: Math.round(x + (w - size.w) / 2), y: Math.round(y + (h - size.h) / 2) }
}

/** Each `step` px lower than the one before. */
export const pile = (pictures: readonly SlideElement[], [x, y, w, h]: Area, step = 0): SlideElement[] =>
  pictures.map((picture, i) => fitIn(picture, [x, y + step * i, w, h]))

export function decoration(name: string, [x, y, w, h]: Area, look: ElementPatch): SlideElement {
  return { id: newId(), kind: 'shape', shape: 'rect', deco: true, name, x, y, w, h, ...look }
}
