// What a file says of itself: its title, subject, keywords and author. Readers show them beside the pages, so they follow
// the words there: the title its line, and all of them whatever stands on no page any more.

import { type PDFDocument, PDFHexString, PDFStream } from '@cantoo/pdf-lib'
import { type ChangedLine, plain } from './bookmarks'
import { asDict, decodeStream, key, resolved, textOf } from './objects'
import { anyOf } from './repeats'

const PROPERTIES = ['Title', 'Subject', 'Keywords', 'Author']
const MARKS = '\\s.,;:|،؛…–—-'
const EDGES = new RegExp(`^[${MARKS}]+|[${MARKS}]+$`, 'gu')
/** Words, or the number of a person, account or day: what a shorter one counts, others may count as well. */
const TELLING = /\p{L}{2}|(?:\p{N}[^\p{L}\p{N}]*){5}/u
/** A name may end in signs of its own, as C++ does. */
const SIGNS_AROUND = /^([^\p{L}\p{N}]*)(.*?)([^\p{L}\p{N}+#]*)$/su

type Line = Pick<ChangedLine, 'before' | 'after'>

interface Replaced {
  words: string
  by: string
}

/** The words that were taken out of a line, and what stands in their place. */
export function replacedWords({ before, after }: Line): Replaced[] {
  const [old, now] = [before, after].map(text => plain(text).split(' ')) as [string[], string[]]
  const common = old.map(() => new Array<number>(now.length + 1).fill(0))
  common.push(new Array<number>(now.length + 1).fill(0))
  for (let i = old.length - 1; i >= 0; i--)
    for (let j = now.length - 1; j >= 0; j--)
      common[i]![j] =
        old[i] === now[j] ? 1 + common[i + 1]![j + 1]! : Math.max(common[i + 1]![j]!, common[i]![j + 1]!)
  const replaced: Replaced[] = []
  let [i, j, from, start] = [0, 0, 0, 0]
  const close = () => {
    const [, before = '', words = '', after = ''] = SIGNS_AROUND.exec(old.slice(from, i).join(' ')) ?? []
    if (!TELLING.test(words)) return
    let by = now.slice(start, j).join(' ')
    if (by.startsWith(before)) by = by.slice(before.length)
    if (by.endsWith(after)) by = by.slice(0, by.length - after.length)
    replaced.push({ words, by: by.replace(EDGES, '') })
  }
  while (i < old.length && j < now.length) {
    if (old[i] === now[j]) {
      close()
      i++
      j++
      from = i
      start = j
    } else if (common[i + 1]![j]! >= common[i]![j + 1]!) i++
    else j++
  }
  i = old.length
  j = now.length
  close()
  return replaced
}

/** Brackets and quotes that hold nothing else go with the words. */
const withSigns = ({ source, flags }: RegExp) =>
  new RegExp(`[\\p{Ps}\\p{Pi}"']${source}[\\p{Pe}\\p{Pf}"']|${source}`, flags)

export async function followProperties(
  doc: PDFDocument,
  lines: readonly ChangedLine[],
  isOnPages: (words: RegExp) => Promise<boolean>,
): Promise<void> {
  const info = asDict(doc.context, doc.context.trailerInfo.Info)
  if (!info) return
  const changed = lines.filter(({ before, after }) => plain(before) !== plain(after))
  const replaced = changed.flatMap(replacedWords)
  for (const name of PROPERTIES) {
    const old = textOf(doc.context, info.get(key(name)))
    if (!old) continue
    let text = plain(old)
    if (name === 'Title')
      for (const { before, after } of changed) if (text === plain(before)) text = plain(after)
    for (const { words, by } of replaced) {
      const finder = anyOf([words])
      if (text.search(finder) >= 0 && !(await isOnPages(finder)))
        text = plain(text.replace(by ? finder : withSigns(finder), () => by)).replace(EDGES, '')
    }
    if (text === plain(old)) continue
    info.set(key(name), PDFHexString.fromText(text))
    renameInMetadata(doc, old, text)
  }
}

/** The same once more, as XML. */
function renameInMetadata({ context, catalog }: PDFDocument, before: string, after: string): void {
  const metadata = resolved(context, catalog.get(key('Metadata')))
  if (!(metadata instanceof PDFStream)) return
  const escaped = (text: string) => text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;')
  const text = new TextDecoder().decode(decodeStream(metadata))
  const changed = text.replaceAll(`>${escaped(before)}<`, () => `>${escaped(after)}<`)
  const look = { Type: 'Metadata', Subtype: 'XML' }
  if (changed !== text)
    catalog.set(key('Metadata'), context.register(context.stream(new TextEncoder().encode(changed), look)))
}
