// The quick styles of a theme: a fill, an outline and a text colour that go together.

import { type DeckTheme, inkOn, type SlideElement, WHITE } from '../../model'

/** What a style lacks is removed from the element. */
export type QuickStyle = Pick<SlideElement, 'fill' | 'line' | 'lineW' | 'color'>

/** After a colour's six digits: 20 % opacity. */
const FAINT = '33'

/** What is too pale for white words is itself too pale on white. */
const onWhite = (color: string) => (inkOn(color) === WHITE ? color : inkOn(WHITE))

export const quickStyles = ({ accent, accent2, text }: DeckTheme): QuickStyle[] => [
  ...[accent, accent2, text].map(fill => ({ fill, color: inkOn(fill) })),
  ...[accent, accent2].map(line => ({ fill: WHITE, line, lineW: 3, color: onWhite(line) })),
  ...[accent, accent2].map(line => ({ fill: line + FAINT, line, lineW: 1, color: text })),
  { line: text, lineW: 2, color: text },
]
