// Typing into cells: the editors, their keys and aids, and the commands that make an entry.

export { definedNames } from './assist'
export { tellBroughtBack } from './broughtBack'
export { CellEditor, NoteBox, NoteBubble } from './CellEditor'
export { checkLength, ENTRY, ENTRY_KEYS, entryMenu } from './commands'
export { FormulaBar } from './FormulaBar'
export {
  followCutBlocks,
  followMoves,
  followRecords,
  joinMetRecords,
  keepDateOrder,
} from './following'
export { referenceHighlights } from './highlights'
export { keepKeyboardHome } from './keyboard'
export { offerLine } from './orphanedLine'
export { followSheets } from './orphanedSheet'
export { tellOverruled } from './overruled'
export { watchSeenScreen } from './seenScreen'
export { keepToSeenRows } from './selectedParts'
export { keepTypedAhead } from './typedAhead'
