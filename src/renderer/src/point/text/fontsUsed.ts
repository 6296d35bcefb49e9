// The font families that slides are set in.

import { firstFamily } from '../../fonts/families'
import type { DeckTheme, RichText, SlideElement } from '../model'

/**
 * Walks down the tree, a node's own marks before its children; repeats stay in, and a missing text
 * gives an empty list.
 */
export const fontsOfText = (node: RichText | undefined): string[] => [
  ...(node?.marks?.flatMap(({ attrs }) => attrs?.fontFamily ?? []) ?? []),
  ...(node?.content?.flatMap(fontsOfText) ?? []),
]

export function fontsUsed(theme: DeckTheme, els: readonly SlideElement[]): string[] {
  const lists = [theme.font, theme.titleFont, ...els.flatMap(el => [el.font, ...fontsOfText(el.text)])]
  // Duplicates go only after `firstFamily`, so different values that it maps to one name count
  // once.
  return [...new Set(lists.filter(font => typeof font === 'string').map(firstFamily))]
}
