// What a new presentation starts from.
export { BLANK_DECK } from './builders'
export * from './catalog'
