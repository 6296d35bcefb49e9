// The interface table and its translator, for pages and the host alike.

export { INTERFACE_TABLE } from './table'
export { ARABIC, createTranslator, squash, type Translator } from './translator'
