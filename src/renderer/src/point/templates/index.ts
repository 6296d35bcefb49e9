// What a new presentation starts from.
export { BLANK_DECK, slide } from './builders'
export * from './catalog'
