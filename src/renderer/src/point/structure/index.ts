// The structure of a deck: layouts, sections, header and footer, and the size of its slides.
export {
  applyHeaderFooter,
  besideMaster,
  fieldBox,
  fieldForMaster,
  headerFooterOf,
  newFields,
  settledFields,
} from './fields'
export {
  boxBehind,
  boxesBehind,
  changeTheme,
  leaveFileDesign,
  newSettingFor,
  vacantBoxes,
} from './fileDesign'
export {
  addLayoutSlide,
  applyLayout,
  dressedAnew,
  layoutSample,
  newSlideSample,
  placedAnew,
  resetLayout,
} from './layout'
export { elName, elWords } from './names'
export { chosenDirection, outlineParts } from './outline'
export {
  moveSlide,
  nameSection,
  removeSection,
  removeSlide,
  sectionStart,
  startSection,
  UNTITLED_SECTION,
} from './sections'
export { resizeSlides, restaged } from './slideSize'
