// Named styles: paragraph styles that people make and name, and what the editor does with them.
import type { Extensions } from '@tiptap/core'
import { HeadingKeys, HeadingsWithoutStyle } from './headings'
import { NumberKeys } from './numbers'
import { OtherLetters } from './otherLetters'
import { PastedLines } from './pastedLines'
import { PastedNumbers } from './pastedNumbers'
import { QuotedCells } from './quotedCells'

export { applyNamedStyle, currentStyleId, forgetStyle, leaveListsFor, takeLetters } from './apply'
export { captionLook, isBeforeText, kindOfLevel, lookOf, noteLooks, turnedInto } from './fileLooks'
export * from './model'
export {
  beginClause,
  changeNumberLevels,
  hasNumberLevel,
  isClause,
  joinClauses,
  leaveNumbers,
} from './numberLevels'
export { dropNumbers, headingNumber, withoutNumber, withoutRoom } from './numbers'
export { OtherLetters } from './otherLetters'
export { leaveLooks, leaveStyles, QUICK_STYLES } from './quickStyles'

/**
 * HeadingKeys gets Mod-Alt-1 to Mod-Alt-6 ahead of the framework's own heading keys by its
 * priority of 110 over the default 100, not by its place in this list. applyNamedStyle already
 * sets namedStyle to null for a built-in style, so HeadingsWithoutStyle matters for headings made
 * in other ways: they would keep an id that styleIdOf ignores.
 */
export const stylesExtensions: Extensions = [
  HeadingsWithoutStyle,
  HeadingKeys,
  NumberKeys,
  OtherLetters,
  PastedLines,
  PastedNumbers,
  QuotedCells,
]
