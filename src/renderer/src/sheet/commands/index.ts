// The contract that the spreadsheet's tools work through.

export type * from './contract'
export { type ScreenServices, type ScreenState, SheetController } from './controller'
export type { CellEdit, TextSpan } from './editing'
export type * from './entries'
export { measure, typeInto, widenFor } from './entryWriting'
export { type CommandGroup, commandGroup, type Need } from './gate'
export { onGridKey } from './keys'
export { belowActiveCell, contextItems, openCellMenu } from './menus'
export { recentFunctions, rememberFunctions } from './recentFunctions'
export * from './selection'
export { type ToolState, toolState } from './toolState'
export { ControllerContext, useCommands, useController, useWatch } from './watch'
