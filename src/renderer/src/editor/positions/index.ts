// Positions: what everything that points into the text uses to stay in place.
import '../../lib/redone'

export { changedBlocks, makeDecorations, remakeDecorations, type TextBlock, textBlocks } from './blocks'
export { changedRange, differenceOf, isFromSync, mappingOf, moveDecorations, setMapping } from './difference'
export { findPosition, keepPosition, type LastingPosition } from './lasting'
export { blocksInSight, onScrolled } from './sight'
export { sparseSet } from './sparse'
