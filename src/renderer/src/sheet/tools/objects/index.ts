// Floating objects on screen: their layer, selection, placing, pane and tab.

export { cellArea, wheelGrid } from './cellArea'
export { OBJECT_KEYS, OBJECTS, SELECTED_OBJECT } from './commands'
export { selectionWords } from './names'
export { turnOf } from './ObjectBody'
export { OBJECT_TAB } from './ObjectTab'
export {
  CHART_SIZE,
  changeAsked,
  chartFields,
  chartHere,
  dataRange,
  fitSize,
  place,
  putChart,
  revealObject,
  useAskedObject,
} from './placing'
export { SELECTION_PANE } from './SelectionPane'
export { SheetObjects } from './SheetObjects'
export {
  dropObjectSelection,
  objectSelection,
  selectedId,
  selectedObject,
  selectionIds,
  selectObjects,
} from './selection'
