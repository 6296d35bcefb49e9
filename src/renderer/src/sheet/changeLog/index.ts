// Who changed which cell, and when.

export { type ChangeEntry, loggedChanges } from './log'
export { watchChanges } from './watching'
