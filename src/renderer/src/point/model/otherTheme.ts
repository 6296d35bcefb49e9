// What elements take from another theme, or from other colours of the same.

import { sameValue } from '../../../../common/bothChanges'
import { drawingOf } from '../../drawing'
import { contrast } from '../../themes/contrast'
import { bulletOf, bulletText } from './bullets'
import { rowTint } from './colors'
import type { CellLook, ElementPatch, NewElement, RichText, SlideTable } from './records'
import { mapMarks } from './richText'
import { accentsOf, type DeckTheme, inkOn } from './themes'
import { areaOf, colorUnder, type Ground } from './underneath'

/** What lies on this ground, bottom first. */
export function inTheme<El extends NewElement>(
  els: readonly El[],
  ground: Ground,
  before: DeckTheme,
  now: DeckTheme,
): El[] {
  const areas = [...ground.areas]
  return els.map(el => {
    const under = colorUnder(el, { ...ground, areas })
    const next = { ...el, ...themedBy(el, before, now, under), ...repainted(el, before, now) }
    areas.push(...areaOf(next, now))
    return next
  })
}

/**
 * Letters that were given the theme's own colour have that of the next one, as in their file, and so do letters, bullets and
 * the series of a chart with each of its accents. Letters on a shape keep theirs. `ground` is what lies under the element.
 */
export function themedBy(
  el: NewElement,
  before: DeckTheme,
  now: DeckTheme,
  ground: string | undefined,
): Pick<ElementPatch, 'text' | 'drawing' | 'levels' | 'color' | 'table'> {
  const [was, is] = [before, now].map(accentsOf)
  const inkOf = (color?: string) => inkAfter(color, before, now, ground)
  const color = isBare(el) && inkOf(el.color)
  const role = el.ph === 'title' ? 'title' : 'text'
  // A slide may have a ground of its own, which stays.
  const roleInk = !ground || isSeenOn(ground, now[role], before[role]) ? now[role] : undefined
  // LibreOffice gives every bullet the colour of its words.
  const follow = (bullet: unknown) => {
    const look = bulletOf(bullet)
    const isInk = isBare(el) && look?.color === before[role]
    const color = look?.color && (isInk ? roleInk : is[was.indexOf(look.color)])
    return color && color !== look.color ? bulletText({ ...look, color }) : undefined
  }
  const inked =
    inkedText(el, color => (color === before[role] ? roleInk : inkOf(color))) ??
    onAccent(el, before.accent, now.accent)
  const text = el.text && withBullets(inked ?? el.text, follow)
  const levels = el.levels?.map(level => {
    const [bullet, color] = [follow(level.bullet), inkOf(level.color)]
    return { ...level, ...(bullet && { bullet }), ...(color && { color }) }
  })
  const drawing = paintedChart(el, before, now)
  const table = el.table && paintedTable(el.table, before, now)
  return {
    ...(color && { color }),
    ...(text !== el.text && { text }),
    ...(!sameValue(levels, el.levels) && { levels }),
    ...(drawing && { drawing }),
    ...(table && { table }),
  }
}

/** The same text where none of them is another. */
function withBullets(node: RichText, follow: (bullet: unknown) => string | undefined): RichText {
  const bullet = node.type === 'paragraph' && follow(node.attrs?.bullet)
  if (bullet) return { ...node, attrs: { ...node.attrs, bullet } }
  const content = node.content?.map(child => withBullets(child, follow))
  return content?.some((child, i) => child !== node.content![i]) ? { ...node, content } : node
}

/** Shapes and lines in one of the theme's accents have the next theme's. Words on a shape go by its colour. */
export function repainted(
  el: NewElement,
  before: DeckTheme,
  now: DeckTheme,
): Pick<ElementPatch, 'fill' | 'line'> {
  const [was, is] = [before, now].map(accentsOf)
  const [fill, line] = [el.kind === 'shape' && el.fill, el.line].map(color => is[was.indexOf(color || '')])
  return { ...(fill && { fill }), ...(line && { line }) }
}

const LEAST_CONTRAST = 2
const OPAQUE = 7 // the letters of a colour without its opacity

