// Numbers as Arabic keyboards write them.

const SIGNS: Readonly<Record<string, string>> = { '٫': '.', '٬': ',', '٪': '%', '−': '-' }

/** Arabic and Persian digits and the Arabic decimal point in Latin, character for character. */
export function latinDigits(text: string): string {
  return text.replace(/[٠-٩۰-۹٫]/g, char => SIGNS[char] ?? String(char.charCodeAt(0) & 0xf))
}

const MARKS_AND_SIGNS = /[٬٪−\u200e\u200f\u061c\u202a-\u202e\u2066-\u2069]/g

/** Digits, separators, per cent and minus in Latin, without the direction marks around them. */
export function latinNumerals(text: string): string {
  return latinDigits(text).replace(MARKS_AND_SIGNS, char => SIGNS[char] ?? '')
}

const BARE = String.raw`[$€£]?\d+(?:[-+/.,:]\d+)*[%$€£]?|[٠-٩٫٬]+(?:[/.,:][٠-٩٫٬]+)*`
const ALIKE = new RegExp(String.raw`^(?:${BARE}|\((?:${BARE})\))$`)

/**
 * Numbers that are the same to the eye in a line from the right as in one from the left: without a sign in front, blanks between them, or a
 * per cent or currency sign at Arabic digits.
 */
export const readsAlike = (text: string): boolean => ALIKE.test(text)
