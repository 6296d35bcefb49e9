// Recording what is done in the editor, and doing it again.

export { MACRO_KEYS, macroCommands } from './commands'
export { MacrosGroup, RecordingItem } from './parts'
