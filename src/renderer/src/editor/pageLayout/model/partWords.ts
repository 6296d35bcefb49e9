// Other words in a header or footer that an opened file has for some pages alone, as a letterhead for the first. Those of the
// usual pages stand in the settings of the document.
import { recordWith, text } from '../../../../../common/cleaning'
import type { BandChanges } from './bandChanges'
import type { BandWords } from './bandWords'

export interface PartWords {
  /** Of the file, with that header or footer. */
  part: string
  was: string
  now: string
}

const MOST_LETTERS = 500
const words = (value: unknown) => text(value)?.slice(0, MOST_LETTERS)

export const cleanPartWords = recordWith<PartWords>(
  { part: text, was: words, now: words },
  { part: '', was: '', now: '' },
)

/** What stands between pictures, tabs and the numbers of pages. */
export const textsOfLines = (lines: readonly string[]): string[] =>
  lines
    .flatMap(line => line.split(/[\t\n\ufffa-\ufffc]/))
    .map(piece => piece.replace(/^[\s\u200e\u200f]+|[\s\u200e\u200f]+$/g, ''))
    .filter(piece => piece && piece.length <= MOST_LETTERS)

/** All texts of the part, in its order: also those that stayed, which keep their words from the others. */
export const wordsOfPart = (all: readonly PartWords[] | undefined, part: string): BandWords[] =>
  (all ?? []).filter(one => one.part === part).map(({ was, now }) => ({ place: 'left', was, now }))

export function withPartWords(changes: BandChanges | null, own: readonly BandWords[]): BandChanges | null {
  return own.length ? { ...changes, texts: [...(changes?.texts ?? []), ...own] } : changes
}
