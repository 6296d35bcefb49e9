// Tables on slides.
export { tableCommands } from './commands'
export { TABLE_RIBBON_TAB, TablesGroup } from './groups'
