// Drawings: shapes, WordArt, diagrams, charts, signatures and groups as records, rendered to SVG for every app.
export { drawingWithChanges } from './bothChanges'
export { CHART_TYPES, chartFromTable } from './charts'
export { renderDrawing } from './render'
export { asResized, changedSize } from './resized'
export { type DrawingShape, defaultShape, SHAPES } from './shapes'
export { ESIGN_LABELS } from './signatures'
export { SMARTART_LAYOUTS } from './smartart'
export type {
  ChartLook,
  ChartSpec,
  DrawingSpec,
  EquationSpec,
  ESignField,
  ESignSpec,
  GroupItem,
  GroupSpec,
  IconSpec,
  ShapeSpec,
  SignatureSpec,
  SmartArtSpec,
  WordArtSpec,
} from './spec'
export { drawingOf } from './spec'
export { svgDataUrl } from './svg'
export { type DrawingTheme, seriesColors, setDrawingTheme, themeColorNow } from './theme'
export { WORDART_STYLES } from './wordart'
