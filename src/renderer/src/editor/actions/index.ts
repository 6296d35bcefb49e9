// The contract of the editing screen: what it offers, what a command is, and the shapes of what joins it (`workspace/lists.ts`).

export { type Command, isAllowed, runCommand } from './command'
export { changed, useFollow } from './follow'
export type { SaveInput } from './formats'
export type * from './parts'
export { isPaged, PRINT_LAYOUT, surfaceOf } from './surface'
export type * from './types'
