// The contract of the editing screen: what it offers, what a command is, and the shapes of what joins it (`./lists`).

export { TEXT_COLORS } from './colors'
export { type Command, isAllowed, runCommand } from './command'
export { changed, useFollow } from './follow'
export type { SaveFormat, SaveInput } from './formats'
export type * from './parts'
export type { WordSeed } from './seed'
export type * from './types'
