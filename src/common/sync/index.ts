// The sync protocol, as both ends speak it.

export * from './frames'
export * from './messages'
export * from './records'
export { needsSplitting, splitUpdate } from './split'
