// The word at a place among letters, as a double click selects it.

const WORDS = new Intl.Segmenter(undefined, { granularity: 'word' })

/** Where it begins and ends; nothing between words. */
export function wordAround(text: string, at: number): [from: number, to: number] | undefined {
  const parts = WORDS.segment(text)
  const word = [parts.containing(at), parts.containing(at - 1)].find(part => part?.isWordLike)
  return word && [word.index, word.index + word.segment.length]
}
