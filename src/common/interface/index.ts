// The interface table and its translator, for pages and the host alike.

export { INTERFACE_TABLE } from './table'
export { squash } from './translator'
