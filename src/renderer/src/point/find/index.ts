// Finding and replacing in a deck: words and fonts.
export { fontsInUse, replaceFont } from './fonts'
export { type FindHit, findHits, searchedIn } from './hits'
export { replaceEverywhere, replaceFirst } from './replace'
