// The design of the file that a deck came from: the artwork of its master and layouts, behind the slides. It holds until
// another theme or background is chosen, and comes back when that is undone.

import { sameValue } from '../../../../common/bothChanges'
import { drawingOf } from '../../drawing'
import { contrast } from '../../themes/contrast'
import { bulletOf, bulletText } from './bullets'
import type {
  DeckData,
  DeckLook,
  ElementPatch,
  FileBacking,
  FileDesign,
  FileLayout,
  NewElement,
  RichText,
  SlideData,
  SlideElement,
} from './records'
import { mapMarks } from './richText'
import { sizedDesign } from './slideSize'
import { accentsOf, baseTheme, type DeckTheme, resolveTheme } from './themes'

export type Backing = Pick<FileBacking, 'bg' | 'backdrop' | 'els'>
/** By the slides' `fileLayout`. */
export type Backings = ReadonlyMap<string | undefined, Backing>

const NONE: Backings = new Map()
const known = new WeakMap<FileDesign, { theme: DeckTheme; backings: Backings }>()

export const holdsDesign = ({ look }: Pick<DeckData, 'look'>): boolean =>
  !!look?.own && !look.variant && look.bgStyle === undefined

/** What a file has in its own colours, in those that were chosen for the deck since. */
export function inDeckColors(look?: DeckLook): <El extends NewElement>(el: El) => El {
  const [before, now] = [baseTheme(undefined, look), resolveTheme(undefined, look)]
  return el => ({ ...el, ...followed(el, before, now) })
}

/** In the deck's colours. The same until the design or the look is another. */
export function backingsOf(deck: Pick<DeckData, 'look' | 'design'>): Backings {
  if (!deck.design || !holdsDesign(deck)) return NONE
  const design = sizedDesign(deck.design, deck.look)
  const theme = resolveTheme(undefined, deck.look)
  const drawn = known.get(design)
  if (drawn?.theme === theme) return drawn.backings
  const [was, is] = [baseTheme(undefined, deck.look), theme].map(each => [...accentsOf(each), each.title])
  const ground = (bg: string) => is[was.indexOf(bg)] ?? bg
  const backings = deck.look?.colors
    ? mappedBackings(design, inDeckColors(deck.look), ground)
    : mappedBackings(design)
  known.set(design, { theme, backings })
  return backings
}

/** As the file had them, or as they are in the Slide Master. */
export function mappedBackings(
  design: FileDesign,
  change = (el: SlideElement): SlideElement => el,
  ground = (bg: string): string => bg,
): Backings {
  const mapped = <Layer extends FileBacking>(layer: Layer): Layer => ({
    ...layer,
    ...(layer.bg && { bg: ground(layer.bg) }),
    els: layer.els.map(each => change(each)),
  })
  const masters = new Map(design.masters.map(master => [master.id, mapped(master)]))
  return new Map(
    design.layouts.map(layout => [layout.id, joinedBacking(mapped(layout), masters.get(layout.master))]),
  )
}

/** A layout's own background stands in place of its master's, its artwork on top of it. */
export function joinedBacking({ bg, backdrop, els, hidesMaster }: FileLayout, master?: FileBacking): Backing {
  const ground = bg || backdrop ? { bg, backdrop } : { bg: master?.bg, backdrop: master?.backdrop }
  return { ...ground, els: [...(hidesMaster ? [] : (master?.els ?? [])), ...els] }
}

/** The slide's own background, or that of its layout; nothing where the theme's is seen. */
export function slideGround(
  slide: Pick<SlideData, 'bg' | 'backdrop' | 'fileLayout'>,
  backings: Backings = NONE,
): Pick<Backing, 'bg' | 'backdrop'> {
  return slide.bg || slide.backdrop ? slide : (backings.get(slide.fileLayout) ?? {})
}

const FILE_LOOKS = ['color', 'font'] as const

/** Takes from a placeholder the colours, the bullets and the font that it has from its file's layout and not from its author. */
export function withoutFileLook({ ph, ...look }: Partial<SlideElement>, layout?: FileLayout): ElementPatch {
  const boxes = layout?.boxes.filter(box => ph && box.ph === ph) ?? []
  const isTheirs = (field: (typeof FILE_LOOKS)[number]) => boxes.some(box => box[field] === look[field])
  const theirs = FILE_LOOKS.filter(field => look[field] && isTheirs(field))
  return Object.fromEntries([...theirs, ...(look.levels ? ['levels'] : [])].map(field => [field, undefined]))
}

/** What an element takes from another theme, or from other colours of the same. */
export const followed = (el: NewElement, before: DeckTheme, now: DeckTheme): ElementPatch => ({
  ...themedBy(el, before, now),
  ...repainted(el, before, now),
})

/**
 * Letters that were given the theme's own colour have that of the next one, as in their file, and so do letters, bullets and
 * the series of a chart with each of its accents. Letters on a shape keep theirs.
 */
export function themedBy(
  el: NewElement,
  before: DeckTheme,
  now: DeckTheme,
): Pick<ElementPatch, 'text' | 'drawing' | 'levels' | 'color'> {
  const [was, is] = [before, now].map(accentsOf)
  const color = isBare(el) && inkAfter(el.color, before, now)
  const follow = (bullet: unknown) => {
    const look = bulletOf(bullet)
    const color = look?.color && is[was.indexOf(look.color)]
    return color && color !== look.color ? bulletText({ ...look, color }) : undefined
  }
  const inked = inkedText(el, before, now)
  const text = el.text && withBullets(inked ?? el.text, follow)
  const levels = el.levels?.map(level => {
    const [bullet, color] = [follow(level.bullet), inkAfter(level.color, before, now)]
    return { ...level, ...(bullet && { bullet }), ...(color && { color }) }
  })
  const drawing = paintedChart(el, before, now)
  return {
    ...(color && { color }),
    ...(text !== el.text && { text }),
    ...(!sameValue(levels, el.levels) && { levels }),
    ...(drawing && { drawing }),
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

/** Of letters in one of the accents. None where the ground of the next theme would swallow it: they keep theirs. */
export function inkAfter(color: string | undefined, before: DeckTheme, now: DeckTheme): string | undefined {
  const next = accentsOf(now)[accentsOf(before).indexOf(color ?? '')]
  return next && contrast(next, now.bg) >= LEAST_CONTRAST ? next : undefined
}

const isBare = ({ kind, fill = 'none' }: NewElement) => kind === 'text' && fill === 'none'

function inkedText(el: NewElement, before: DeckTheme, now: DeckTheme): RichText | undefined {
  if (!isBare(el) || !el.text) return undefined
  const role = el.ph === 'title' ? 'title' : 'text'
  const next = (color?: string) => (color === before[role] ? now[role] : inkAfter(color, before, now))
  return mapMarks(el.text, marks =>
    marks.map(mark => {
      const color = mark.type === 'textStyle' && next(mark.attrs?.color)
      return color ? { ...mark, attrs: { ...mark.attrs, color } } : mark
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
