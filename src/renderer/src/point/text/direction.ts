// The direction of slide text.

import { english } from '../../i18n'
import { type Direction, mapRuns, plainText, type RichText } from '../model'

/** It belongs to the window, not to the deck. */
export const deckDir = (): Direction => (english ? 'ltr' : 'rtl')

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u200f]/

/**
 * By the first letter. Without one there is none, and the text follows its box: the browser's dir="auto" would turn an
 * empty Arabic bullet to the left.
 */
export function directionOf(text: string): Direction | undefined {
  const letter = /[\p{L}\u200e\u200f]/u.exec(text)?.[0]
  if (!letter) return undefined
  return RIGHT_TO_LEFT.test(letter) ? 'rtl' : 'ltr'
}

/** Of a table's cell. Figures alone keep their sign before them: from right to left "-5%" would read "5%-". */
export const cellDirection = (text: string): Direction | undefined =>
  directionOf(text) ?? (text ? 'ltr' : undefined)

/** The one that was chosen for a paragraph, else that of its words. An item takes after its first paragraph. */
export function lineDirection(node: RichText): Direction | undefined {
  const { attrs } = (node.type === 'listItem' && node.content?.[0]) || node
  return attrs?.dir ?? directionOf(plainText(node))
}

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
