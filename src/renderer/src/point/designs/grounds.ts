// Words that come to stand on another ground: in another theme, or on a slide that is pasted from another deck.

import { contrast } from '../../themes'
import {
  type Backings,
  colorUnder,
  covers,
  type Deck,
  type DeckTheme,
  type Ground,
  groundOf,
  inkOn,
  type NewElement,
  type SlideData,
  type SlideElement,
  slideGround,
} from '../model'
import { legible } from './legible'

const isOnOther = (el: NewElement, ground?: Ground, before?: Ground): boolean =>
  !!ground && !!before && colorUnder(el, ground) !== colorUnder(el, before)

/** Colours that the new ground would swallow give way to the theme's. Words on a shape or a picture keep theirs. */
export function onGround<El extends NewElement>(els: readonly El[], ground?: Ground, before?: Ground): El[] {
  if (!ground || !before) return [...els]
  return els.map((el, at) => {
    const [color, old] = [colorUnder(el, ground), colorUnder(el, before)]
    if (!color || color === old) return el
    const isCarried = els.slice(0, at).some(under => under.kind !== 'text' && covers(under, el))
    if (isCarried) return el
    const ends = color === ground.color && ground.farColor ? [color, ground.farColor] : [color]
    return ends.reduce((seen, end) => legible([seen], end, [el], old)[0], el)
  })
}

const OPAQUE = 7 // the letters of a colour without its opacity

type Paint = Pick<DeckTheme, 'accent'>

const fillOf = ({ kind, fill }: NewElement, { accent }: Paint) =>
  (fill ?? (kind === 'shape' ? accent : 'none')).slice(0, OPAQUE)

/** As `legible`, for words on their own fill. */
function wordsOn(el: NewElement, fill: string, old: string): Pick<SlideElement, 'color' | 'text'> {
  const [{ color, text }] = legible([{ ...el, kind: 'text', fill: undefined }], fill, [el], old)
  return { color, text }
}

/** Colours of words that the new colour of their shape would swallow give way to the one that suits it. */
export function onFill<El extends NewElement>(el: El, theme: Paint, was: NewElement, themeWas: Paint): El {
  const [fill, old] = [fillOf(el, theme), fillOf(was, themeWas)]
  return el.text && fill !== old && fill !== 'none' ? { ...el, ...wordsOn(el, fill, old) } : el
}

/** What had the colour of its slide, to hide things behind it, has that of the new one. */
export function asGround<El extends NewElement>(els: readonly El[], ground?: Ground, before?: Ground): El[] {
  if (!ground || !before) return [...els]
  return els.map(el => {
    const old = colorUnder(el, before)
    const isGround = !!old && (el.kind === 'text' || el.kind === 'shape') && el.fill?.startsWith(old)
    if (!isGround || colorUnder(el, ground) === old) return el
    const fill = colorUnder(el, ground)
    return {
      ...{ ...el, ...(fill && wordsOn(el, fill, old)) },
      fill: fill ? fill + el.fill!.slice(OPAQUE) : el.kind === 'shape' ? 'none' : undefined,
    }
  })
}

const LEAST_CONTRAST = 4.5 // by WCAG

/**
 * The theme's colour is for its own ground: a layout of a file, a band on it or the fill of a text may be as dark as its
 * letters.
 */
export function inked<El extends NewElement>(
  els: readonly El[],
  slide: Pick<SlideData, 'bg' | 'backdrop' | 'fileLayout' | 'hideMaster'>,
  theme: DeckTheme,
  backings: Backings,
): El[] {
  const { areas } = groundOf(slide, theme, backings)
  const { bg: color } = slideGround(slide, backings)
  return els.map(el => {
    const { kind, table, fill = 'none', ph } = el
    const bg = fill === 'none' ? colorUnder(el, { color, areas }) : fill.slice(0, OPAQUE)
    if (!bg || el.color || (kind !== 'text' && !table?.bare)) return el
    const ink = inkOn(bg)
    const usual = ph === 'title' ? theme.title : theme.text
    const isPale = contrast(usual, bg) < Math.min(LEAST_CONTRAST, contrast(ink, bg))
    return isPale ? { ...el, color: ink } : el
  })
}

/** One step of undo. */
export function restyle(deck: Deck, change: () => void): void {
  const grounds = () => {
    const { drawnTheme, backings } = deck
    const master = deck.master()?.els
    return new Map(deck.all().map(slide => [slide.id, groundOf(slide, drawnTheme, backings, master)]))
  }
  deck.transact(() => {
    const [before, themeBefore] = [grounds(), deck.drawnTheme]
    const elsBefore = new Map(deck.all().map(({ id, els }) => [id, new Map(els.map(el => [el.id, el]))]))
    change()
    const after = grounds()
    const { drawnTheme, backings } = deck
    const hasOtherInk = drawnTheme.text !== themeBefore.text || drawnTheme.title !== themeBefore.title
    for (const slide of deck.all()) {
      const { id, els } = slide
      const [was, here, there] = [elsBefore.get(id), after.get(id), before.get(id)]
      const painted = els.map(el => onFill(el, drawnTheme, was?.get(el.id) ?? el, themeBefore))
      const standing = onGround(painted, here, there)
      const inks = inked(standing, slide, drawnTheme, backings)
      const seen = standing.map((el, i) => (hasOtherInk || isOnOther(el, here, there) ? inks[i] : el))
      for (const [i, { color, text, table }] of seen.entries())
        if (color !== els[i].color || text !== els[i].text || table !== els[i].table)
          deck.updateEl(id, els[i].id, { color, text, table })
    }
  })
}
