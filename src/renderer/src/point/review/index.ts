// Looking a deck over: accessibility, comments and spelling.
export { accessIssues, FIX } from './accessibility'
export { changeComments, commentedSlide } from './comments'
export { SpellCheck } from './spellCheck'
export { NOTES, type Place, placesOf, wordAround } from './words'
