// Macros: recording what is done on the grid, and doing it again.

import './macros.css'

export { MACRO_KEYS, MACROS, RECORD_ACTIONS } from './commands'
export { MacrosGroup, StopRecording } from './controls'
export { MACROS_DIALOG } from './MacrosDialog'
export { addStep } from './recording'