/** No worse than the colour that it stands in for. */
function isSeenOn(ground: string, ink: string, old: string): boolean {
  const contrastOf = (color: string) => contrast(color, ground.slice(0, OPAQUE))
  return contrastOf(ink) >= Math.min(LEAST_CONTRAST, contrastOf(old))
}

/**
 * Of letters in one of the accents: the next theme's where that can be read on `ground`, and else the one that they had in
 * their file. On a picture nobody knows.
 */
export function inkAfter(
  color: string | undefined,
  before: DeckTheme,
  now: DeckTheme,
  ground: string | undefined,
): string | undefined {
  if (!color || color === before.bg || color === before.text) return undefined // an accent may be white or black, too
  const places = [accentsOf(before), before.fileAccents ?? []].map(accents => accents.indexOf(color))
  const at = places.find(place => place >= 0) ?? -1
  const [next, own] = [accentsOf(now)[at], before.fileAccents && now.fileAccents?.[at]]
  const ink = next && ground && isSeenOn(ground, next, own ?? color) ? next : own
  return ink === color ? undefined : ink
}

const isBare = ({ kind, fill = 'none' }: NewElement) => kind === 'text' && fill === 'none'

function inkedText(el: NewElement, inkOf: (color?: string) => string | undefined): RichText | undefined {
  if (!isBare(el) || !el.text) return undefined
  return mapMarks(el.text, marks =>
    marks.map(mark => {
      const color = mark.type === 'textStyle' && inkOf(mark.attrs?.color)
      return color ? { ...mark, attrs: { ...mark.attrs, color } } : mark
    }),
  )
}

/** In a file, letters on a shape may say the colour that they have from it: dark or light. */
function onAccent({ kind, fill, text }: NewElement, before: string, now: string): RichText | undefined {
  const ink = inkOn(before)
  if (!text || kind !== 'shape' || (fill ?? before) !== before || inkOn(now) === ink) return undefined
  return mapMarks(text, marks =>
    marks.flatMap(mark => {
      const { color, ...attrs } = mark.attrs ?? {}
      if (mark.type !== 'textStyle' || color !== ink) return [mark]
      return Object.keys(attrs).length ? [{ ...mark, attrs }] : []
    }),
  )
}

function paintedChart(el: NewElement, before: DeckTheme, now: DeckTheme): string | undefined {
  const [was, is] = [before, now].map(accentsOf)
  if (sameValue(was, is)) return undefined
  const spec = drawingOf(el)
  if (spec?.kind !== 'chart' || !spec.look?.colors.some(color => was.includes(color))) return undefined
  const colors = spec.look.colors.map(color => is[was.indexOf(color)] ?? color)
  return JSON.stringify({ ...spec, look: { ...spec.look, colors } })
}

const CELL_SHADES = [
  (accent: string) => accent,
  ...[false, true].map(isBand => (accent: string) => rowTint(accent, isBand)),
]

/** Of a cell in one of the accents, or in the tint that rows have of it: that of the next theme. */
export function cellFillAfter(
  fill: string | undefined,
  before: DeckTheme,
  now: DeckTheme,
): string | undefined {
  const [was, is] = [before, now].map(accentsOf)
  for (const shade of CELL_SHADES) {
    const at = was.findIndex(accent => shade(accent) === fill)
    if (at >= 0) return was[at] === is[at] ? undefined : shade(is[at])
  }
  return undefined
}

/** In a file, each cell may say the colour that it has from its table. */
function paintedTable(table: SlideTable, before: DeckTheme, now: DeckTheme): SlideTable | undefined {
  const painted = (look: CellLook): CellLook => {
    const fill = cellFillAfter(look.fill, before, now)
    const hasInk = look.fill === before.accent && look.color === inkOn(before.accent)
    return fill ? { ...look, fill, ...(hasInk && { color: inkOn(fill) }) } : look
  }
  const color = cellFillAfter(table.color, before, now)
  const looks = table.looks?.map(row => row.map(painted))
  if (!color && sameValue(looks, table.looks)) return undefined
  return { ...table, ...(color && { color }), ...(looks && { looks }) }
}
