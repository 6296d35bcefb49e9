// Text boxes, shapes and zooms.

import { tag, tagIfAny } from '../../../../office'
import {
  BLACK,
  type DeckTheme,
  isEmptyText,
  mix,
  type NewElement,
  plainText,
  type SlideElement,
  textOf,
  WHITE,
} from '../../../model'
import { FREE, isPresetFigure } from '../../../outlines'
import { drawnShapeOf } from '../drawnShapes'
import { PPTX_SHAPES } from '../names'
import { WHOLE } from '../units'
import type { Identity, SlideContext } from './context'
import { linkOf } from './links'
import { effectsXml, nameXml, ownXml, takesEffects } from './objects'
import {
  geometry,
  NO_FILL,
  NO_LINE,
  outline,
  points,
  solidFill,
  solidOf,
  themeFill,
  transform,
} from './paint'
import { layoutHolder, placeholderXml } from './placeholders'
import { dateXml, paragraphsXml, slideNumberXml } from './text'

const ANCHORS = { top: 't', middle: 'ctr', bottom: 'b' }
const INSET = points(6)
const COLUMN_GAP = points(18)

const arrowHead = (w: number, h: number) => ({ adj1: 0.5, adj2: Math.min(0.4 * w, h) / Math.min(w, h) })

/** Where a preset's own proportions are not those on screen; lengths are shares of the shorter side. */
const GUIDES: Record<string, (w: number, h: number) => Record<string, number>> = {
  rightArrow: arrowHead,
  leftArrow: arrowHead,
  hexagon: (w, h) => ({ adj: w / 4 / Math.min(w, h), vf: 1.1547 }),
}

const isLine = (el: SlideElement) => el.kind === 'shape' && el.shape === 'line'
const isPaint = (color?: string) => !!color && color !== 'none'

function presetOf({ kind, shape = '' }: SlideElement): string {
  if (kind !== 'shape') return 'rect'
  return Object.hasOwn(PPTX_SHAPES, shape) ? PPTX_SHAPES[shape] : isPresetFigure(shape) ? shape : 'rect'
}

const STEPS: Record<string, string> = {
  M: 'a:moveTo',
  L: 'a:lnTo',
  Q: 'a:quadBezTo',
  C: 'a:cubicBezTo',
  Z: 'a:close',
}
const FINE = 100 // a path has whole numbers

function freeGeometry({ path = '', w, h, vw = w, vh = h }: SlideElement): string {
  const fine = (length: number | string) => Math.round(Number(length) * FINE)
  const steps = [...path.matchAll(/([MLQCZ])([^MLQCZ]*)/g)].map(([, step, numbers]) => {
    const points = [...numbers.matchAll(/(-?[\d.]+) (-?[\d.]+)/g)]
    return tag(STEPS[step], {}, points.map(([, x, y]) => tag('a:pt', { x: fine(x), y: fine(y) })).join(''))
  })
  const outline = tag('a:path', { w: fine(vw), h: fine(vh) }, steps.join(''))
  const room = tag('a:rect', { l: 'l', t: 't', r: 'r', b: 'b' })
  return `<a:custGeom><a:avLst/><a:gdLst/><a:ahLst/><a:cxnLst/>${room}<a:pathLst>${outline}</a:pathLst></a:custGeom>`
}

function geometryXml(el: SlideElement): string {
  if (el.kind === 'shape' && el.shape === FREE && el.path) return freeGeometry(el)
  const preset = presetOf(el)
  const guides = Object.entries(GUIDES[preset]?.(el.w || 1, el.h || 1) ?? el.guides ?? {})
  const guide = ([name, share]: [string, number]) =>
    tag('a:gd', { name, fmla: `val ${Math.round(share * WHOLE)}` })
  return geometry(preset, guides.map(guide).join(''))
}

export function fillXml(el: SlideElement, { file: { theme }, colorNames }: SlideContext): string {
  if (el.fill === 'none' || isLine(el)) return NO_FILL
  if (el.kind === 'shape')
    return el.fill ? solidFill(el.fill, theme.accent) : themeFill(theme.accent, colorNames)
  return el.fill ? solidFill(el.fill, WHITE) : NO_FILL
}

export function outlineXml(el: SlideElement, theme: DeckTheme): string {
  if (isLine(el)) return outline(el.line ?? theme.text, el.lineW ?? 3)
  if (el.line) return outline(el.line, el.lineW ?? 2)
  if (theme.effect !== 'outline' || !takesEffects(el) || el.fill === 'none') return NO_LINE
  return outline(mix(el.fill ?? theme.accent, BLACK, 0.35), el.lineW ?? 2)
}

