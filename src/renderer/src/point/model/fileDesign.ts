// The design of the file that a deck came from: the artwork of its master and layouts, behind the slides. It holds until
// another theme or background is chosen, and comes back when that is undone.

import { inTheme } from './otherTheme'
import type {
  DeckData,
  DeckLook,
  ElementPatch,
  FileBacking,
  FileDesign,
  FileLayout,
  SlideData,
  SlideElement,
} from './records'
import { sizedDesign } from './slideSize'
import { accentsOf, baseTheme, type DeckTheme, resolveTheme } from './themes'
import { areaOf, type Ground } from './underneath'

export type Backing = Pick<FileBacking, 'bg' | 'backdrop' | 'els'>
/** By the slides' `fileLayout`. */
export type Backings = ReadonlyMap<string | undefined, Backing>

const NONE: Backings = new Map()
const known = new WeakMap<FileDesign, { theme: DeckTheme; backings: Backings }>()

export const holdsDesign = ({ look }: Pick<DeckData, 'look'>): boolean =>
  !!look?.own && !look.variant && look.bgStyle === undefined

/** In the deck's colours. The same until the design or the look is another. */
export function backingsOf(deck: Pick<DeckData, 'look' | 'design'>): Backings {
  if (!deck.design || !holdsDesign(deck)) return NONE
  const design = sizedDesign(deck.design, deck.look)
  const theme = resolveTheme(undefined, deck.look)
  const drawn = known.get(design)
  if (drawn?.theme === theme) return drawn.backings
  const backings = mappedBackings(design)
  if (deck.look?.colors) for (const [id, each] of backings) backings.set(id, inColors(each, deck.look))
  known.set(design, { theme, backings })
  return backings
}

function inColors({ bg, ...others }: Backing, look: DeckLook): Backing {
  const [before, now] = [baseTheme(undefined, look), resolveTheme(undefined, look)]
  const [was, is] = [before, now].map(theme => [...accentsOf(theme), theme.title])
  const ground = { ...others, bg: bg && (is[was.indexOf(bg)] ?? bg), els: [] }
  return { ...ground, els: inTheme(others.els, groundOf(ground, now), before, now) }
}

/** As the file had them, or as they are in the Slide Master. */
export function mappedBackings(design: FileDesign): Map<string, Backing> {
  const masters = new Map(design.masters.map(master => [master.id, master]))
  return new Map(design.layouts.map(layout => [layout.id, joinedBacking(layout, masters.get(layout.master))]))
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

/** `master` are the elements of the deck's own Slide Master. */
export function groundOf(
  slide: Pick<SlideData, 'bg' | 'backdrop' | 'fileLayout' | 'hideMaster'>,
  theme: DeckTheme,
  backings: Backings = NONE,
  master: readonly SlideElement[] = [],
): Ground {
  const { bg, backdrop } = slideGround(slide, backings)
  const artwork = slide.hideMaster ? [] : [...(backings.get(slide.fileLayout)?.els ?? []), ...master]
  return {
    color: backdrop ? undefined : (bg ?? theme.bg),
    farColor: backdrop || bg ? undefined : theme.bg2,
    areas: artwork.flatMap(el => areaOf(el, theme)),
  }
}

/** The boxes of a layout in the colours that were chosen for the deck since its file came. */
export function boxesInColors(
  { id, boxes }: FileLayout,
  look: DeckLook = {},
  backings: Backings = NONE,
): SlideElement[] {
  const [before, now] = [baseTheme(undefined, look), resolveTheme(undefined, look)]
  return look.colors ? inTheme(boxes, groundOf({ fileLayout: id }, now, backings), before, now) : boxes
}

const FILE_LOOKS = ['color', 'font'] as const

/** Takes from a placeholder the colours, the bullets and the font that it has from its file's layout and not from its author. */
export function withoutFileLook({ ph, ...look }: Partial<SlideElement>, layout?: FileLayout): ElementPatch {
  const boxes = layout?.boxes.filter(box => ph && box.ph === ph) ?? []
  const isTheirs = (field: (typeof FILE_LOOKS)[number]) => boxes.some(box => box[field] === look[field])
  const theirs = FILE_LOOKS.filter(field => look[field] && isTheirs(field))
  return Object.fromEntries([...theirs, ...(look.levels ? ['levels'] : [])].map(field => [field, undefined]))
}
