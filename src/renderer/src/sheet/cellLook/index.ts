// Cell looks: the look keys of a cell's style, as pixels on a canvas and as CSS.

export { backgroundCss, PATTERNS, paintFill } from './fills'
export {
  type Align,
  besideIcon,
  fittedText,
  ICON_ROOM,
  ICON_SIZE,
  numberRoom,
  type ShownCell,
  textPad,
  textWay,
} from './fitting'
export { LINES_MARGIN, lineCount, mayBreak, measure, TALLEST, textHeight } from './heights'
export { sheetLooks } from './layers'
export { BORDER_LINES, borderCss, lineDash, lineWidth } from './lines'
export { isFree, lastAcross, MOST_COLUMNS, runningOut } from './overflow'
export {
  cssAlign,
  FONT_STACK,
  filledParts,
  fontOf,
  fontPixels,
  plainAlign,
  plainVa,
  RTL_TEXT,
  SCRIPT_SIZE,
  textCss,
  textCssText,
  wrapText,
} from './text'
