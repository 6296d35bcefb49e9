// Data validation: what the cells of a sheet accept.

export { allowed, invalidCells, listedEntries, listedEntry, listItems, ruleAgainst } from './checking'
export * from './rules'
