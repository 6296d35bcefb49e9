// The direction of slide text.

import { english } from '../../i18n'
import type { Direction } from '../model'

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
