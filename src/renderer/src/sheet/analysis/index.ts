// Statistical analysis: tools that make tables of plain values from the numbers of a range.

export { FIRST_VALUES, type ToolValues } from './options'
export { fitsAt, placeTable, widthOf } from './placing'
export type { ToolTable } from './table'
export { TOO_LARGE, TOOLS, type Tool, toolTable } from './tools'
