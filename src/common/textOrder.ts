// The order of texts in lists: that of Arabic dictionaries, in which every form of alef has the same place. It is one
// language for everybody, so that a document has the same order and the same results everywhere.

type Order = (a: string, b: string) => number

/** Indexes, bibliographies and lists of words: Latin words follow the Arabic ones. */
export const textOrder = (options?: Intl.CollatorOptions): Order => new Intl.Collator('ar', options).compare

const ARABIC_WORD = /^[\p{Mn}\p{Cf}ـ]*(?=\p{L})\p{Script=Arabic}/u

/** Cells: Latin words come first, so that formulas give what they give in other programs. */
export function cellOrder(options?: Intl.CollatorOptions): Order {
  const compare = textOrder(options)
  return (a, b) => {
    const isLater = ARABIC_WORD.test(a)
    return isLater === ARABIC_WORD.test(b) ? compare(a, b) : isLater ? 1 : -1
  }
}
