// Groups of rows and columns, and the subtotals that make them for a list.

export * from './levels'
export * from './subtotals'
