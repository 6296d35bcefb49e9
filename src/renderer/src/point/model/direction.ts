// The direction of lines, and that of a deck, by their words.

import { type Direction, type RichText, type SlideData, textKind } from './records'
import { plainText } from './richText'

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u200f]/
/** From so many lines on, a deck without Arabic is taken for one that has none: many begin with a foreign name. */
const SURE_LINES = 4
/** So many slides wholly in the other direction outweigh one that has lines in the deck's own. */
const OUTWEIGHING_SLIDES = 3

/**
 * By the first letter. Without one there is none, and the text follows its box: the browser's dir="auto" would turn an
 * empty Arabic bullet to the left.
 */
export function directionOf(text: string): Direction | undefined {
  const letter = /[\p{L}\u200e\u200f]/u.exec(text)?.[0]
  if (!letter) return undefined
  return RIGHT_TO_LEFT.test(letter) ? 'rtl' : 'ltr'
}

/** The one that was chosen for a paragraph, else that of its words. An item takes after its first paragraph. */
export function lineDirection(node: RichText): Direction | undefined {
  const { attrs } = (node.type === 'listItem' && node.content?.[0]) || node
  return attrs?.dir ?? directionOf(plainText(node))
}

const lineDirections = (node: RichText): (Direction | undefined)[] =>
  node.type === 'paragraph' ? [lineDirection(node)] : (node.content ?? []).flatMap(lineDirections)

/** Of each line with letters; read once for each state of a slide. */
const known = new WeakMap<SlideData, Direction[]>()
function slideDirections(slide: SlideData): Direction[] {
  let lines = known.get(slide)
  if (!lines) {
    lines = slide.els
      .flatMap(el => (textKind(el) && el.text ? lineDirections(el.text) : []))
      .filter(dir => dir !== undefined)
    known.set(slide, lines)
  }
  return lines
}

/** That of most lines; none without letters. */
export function wordsDirection(slides: readonly SlideData[]): Direction | undefined {
  const lines = slides.flatMap(slideDirections)
  if (!lines.length) return undefined
  return lines.filter(dir => dir === 'rtl').length * 2 >= lines.length ? 'rtl' : 'ltr'
}

/**
 * The one for a deck to keep; none before there are words enough. The one that it has gives way only where few slides
 * have a line of it: the first was a greeting, or the deck was translated. So it does not come and go.
 */
export function keptDirection(slides: readonly SlideData[], kept?: Direction): Direction | undefined {
  const written = slides.map(slideDirections).filter(lines => lines.length > 0)
  const own = written.filter(lines => kept && lines.includes(kept)).length
  if (written.length - own < own * OUTWEIGHING_SLIDES) return kept
  const dir = wordsDirection(slides)
  return !dir || (dir === 'ltr' && written.flat().length < SURE_LINES) ? kept : dir
}
