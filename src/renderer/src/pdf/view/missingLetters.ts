// Letters that no font of this computer has.

import { isOnlyDownloaded } from '../../fonts'
import { fontStack } from '../model/overlay'

const SIZE = 24
const UNASSIGNED = '\u0378'
const NEVER_MISSING = /[ -~\s\p{Default_Ignorable_Code_Point}]/u

/** The browser does not tell, but it draws them as it draws a character that does not exist. */
export function hasMissingLetters(text: string, family: string): boolean {
  const context = new OffscreenCanvas(3 * SIZE, 2 * SIZE).getContext('2d', { willReadFrequently: true })
  if (!context) return false
  const { width, height } = context.canvas
  // The page that is printed for saving has no downloaded fonts.
  context.font = `${SIZE}px ${fontStack(isOnlyDownloaded(family) ? 'Arial' : family)}`
  const pixelsOf = (letter: string) => {
    context.clearRect(0, 0, width, height)
    context.fillText(letter, SIZE, 1.4 * SIZE)
    return context.getImageData(0, 0, width, height).data
  }
  const missing = pixelsOf(UNASSIGNED)
  return [...new Set(text)].some(
    letter => !NEVER_MISSING.test(letter) && pixelsOf(letter).every((value, i) => value === missing[i]),
  )
}
