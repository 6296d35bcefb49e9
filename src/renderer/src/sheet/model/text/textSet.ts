// A set of texts for whole columns. The built-in set grows by hashing all anew, and takes seconds for half a million.

export class TextSet {
  private readonly texts: string[] = []
  /** Pairs of a hash and its text's place, counted from 1; 0 for a free pair. Never more than half are taken. */
  private readonly table: Int32Array

  /** `most` is how many texts it must be able to hold. */
  constructor(most: number) {
    this.table = new Int32Array(4 * 2 ** Math.ceil(Math.log2(Math.max(1, most))))
  }

  has(text: string): boolean {
    return this.table[this.pairOf(text, hashOf(text)) + 1] > 0
  }

  /** False when it was there already. */
  add(text: string): boolean {
    const hash = hashOf(text)
    const pair = this.pairOf(text, hash)
    if (this.table[pair + 1]) return false
    this.table[pair] = hash
    this.table[pair + 1] = this.texts.push(text)
    return true
  }

  /** Where the text stands, or would. */
  private pairOf(text: string, hash: number): number {
    const { table, texts } = this
    const mask = table.length - 1
    let pair = (hash << 1) & mask
    while (table[pair + 1] && (table[pair] !== hash || texts[table[pair + 1] - 1] !== text))
      pair = (pair + 2) & mask
    return pair
  }
}

/** FNV-1a, with its high bits folded into the low ones that pick the place. */
function hashOf(text: string): number {
  let hash = 0x811c9dc5
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 0x01000193)
  return hash ^ (hash >>> 15)
}
