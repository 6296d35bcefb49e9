// The contract that the tools of the presentation editor work through.

export { type Asked, changeAsked } from './askedElement'
export { joinGroups, type PointCommands, type PointProps } from './contract'
export { Controller, type Host } from './controller'
export { type KeyEntry, type KeyPress, runKeys } from './keys'
export type * from './lists'
export { Parts, Slot } from './Slot'
export { type ColorMode, HOME_TAB, readRecord, storeGrid, storeViewDir, VIEW_TAB, type ViewId } from './state'
