// How large letters look: fonts fill their size to different degrees, so another one in their place needs another size.

import type { TextBlock } from '../model/analysis'
import { fontStack } from '../model/overlay'
import { familyHere } from './fontName'

const SIZE = 100
const LEAST = 0.05 // a smaller difference is not seen

/** The lines, with the sizes at which the fonts of this computer look as large. */
export function withSizesHere(lines: readonly TextBlock[]): TextBlock[] {
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  if (!context) return [...lines]
  const loaded = new Set([...document.fonts].map(({ family }) => family))
  const heightOf = (letter: string, font: string) => {
    context.font = font
    return context.measureText(letter).actualBoundingBoxAscent
  }
  return lines.map(line => {
    const { sample, size, fullSize, family, bold, italic } = line
    if (!sample || !loaded.has(sample.font)) return line
    const look = `${italic ? 'italic' : 'normal'} ${bold ? 700 : 400} ${SIZE}px`
    const share =
      heightOf(sample.sign, `${SIZE}px ${sample.font}`) /
      heightOf(sample.letter, `${look} ${fontStack(familyHere(family, sample.font))}`)
    return share > 0 && Number.isFinite(share) && Math.abs(share - 1) > LEAST
      ? { ...line, size: share * size, fullSize: fullSize && share * fullSize }
      : line
  })
}
