// Other words in a header or footer that an opened file has for some pages alone, as a letterhead for the first. Those of the
// usual pages stand in the settings of the document.
import { listOf, NEEDED, recordWith, text } from '../../../../../common/cleaning'
import type { BandChanges } from './bandChanges'
import { type BandWords, OBJECT } from './bandWords'

export interface PartWords {
  /** The part of the file, the text that stood there, and how many of the same stand before it. */
  id: string
  now: string
}

const MOST_LETTERS = 500

export const cleanPartWords = listOf(
  recordWith<PartWords>(
    { id: text, now: value => text(value)?.slice(0, MOST_LETTERS) },
    { id: NEEDED, now: NEEDED },
  ),
)

/** What stands between pictures, tabs and the numbers of pages. */
export const textsOfLines = (lines: readonly string[]): string[] =>
  lines
    .flatMap(line => line.split(/[\t\n\ufffa-\ufffc]/))
    .map(piece => piece.replace(/^[\s\u200e\u200f\u202a-\u202c]+|[\s\u200e\u200f\u202a-\u202c]+$/g, ''))
    .filter(piece => piece && piece.length <= MOST_LETTERS)

/** What can be written in a part: its texts, or one beside pictures that stand there alone. */
export function fieldsOfLines(lines: readonly string[]): string[] {
  const texts = textsOfLines(lines)
  const hasOnlyPictures =
    lines.join('').includes(OBJECT) && !/[^\s\u200e\u200f\u202a-\u202c\ufffc]/.test(lines.join(''))
  return hasOnlyPictures ? [''] : texts
}

/** The texts of a part, with what was written in their place. */
export const textsOfPart = (
  all: readonly PartWords[],
  part: string,
  texts: readonly string[],
): (PartWords & { was: string })[] =>
  texts.map((was, i) => {
    const id = [part, texts.slice(0, i).filter(one => one === was).length, was].join('\t')
    return { id, was, now: all.find(one => one.id === id)?.now ?? was }
  })

/** Texts that stayed come along: they keep their words from the others. */
export function withPartWords(
  changes: BandChanges | null,
  { partWords }: { partWords?: unknown },
  part: string,
  lines: () => readonly string[],
): BandChanges | null {
  const all = cleanPartWords(partWords) ?? []
  if (!all.some(({ id }) => id.startsWith(`${part}\t`))) return changes
  const own = textsOfPart(all, part, fieldsOfLines(lines()))
  if (own.every(({ was, now }) => was === now)) return changes
  const texts = own.map(({ was, now }): BandWords => ({ place: was ? 'left' : 'center', was, now }))
  return { ...changes, texts: [...(changes?.texts ?? []), ...texts] }
}
