// Slide text in the editing framework. Views import direction.ts alone: this index brings the framework with it.
export { type CaseMode, changeCase, recase } from './changeCase'
export { deckDir, directionOf, isTurned, lineDirection, windowDir, withDirection } from './direction'
export { allOf, changeAll, textExtensions } from './extensions'
export { setLevels } from './levels'
export { isAllListed } from './lists'
export { followLetters, lettersBefore, putCaret } from './liveText'
export { takeOver } from './takeOver'
export { isOnSelection, wordAround } from './wordAround'
