// Commands on the table that holds the selection. Each is one transaction and one step of the history.
export * from './attributes'
export * from './borders'
export * from './convert'
export * from './data'
export * from './sizes'
export * from './structure'
