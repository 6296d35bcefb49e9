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

const MARKS: Record<Direction, string> = { ltr: '\u200e', rtl: '\u200f' }
const ANY_MARK = /[\u200e\u200f]/g
const MIRRORED: Record<string, string> = { left: 'right', right: 'left' }

/**
 * Every paragraph in one direction, or each in its own again. A paragraph goes by its first letter, so an invisible
 * mark stands before the others: an Arabic line may begin with a Latin word. One that turns round changes its side.
 */
export function withDirection(node: RichText, dir?: Direction): RichText {
  if (node.type !== 'paragraph') {
    return node.content ? { ...node, content: node.content.map(child => withDirection(child, dir)) } : node
  }
  const text = plainText(node)
  const own = directionOf(text.replace(ANY_MARK, ''))
  const next = own && (dir ?? own)
  const mark = next && next !== own ? MARKS[next] : ''
  const turned = mapRuns(node, (run, index) => (index ? run : mark + run.replace(/^[\u200e\u200f]+/, '')))
  const side = next !== directionOf(text) && MIRRORED[node.attrs?.textAlign]
  return side ? { ...turned, attrs: { ...node.attrs, textAlign: side } } : turned
}
