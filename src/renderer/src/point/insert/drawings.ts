// Charts, diagrams, equations and icons on slides: pictures that keep the record they were drawn from.

import { changedSize, type DrawingSpec, type DrawingTheme, drawingOf, renderDrawing } from '../../drawing'
import { isRound } from '../../drawing/charts'
import {
  accentsOf,
  BLACK,
  type DeckTheme,
  type ElementPatch,
  fitBox,
  hexOf,
  isDark,
  type NewElement,
  type SlideElement,
  WHITE,
} from '../model'

/** `bg` is the slide's own background. */
export function drawingThemeOf(theme: DeckTheme, bg = theme.bg): DrawingTheme {
  const font = theme.font.split(',')[0].replace(/['"]/g, '')
  const { accent, accents } = theme
  return { accent, accents, font, effect: 'none', isDefault: false, dark: isDark(bg), ground: hexOf(bg) }
}

/** Drawn for the letters of a text document, an equation would be too small to read from afar. */
const EQUATION_SCALE = 1.75

export function drawingEl(spec: DrawingSpec, theme: DeckTheme, stageW: number): NewElement {
  const { src, width, height } = renderDrawing(spec, drawingThemeOf(theme))
  const [w, h] = [width, height].map(side => (spec.kind === 'equation' ? EQUATION_SCALE * side : side))
  return { kind: 'image', src, drawing: JSON.stringify(spec), ...fitBox(stageW, w, h, 760, 470) }
}

/** New series and sectors of a chart that came with a file have the theme's next colours, as they do there. */
export function withNewColors(spec: DrawingSpec, theme: DeckTheme): DrawingSpec {
  if (spec.kind !== 'chart' || !spec.look?.colors.length) return spec
  const { type, categories, series, look } = spec
  const count = (isRound(type) ? categories : series).length
  const accents = accentsOf(theme)
  const later = [...accents.slice(look.colors.length), ...accents]
  const free = later.filter(color => !look.colors.includes(color))
  const colors = [...look.colors, ...free.slice(0, Math.max(0, count - look.colors.length))]
  return { ...spec, look: { ...look, colors } }
}

/** The picture keeps its width, and its height too where the drawing has the same proportions as before. */
export function redrawn(el: SlideElement, changed: DrawingSpec, theme: DeckTheme): ElementPatch {
  const spec = withNewColors(changed, theme)
  const { src } = renderDrawing(spec, drawingThemeOf(theme))
  const { width, height } = changedSize(drawingOf(el) ?? spec, { width: el.w, height: el.h }, spec)
  return { src, drawing: JSON.stringify(spec), h: Math.max(20, Math.round((el.w * height) / width)) }
}

/** Charts and diagrams follow the deck's theme; the stored picture is the one of the day they were made. */
export function themedPicture(
  el: Pick<SlideElement, 'src' | 'drawing' | 'w' | 'h'>,
  theme: DrawingTheme,
): string | undefined {
  const spec = drawingOf(el)
  try {
    if (spec?.kind === 'chart' || spec?.kind === 'smartart') return renderDrawing(spec, theme, el).src
    if (spec?.kind === 'equation') return renderDrawing({ ...spec, svg: inked(spec.svg, theme) }).src
  } catch (error) {
    console.warn('[drawing]', error)
  }
  return el.src
}

const inked = (svg: string, { dark }: DrawingTheme) => (dark ? svg.replaceAll(BLACK, WHITE) : svg)
