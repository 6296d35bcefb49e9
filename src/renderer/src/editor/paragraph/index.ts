// Paragraphs: their formatting, the direction of their lines, and the table of contents made from headings.
import type { Extensions } from '@tiptap/core'
import { ParagraphCommands } from '../../lib/selectedParagraphs'
import { ListNumbers } from '../input'
import { LiveTableOfContents } from './contents'
import { TextDirection } from './direction'
import { ParagraphFormat, TabKeys } from './format'
import { ItemLevels } from './itemLevels'
import { ParagraphView } from './paragraphView'
import { TypedNumbers } from './typedNumbers'

export { HOME_SIDE, letteredSide, ownSide, type Side, withDirections } from '../schema/sides'
export { collectHeadings, listedAt } from './contents'
export { emptySideAt, readingSide, sideOfLine, sideOfTextAt } from './direction'
export { followItems, INDENT_STEP, type ListName, lineBelow, MAX_INDENT, setBlockAttributes } from './format'
export { isInItem } from './itemLevels'
export { ARABIC, lettersOf, showsLetters } from './paragraphView'
export { sideOfTable, turnTable } from './tableSide'

/**
 * Tiptap sorts extensions by priority, and those with equal priority keep the order of this array.
 * ItemLevels asks for 110 where the default is 100, so its Tab, Shift-Tab and Enter come before
 * keys of default priority wherever it stands here. Where its handler returns false, the key goes
 * on to the next extension. RaisedItems is not listed, as ItemLevels adds it itself.
 */
export const paragraphExtensions: Extensions = [
  ParagraphCommands,
  ParagraphFormat,
  TabKeys,
  ItemLevels,
  TextDirection,
  ParagraphView,
  TypedNumbers,
  LiveTableOfContents,
  ListNumbers,
]
export { breakInside, isInTextBox } from './pageBreak'
