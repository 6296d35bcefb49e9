// Numbers as Arabic keyboards write them.

const SIGNS: Readonly<Record<string, string>> = { '٫': '.', '٬': ',', '٪': '%', '−': '-' }

/** Arabic and Persian digits and the Arabic decimal point in Latin, character for character. */
export function latinDigits(text: string): string {
  return text.replace(/[٠-٩۰-۹٫]/g, char => SIGNS[char] ?? String(char.charCodeAt(0) & 0xf))
}

/** Digits, separators, per cent and minus in Latin, without the direction marks around them. */
export function latinNumerals(text: string): string {
  return latinDigits(text).replace(/[٬٪−\u200e\u200f\u061c]/g, char => SIGNS[char] ?? '')
}
