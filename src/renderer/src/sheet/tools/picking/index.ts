// Selecting cells for the fields of dialogs that take a reference.

export { CellPicker } from './CellPicker'
export {
  followedFormula,
  followedText,
  useCells,
  useFollowedDraft,
  useFollowedRange,
  useFollowedRanges,
  usePinned,
  useShifts,
} from './followShifts'
export { cellPick, cellWatch, isPicking } from './picking'
export { RangeBox } from './RangeBox'
