// Conditional formats: rules, what they give the cells of a sheet, and their form in workbook files.

export * from './fileRules'
export { drawCondIcon } from './icons'
export { matchesDate, mixColor, todaySerial } from './numbers'
export * from './rules'
export { type CondHit, CondView } from './view'
export { describeRule } from './wording'
