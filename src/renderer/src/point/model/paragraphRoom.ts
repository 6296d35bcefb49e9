// The room around paragraphs that came with a file, kept with them as one word, such as "20 0 324 121".

const FORM = /^(\d{1,4}) (\d{1,4})(?: (\d{1,4}) (\d{1,4}))?$/

/** In hundredths of the size of its box's letters. */
export interface ParagraphRoom {
  before: number
  after: number
  /** Of an item's words, from the edge of the box. */
  start?: number
  /** How far its bullet stands before them. */
  hang?: number
}

/** Undefined for what is none. */
export function roomOf(text: unknown): ParagraphRoom | undefined {
  const [whole, ...parts] = (typeof text === 'string' && FORM.exec(text)) || []
  if (!whole) return undefined
  const [before, after, start, hang] = parts.map(part => (part === undefined ? undefined : Number(part)))
  return { before: before!, after: after!, start, hang }
}

const written = (value: number) => Math.min(9999, Math.max(0, Math.round(value)))

export const roomText = ({ before, after, start, hang }: ParagraphRoom): string =>
  [before, after, ...(start === undefined ? [] : [start, hang ?? 0])].map(written).join(' ')

/** On each side of a level, where nothing else is said. */
export const LEVEL_ROOM = 120
