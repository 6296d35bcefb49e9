// Words that come to stand on another ground: in another theme, or on a slide that is pasted from another deck.

import {
  type Backings,
  type Deck,
  type DeckTheme,
  type NewElement,
  type SlideData,
  slideGround,
} from '../model'
import { covers, legible } from './legible'

/** The colour behind a slide's words; none where a picture fills the slide. */
export function groundColor(
  slide: Pick<SlideData, 'bg' | 'backdrop' | 'fileLayout'>,
  theme: DeckTheme,
  backings: Backings,
): string | undefined {
  const { bg, backdrop } = slideGround(slide, backings)
  return backdrop ? undefined : (bg ?? theme.bg)
}

/** Colours that the new ground would swallow give way to the theme's. Words on a shape or a picture keep theirs. */
export function onGround<El extends NewElement>(els: readonly El[], ground?: string, before?: string): El[] {
  if (!ground || !before || ground === before) return [...els]
  return els.map((el, at) => {
    const isCarried = els.slice(0, at).some(under => under.kind !== 'text' && covers(under, el))
    return isCarried ? el : legible([el], ground, [el], before)[0]
  })
}

/** One step of undo. */
export function restyle(deck: Deck, change: () => void): void {
  const grounds = () => {
    const { drawnTheme, backings } = deck
    return new Map(deck.all().map(slide => [slide.id, groundColor(slide, drawnTheme, backings)]))
  }
  deck.transact(() => {
    const before = grounds()
    change()
    const after = grounds()
    for (const { id, els } of deck.all())
      for (const [i, { color, text }] of onGround(els, after.get(id), before.get(id)).entries())
        if (color !== els[i].color || text !== els[i].text) deck.updateEl(id, els[i].id, { color, text })
  })
}
