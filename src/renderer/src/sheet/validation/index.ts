// Data validation: what the cells of a sheet accept.

export { allowed, invalidCells, listedEntry, listItems } from './checking'
export * from './rules'
