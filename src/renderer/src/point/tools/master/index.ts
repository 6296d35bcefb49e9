// The Slide Master's own tools.
export { masterCommands } from './commands'
export { CloseMasterGroup, MASTER_TAB } from './groups'
