// The contract that the spreadsheet's tools work through.

export { authorOf } from './author'
export { fitResults, fitSheets, fitTable, keepResultWidths } from './columnWidths'
export type * from './contract'
export { type ScreenServices, SheetController } from './controller'
export { asTyped, type CellEdit } from './editing'
export type * from './entries'
export type { KnownLine, LostLine } from './entryRun'
export { takeFormats, typeInto, typeOver, wholeFormula, writingRecords } from './entryWriting'
export { copyFromField, passMark, readField, selectInField, writeField } from './formulaMarks'
export { commandGroup, isOnOneArea, type Need } from './gate'
export { onGridKey } from './keys'
export * from './lists'
export { tellingLosses } from './losses'
export { belowActiveCell, contextItems, openCellMenu } from './menus'
export {
  askAbout,
  followBlocks,
  followCell,
  type PinnedBlocks,
  pinActiveCell,
  pinCell,
  pinSelection,
  tellGone,
  wholeColumn,
} from './pinned'
export { NO_PASSWORD } from './protection'
export { recentFunctions, rememberFunctions } from './recentFunctions'
export { freeRow } from './recordInWork'
export { fittedHeights } from './rowHeights'
export { followSeen, metEntry, rewriteSeen, seenCells } from './seenCells'
export * from './selection'
export { toolState } from './toolState'
export { ControllerContext, useCommands, useController, useSelected, useWatch } from './watch'
