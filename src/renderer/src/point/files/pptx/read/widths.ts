// How wide words are in the fonts of this computer, which may not have those of a file.

import { textWidth } from '../../../../drawing/text'
import { type DeckTheme, PX_PER_POINT, type RichText, type SlideElement } from '../../../model'

const INACCURACY = 1.03
const INDENT = 1.2 // of the type size, for each list around a line

/** In px, of the lines that a text has when none is broken. */
export function widestLine(el: SlideElement, theme: DeckTheme): number {
  const { size = 18, bold, font = el.ph === 'title' ? theme.titleFont : theme.font } = el
  const runWidth = ({ text = '', marks = [] }: RichText) => {
    const style = marks.find(({ type }) => type === 'textStyle')?.attrs
    const points = Number.parseFloat(style?.fontSize) || size
    const weight = bold || marks.some(({ type }) => type === 'bold') ? 700 : 400
    return textWidth(text, points * PX_PER_POINT, weight, style?.fontFamily ?? font)
  }
  const widest = (node: RichText, indent = 0): number => {
    const { type, content = [] } = node
    const isList = type === 'bulletList' || type === 'orderedList'
    if (type !== 'paragraph')
      return Math.max(0, ...content.map(child => widest(child, indent + Number(isList))))
    const lines = [0]
    for (const each of content)
      if (each.type === 'hardBreak') lines.push(0)
      else lines[lines.length - 1] += runWidth(each)
    return Math.max(...lines) + indent * INDENT * size * PX_PER_POINT
  }
  return el.text ? widest(el.text) * INACCURACY : 0
}
