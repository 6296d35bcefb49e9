// Which Arabic letters are joined in writing. Whoever draws a word in two parts has to ask, as at a page's end.

/** They join the letter before them alone: alef, dal, ra, waw and their like. */
const LAST_OF_JOINED =
  /[\u0622-\u0625\u0627\u0629\u062f-\u0632\u0648\u0671-\u0673\u0675-\u0677\u0688-\u0699\u06c0\u06c3-\u06cb\u06cd\u06cf\u06d2\u06d3\u06d5\u06ee\u06ef]/
const UNJOINED = /[\u0621\u0674]/
const ARABIC = /[\u0640\p{Script=Arabic}]/u

const joins = (letter: string) => ARABIC.test(letter) && /\p{L}/u.test(letter) && !UNJOINED.test(letter)

/** Whether a letter is joined to the next one. Marks may stand on both. */
export const areJoined = (letter: string, next: string): boolean =>
  joins(letter) && joins(next) && !LAST_OF_JOINED.test(letter)
