// Replacing one font by another in every text box and shape.

import { firstFamily } from '../../fonts/families'
import { type Deck, type DeckTheme, mapMarks, type SlideElement, type TextMark, textKind } from '../model'
import { fontsOfText } from '../text/fontsUsed'
import { searchedIn } from './hits'

/**
 * A box without its own font shows the theme's, which differs for titles. Only the first family of
 * a list counts, so `from` has to be a bare name as `fontsInUse` gives it.
 */
const fontOf = (el: SlideElement, theme: DeckTheme) =>
  firstFamily(el.font ?? (el.ph === 'title' ? theme.titleFont : theme.font))

const markedFonts = (el: SlideElement) => fontsOfText(el.text).map(firstFamily)

/** In the order of first use. */
export function fontsInUse(deck: Deck): string[] {
  const boxes = searchedIn(deck).flatMap(({ els }) => els.filter(textKind))
  return [...new Set(boxes.flatMap(el => [fontOf(el, deck.drawnTheme), ...markedFonts(el)]))]
}

/** One step of undo. Answers the number of elements that changed. */
export function replaceFont(deck: Deck, from: string, to: string): number {
  // Other attributes of the mark, such as colour, are kept. A mark without a font compares as an
  // empty name.
  const exchange = (mark: TextMark): TextMark =>
    firstFamily(mark.attrs?.fontFamily ?? '') === from
      ? { ...mark, attrs: { ...mark.attrs, fontFamily: to } }
      : mark
  return deck.transact(() => {
    let count = 0
    for (const { id, els } of searchedIn(deck)) {
      for (const el of els.filter(textKind)) {
        // A box that took the font from the theme gets `to` as its own font; the theme itself is
        // not changed.
        const own = fontOf(el, deck.drawnTheme) === from
        // Stays falsy when no run uses `from`, so untouched elements are neither written nor
        // counted.
        const text =
          el.text && markedFonts(el).includes(from) && mapMarks(el.text, marks => marks.map(exchange))
        if (!own && !text) continue
        deck.updateEl(id, el.id, { ...(own && { font: to }), ...(text && { text }) })
        count++
      }
    }
    return count
  })
}
