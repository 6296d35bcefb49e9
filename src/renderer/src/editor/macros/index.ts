// Recording what is done in a text document, and doing it again.
export { playMacro } from './player'
export { MacroRecorder } from './recorder'
