// The sync protocol, as both ends speak it.

export * from './delivery'
export * from './frames'
export { isKnown } from './known'
export * from './messages'
export * from './records'
export { RESTORED } from './restored'
export { needsSplitting, splitUpdate } from './split'
export { writeValue } from './values'
