// Finding and replacing in a deck: words and fonts.
export { fontsInUse, replaceFont } from './fonts'
export { type FindHit, findHits } from './hits'
export { replaceEverywhere, replaceFirst } from './replace'
