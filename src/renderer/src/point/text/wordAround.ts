// The word that a double click selects.

const WORDS = new Intl.Segmenter(undefined, { granularity: 'word' })

/** Where it begins and ends; nothing between words. */
export function wordAround(text: string, at: number): [from: number, to: number] | undefined {
  const parts = WORDS.segment(text)
  const word = [parts.containing(at), parts.containing(at - 1)].find(part => part?.isWordLike)
  return word && [word.index, word.index + word.segment.length]
}

/** Whether the pointer is on the selected letters, and not beside them in their line. */
export function isOnSelection({ clientX: x, clientY: y }: Pick<MouseEvent, 'clientX' | 'clientY'>): boolean {
  const selection = getSelection()
  const areas = selection?.rangeCount ? [...selection.getRangeAt(0).getClientRects()] : []
  return areas.some(({ left, right, top, bottom }) => x >= left && x <= right && y >= top && y <= bottom)
}
