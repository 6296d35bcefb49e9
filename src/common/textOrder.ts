// The order of texts in lists: Latin words, then Arabic ones as dictionaries have them, where every form of alef has the
// same place. It is one order for everybody, so that a document has the same results everywhere, also in other programs.

const ARABIC_WORD = /^[\p{Mn}\p{Cf}ـ]*(?=\p{L})\p{Script=Arabic}/u

/** The platform's Arabic order has Arabic words first. */
export function textOrder(options?: Intl.CollatorOptions): (a: string, b: string) => number {
  const { compare } = new Intl.Collator('ar', options)
  return (a, b) => {
    const isLater = ARABIC_WORD.test(a)
    return isLater === ARABIC_WORD.test(b) ? compare(a, b) : isLater ? 1 : -1
  }
}
