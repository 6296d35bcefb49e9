// Tools that work out a block of values from other cells and write it in one step.

export { advancedCopy } from './advancedCopy'
export { CONSOLIDATE_FNS, type ConsolidateOptions, consolidate } from './consolidate'
export { flashFill } from './flashFill'
