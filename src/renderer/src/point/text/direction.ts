// The direction of slide text.

import { english } from '../../i18n'
import { type Direction, directionOf, lineDirection, mapRuns, plainText, type RichText } from '../model'

export { directionOf, lineDirection }

/** Of the interface: what stands around the slides has it, and a deck without words. */
export const windowDir: Direction = english ? 'ltr' : 'rtl'

/** The one direction of a deck, the same in every window, on paper and in files. */
export const deckDir = ({ dir }: { readonly dir?: Direction }): Direction => dir ?? windowDir

const ARABIC_DIGITS = /[٠-٩]/

/**
 * Of a table's cell. Figures alone keep their signs where their digits have them: from right to left "-5%" would read
 * "5%-", and from left to right the sign of "٥٪" would stand behind it.
 */
export const cellDirection = (text: string): Direction | undefined =>
  directionOf(text) ?? (text ? (ARABIC_DIGITS.test(text) ? 'rtl' : 'ltr') : undefined)

/** Whether all lines run that way in a box that does. */
export const isTurned = (node: RichText, dir: Direction): boolean =>
  node.type === 'paragraph'
    ? (lineDirection(node) ?? dir) === dir
    : (node.content ?? []).every(child => isTurned(child, dir))

const MIRRORED: Record<string, string> = { left: 'right', right: 'left' }

/**
 * Every paragraph in one direction, or each in its own again. One that turns round changes its side. Earlier versions
 * turned a paragraph by an invisible mark before its words, which goes.
 */
export function withDirection(node: RichText, dir?: Direction): RichText {
  if (node.type !== 'paragraph') {
    return node.content ? { ...node, content: node.content.map(child => withDirection(child, dir)) } : node
  }
  const { attrs: before = {}, ...bare } = mapRuns(node, (run, i) =>
    i ? run : run.replace(/^[\u200e\u200f]+/, ''),
  )
  const { dir: _dir, ...others } = before
  const attrs: typeof before = dir ? { ...others, dir } : others
  const turned = { ...bare, ...(Object.keys(attrs).length > 0 && { attrs }) }
  const hasLetters = !!directionOf(plainText(turned)) // figures follow their box, whose direction is not known here
  const side = hasLetters && lineDirection(turned) !== lineDirection(node) && MIRRORED[attrs.textAlign]
  return side ? { ...turned, attrs: { ...attrs, textAlign: side } } : turned
}
