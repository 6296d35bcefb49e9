// The presentation's model: its records, the deck over a shared document, themes and layouts. It runs anywhere.
export { animsOf, animsOfCopies } from './animations'
export { isArtworkChanged, mappedArtwork } from './artwork'
export { bulletOf, bulletText, levelSize, PLAIN_SIZE, usualSign } from './bullets'
export { type CaretPlace, caretNow, caretPlace, selectionPlaces } from './caret'
export {
  type CellLine,
  type DeletedCell,
  deletedCells,
  dropRemains,
  type GoneLine,
  lineTaken,
} from './cellPlace'
export { cleanDeck, MOST_COLUMNS, MOST_ROWS } from './clean'
export { cleanText, sameText } from './cleanText'
export { BLACK, hexOf, isDark, mix, rowTint, WHITE } from './colors'
export { Deck, historyOf, isEmptyDeck, plantDeck, type Reordering, TYPING } from './deck'
export { directionOf, lineDirection, wordsDirection } from './direction'
export { nameAgain } from './evenRows'
export * from './fileDesign'
export * from './layouts'
export { cellAtLetter, endOfChange, lettersBeforeCell, NOTES } from './letters'
export { cellFillAfter, inkAfter, inTheme, themedBy } from './otherTheme'
export { LEVEL_ROOM, type ParagraphRoom, roomOf, roomText } from './paragraphRoom'
export { placeLeft } from './placeLeft'
export { bringParts, followedCaret, rebased, withWritten } from './rebased'
export * from './records'
export { orderWith } from './removedSlides'
export { retyped } from './retyped'
export * from './richText'
export { sectionMark } from './sections'
export {
  movedArtwork,
  movedEl,
  movedGuides,
  movedOnMaster,
  movedWays,
  movedX,
  movedY,
  moveSince,
  moveTo,
  type Resizing,
  type StageMove,
  sizedDesign,
  withType,
} from './slideSize'
export * from './stage'
export { linesAtFirst, linesIn } from './tableGrid'
export { placeOfLine, takenLine } from './takenLine'
export * from './themes'
export { EFFECTS, FONT_PAIRS, PALETTES, THEMES } from './themeTables'
export { colorUnder, covers, type Ground } from './underneath'
export { type LostWork, lostWork } from './unseenWork'
export { slidesTouched } from './whereabouts'
