// Positions: what everything that points into the text uses to stay in place.
import '../../lib/yjs'

export { makeDecorations, remakeDecorations, type TextBlock, textBlocks } from './blocks'
export {
  changedRange,
  isFromSync,
  isUndo,
  joinedChanges,
  mappingBetween,
  mappingOf,
  moveDecorations,
  setMapping,
  toldMapping,
} from './difference'
export { askFollowing, type FollowedNodes, followNodes, onMoves } from './followedNodes'
export { type FollowedRange, followRange, type TextRange } from './followedRange'
export { findPosition, keepPosition, type LastingPosition } from './lasting'
export { numberedAt, type PageNumber, type PageOracle, pageAt, pagesOf } from './pages'
export { blocksInSight, onScreenOnly, onScrolled } from './sight'
export { sparseSet } from './sparse'
