// How high the lines of a paragraph are: as its letters are, in any box.

import type { RichText } from '../model'
import { ownMarkStyle } from './listMarks'

const sizeOf = ({ marks = [] }: RichText): string | undefined =>
  marks.find(({ type }) => type === 'textStyle')?.attrs?.fontSize

/** Where all letters were given a size, the size of the box would hold lines of smaller ones apart. */
function sizeRule({ content = [] }: RichText): string | undefined {
  const sizes = new Set(content.filter(({ type }) => type === 'text').map(sizeOf))
  return sizes.size && !sizes.has(undefined) ? `--letters: max(${[...sizes].join(', ')})` : undefined
}

export const paragraphStyle = (paragraph: RichText): string | undefined =>
  [ownMarkStyle(paragraph), sizeRule(paragraph)].filter(Boolean).join('; ') || undefined
