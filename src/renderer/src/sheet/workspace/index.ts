// The spreadsheet as a screen shows it.

export { LISTS } from './lists'
export { QuickAccess } from './QuickAccess'
export { Workspace } from './Workspace'
