// Linked data: cells that hold a stock or a pair of currencies, with the figures that a service gives for it.

export { FIELD_FORMATS, fieldsOf, type LinkedField, labelOf } from './fields'
export { LinkedServices } from './services'
