// Tools that work out a block of values from other cells and write it in one step.

export { advancedCopy } from './advancedCopy'
export { CONSOLIDATE_FNS, consolidate } from './consolidate'
export { flashFill } from './flashFill'
