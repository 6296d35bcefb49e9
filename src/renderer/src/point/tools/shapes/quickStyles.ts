// The quick styles of a theme: a fill, an outline and a text colour that go together.

import { type DeckTheme, type SlideElement, WHITE } from '../../model'

/** What a style lacks is removed from the element. */
export type QuickStyle = Pick<SlideElement, 'fill' | 'line' | 'lineW' | 'color'>

/** After a colour's six digits: 20 % opacity. */
const FAINT = '33'

export const quickStyles = ({ accent, accent2, text }: DeckTheme): QuickStyle[] => [
  ...[accent, accent2, text].map(fill => ({ fill, color: WHITE })),
  ...[accent, accent2].map(color => ({ fill: WHITE, line: color, lineW: 3, color })),
  ...[accent, accent2].map(line => ({ fill: line + FAINT, line, lineW: 1, color: text })),
  { line: text, lineW: 2, color: text },
]
