// Recorded macros, for every app that has them: records, storage, shortcuts, presses on the ribbon, and two dialogs.

export { keepRecording } from './keepRecording'
export { keyStepOf, shortcutOf } from './keys'
export { MacrosDialog } from './MacrosDialog'
export { RecordMacroDialog } from './RecordMacroDialog'
export * from './records'
export { ALL_BUTTONS, fieldStepOf, fillRibbon, pressOf, pressRibbon } from './ribbon'
export { moveCaret, sendKey } from './sentKeys'
export { readMacros } from './storage'