/** How the words of a box lie in it. */
export function bodyLook({
  kind,
  valign = kind === 'shape' ? 'middle' : 'top',
  cols = 1,
}: NewElement): string {
  const insets = { lIns: INSET, tIns: INSET, rIns: INSET, bIns: INSET }
  const columns = cols > 1 && { numCol: cols, spcCol: COLUMN_GAP }
  const look = { wrap: 'square', ...insets, ...columns, anchor: ANCHORS[valign] }
  return tag('a:bodyPr', look, '<a:noAutofit/>')
}

function wordsXml(slide: SlideContext, el: SlideElement): string {
  if (el.field === 'slidenum') return slideNumberXml(slide, el)
  return el.field === 'date' && el.fmt ? dateXml(slide, el, el.fmt) : paragraphsXml(slide, el)
}

/** Nothing for a box that shows nothing. An empty placeholder waits for its words. */
export function shapeXml(slide: SlideContext, el: SlideElement, identity: Identity): string {
  const { theme } = slide.file
  const isNumber = el.field === 'slidenum'
  const hasWords = isNumber || (!isEmptyText(el.text) && !!plainText(el.text).trim())
  if (!hasWords && !el.ph && el.kind !== 'shape' && !isPaint(el.fill) && !isPaint(el.line)) return ''

  const { placeholder } = identity
  const held = placeholder && el.ph ? layoutHolder(slide, el) : undefined
  const names = [
    nameXml(identity, el, linkOf(slide, el)),
    tag('p:cNvSpPr', { txBox: el.kind === 'text' && !placeholder }),
    tag(
      'p:nvPr',
      {},
      (held?.xml ?? placeholderXml(slide, identity)) + tagIfAny('p:extLst', {}, ownXml(identity)),
    ),
  ]
  if (held) {
    const words = paragraphsXml({ ...slide, asLayout: true }, el)
    const place = held.isInPlace ? '' : transform(el)
    return `<p:sp><p:nvSpPr>${names.join('')}</p:nvSpPr><p:spPr>${place}</p:spPr><p:txBody><a:bodyPr/><a:lstStyle/>${words}</p:txBody></p:sp>`
  }
  const look = [
    // The preset line runs from corner to corner.
    transform(isLine(el) ? { ...el, y: el.y + el.h / 2, h: 0 } : el),
    geometryXml(el),
    fillXml(el, slide),
    outlineXml(el, theme),
    effectsXml(el, theme),
  ]
  const body =
    hasWords || el.ph ? `<p:txBody>${bodyLook(el)}<a:lstStyle/>${wordsXml(slide, el)}</p:txBody>` : ''
  return `<p:sp><p:nvSpPr>${names.join('')}</p:nvSpPr><p:spPr>${look.join('')}</p:spPr>${body}</p:sp>`
}

const arrowhead = (name: 'a:headEnd' | 'a:tailEnd', isThere?: boolean) =>
  isThere ? tag(name, { type: 'triangle' }) : ''

/** A shape that the deck shows as a picture. */
export function drawnShapeXml(slide: SlideContext, el: SlideElement, identity: Identity): string | undefined {
  const shape = drawnShapeOf(el)
  if (!shape) return undefined
  const [left, top] = [el.w * shape.left, el.h * shape.top]
  const frame = { ...el, x: el.x + left, y: el.y + top, w: el.w - 2 * left, h: el.h - 2 * top }
  const ends = arrowhead('a:headEnd', shape.head) + arrowhead('a:tailEnd', shape.tail)
  const look = [
    transform(frame),
    shape.geometry,
    shape.fill === 'none' ? NO_FILL : solidFill(shape.fill),
    outline(shape.line, shape.lineW, 'a:ln', ends),
    effectsXml(el, slide.file.theme),
  ].join('')
  const name = nameXml(identity, el, linkOf(slide, el))
  return /Connector\d"/.test(shape.geometry)
    ? `<p:cxnSp><p:nvCxnSpPr>${name}<p:cNvCxnSpPr/><p:nvPr/></p:nvCxnSpPr><p:spPr>${look}</p:spPr></p:cxnSp>`
    : `<p:sp><p:nvSpPr>${name}<p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr>${look}</p:spPr></p:sp>`
}

/** A box in the colour of its slide, with that slide's title. */
export function zoomXml(slide: SlideContext, el: SlideElement, identity: Identity): string {
  const { deck, slideNumbers, theme } = slide.file
  const number = slideNumbers.get(el.target ?? '') ?? 0
  const target = deck.slides[number - 1]
  const title = plainText(target?.els.find(({ ph }) => ph === 'title')?.text).trim()
  const look: Partial<SlideElement> = {
    fill: `#${solidOf(target?.bg, theme)}`,
    line: theme.accent,
    lineW: 2,
    text: textOf([title || (number ? String(number) : '')]),
    size: 18,
    color: theme.title,
    font: theme.titleFont,
    align: 'center',
    valign: 'middle',
  }
  return shapeXml(slide, { ...el, ...look }, { ...identity, own: { kind: 'zoom' } })
}
