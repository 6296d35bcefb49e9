// Which texts are the same to formulas, rules and lists: letters count with their accents, but neither their case nor how
// a program has written them down.

/** Texts that only need small letters, as nearly all do. */
const PLAIN = /^[\n\t -~¡-¬®-žء-غف-ْ]*$/

/** Letters joined or set wide, as old programs and PDF files have them. */
const VARIANTS = /[\ufb00-\ufb04\ufb50-\ufc5d\ufc64-\ufdfb\ufe80-\ufefc\uff01-\uff5e]/g
const SPACES = /[\u00a0\u2007\u202f]/g
/** The stretch of a word, and marks that steer how a line runs or breaks. */
const UNSEEN = /[\u0640\u00ad\u200b-\u200f\u061c\u202a-\u202e\u2060-\u2064\u2066-\u2069\ufeff]/g
const DIGITS = /[٠-٩۰-۹]/g

/** The same for all texts that "=" takes as equal. */
export function textKey(text: string): string {
  if (PLAIN.test(text)) return text.toLowerCase()
  return text
    .normalize('NFC')
    .replace(VARIANTS, char => char.normalize('NFKC'))
    .replace(SPACES, ' ')
    .replace(UNSEEN, '')
    .replace(DIGITS, digit => String(digit.charCodeAt(0) & 0xf))
    .toLowerCase()
}
