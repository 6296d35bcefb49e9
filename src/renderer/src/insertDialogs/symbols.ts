// Symbols: the sets that are offered, and any other by its code.

// By their codes: in a text of the source they would turn round and join.
const ARABIC = [
  0x60c,
  0x61b,
  0x61f,
  0xfdfa,
  0xfdf2,
  0xfdfd,
  0x66a,
  0x66b,
  0x66c,
  ...Array.from({ length: 10 }, (_, digit) => 0x660 + digit),
  0x640,
]

export const SYMBOL_SETS = [
  { label: 'رياضيات', symbols: '±×÷≠≈≤≥∞√∑∏∫∂∆∈∉∩∪⊂∀∃∅°%‰' },
  { label: 'عملات', symbols: '$€£¥₪\ufdfc₹₩₽¢₺฿₦' },
  { label: 'أسهم', symbols: '→←↑↓↔↕⇒⇐⇔➤➔↩↪' },
  { label: 'يونانية', symbols: 'αβγδεθλμπρστφψωΓΔΘΛΠΣΦΨΩ' },
  {
    label: 'عربية',
    symbols: String.fromCodePoint(...ARABIC),
  },
  { label: 'علامات', symbols: '©®™§¶•…–—«»✓✗★☆☐☑♥♦♣♠☎✉' },
]

/** The character of 2 to 6 hexadecimal digits; null for a code that no text may hold. */
export function symbolOf(code: string): string | null {
  if (!/^[0-9a-f]{2,6}$/i.test(code)) return null
  const value = Number.parseInt(code, 16)
  const isHalf = value >= 0xd800 && value <= 0xdfff // of a character pair: it would damage the text
  return value > 0x10ffff || isHalf ? null : String.fromCodePoint(value)
}
