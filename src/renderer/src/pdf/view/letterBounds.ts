// Letters that a file draws itself (Type 3 fonts), without the box that it names around each: browsers soften the edges
// of both, and a thin letter that fills its box, such as a minus, would be gone.

/** The renderer's codes of the operation that begins a letter. */
const SET_CHAR_WIDTH = 48
const SET_CHAR_WIDTH_AND_BOUNDS = 49

interface DrawnFont {
  /** By their names, what draws the letters. */
  charProcOperatorList?: ReadonlyMap<string, { fnArray: number[] }>
}

/** `message` is one of the renderer's own, from the worker that reads the file. */
export function dropLetterBounds(message: { action?: string; data?: unknown }): void {
  if (message.action !== 'commonobj') return
  const [, type, font] = message.data as [id: string, type: string, font: DrawnFont]
  if (type !== 'Font') return
  for (const { fnArray } of font.charProcOperatorList?.values() ?? [])
    if (fnArray[0] === SET_CHAR_WIDTH_AND_BOUNDS) fnArray[0] = SET_CHAR_WIDTH
}
