// The direction of lines, and that of a deck, by their words.

import { type Direction, type RichText, type SlideData, textKind } from './records'
import { plainText } from './richText'

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u200f]/
/** From so many slides on, a deck without Arabic is taken for one that has none: many begin with a foreign name. */
const SURE_SLIDES = 3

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

const slideDirections = ({ els }: SlideData) =>
  els.flatMap(el => (textKind(el) && el.text ? lineDirections(el.text) : [])).filter(dir => !!dir)

/** That of most lines; none without letters. */
export function wordsDirection(slides: readonly SlideData[]): Direction | undefined {
  const lines = slides.flatMap(slideDirections)
  if (!lines.length) return undefined
  return lines.filter(dir => dir === 'rtl').length * 2 >= lines.length ? 'rtl' : 'ltr'
}

/** The same, once there are words enough to keep it for good. */
export function sureDirection(slides: readonly SlideData[]): Direction | undefined {
  const dir = wordsDirection(slides)
  const written = slides.filter(slide => slideDirections(slide).length > 0)
  return dir === 'ltr' && written.length < SURE_SLIDES ? undefined : dir
}
