// The index: entries marked in the text, gathered under their headings with the pages they stand on.
import type { Node as PmNode } from '@tiptap/pm/model'
import { tr, trWith } from '../../../i18n'
import { placesOf } from '../../positions/objectPositions'
import { isDeleted, type NodeJson } from '../../schema'
import { plain, type Run, row, type SpecOf, type TableInput } from './tables'
import { commaAfter, compareTexts, semicolonAfter } from './texts'

/**
 * Pages are keyed by number, so several entries on one page print it once. A filled `see` is
 * printed in place of the pages.
 */
interface Heading {
  pages: Map<number, Run>
  see: string
}
interface MainHeading extends Heading {
  subs: Map<string, Heading>
}

const newHeading = (): Heading => ({ pages: new Map(), see: '' })
const seeWords = (heading: string) => trWith('انظر {0}', heading)

/**
 * Collects the headings, sorts them, then writes each as one paragraph or as a line with indented
 * lines below it. An empty index still gives one row, which carries the message and `gen`.
 */
export function indexRows({ doc, pageOf }: TableInput, spec: SpecOf<'index'>, gen: string): NodeJson[] {
  const headings = sorted(collectHeadings(doc, pageOf))
  if (!headings.length) {
    return [row(gen, [plain(tr('لا توجد مدخلات فهرس. حدد نصًا ثم اختر "تعليم إدخال".'))])]
  }
  const rows: NodeJson[] = []
  let letter = ''
  for (const [name, heading] of headings) {
    // Spreading takes a whole code point, where an index could cut a surrogate pair in half. The
    // name is never empty, since entries without `main` are skipped.
    const first = [...name][0].toUpperCase()
    // Compares with the previous heading only, so one row per letter relies on the sorted order.
    if (spec.letters && first !== letter)
      rows.push(row(gen, [{ text: first, bold: true }], { spaceBefore: 8, keepNext: true }))
    letter = first
    if (spec.runIn && heading.subs.size) rows.push(row(gen, runInLine(name, heading)))
    else rows.push(...indentedLines(name, heading, spec, gen))
  }
  return rows
}

/**
 * Groups entries in document order. When two fall on the same page under one heading, the later
 * one's bold and italic win.
 */
function collectHeadings(doc: PmNode, pageOf: (pos: number) => number): Map<string, MainHeading> {
  const headings = new Map<string, MainHeading>()
  for (const { node, pos } of placesOf(doc, 'indexEntry')) {
    if (!node.attrs.main || isDeleted(node)) continue
    const { main, sub, see, bold, italic } = node.attrs
    const heading = headings.get(main) ?? { ...newHeading(), subs: new Map() }
    headings.set(main, heading)
    // An entry with a subheading gives its page to that alone, so the main heading can end up
    // without pages and is then printed bare.
    const target = sub ? (heading.subs.get(sub) ?? newHeading()) : heading
    if (sub) heading.subs.set(sub, target)
    if (see) target.see = see
    else target.pages.set(pageOf(pos), { text: String(pageOf(pos)), bold, italic })
  }
  return headings
}

function sorted<T>(entries: Map<string, T>): [string, T][] {
  return [...entries].sort(([a], [b]) => compareTexts(a, b))
}

function indentedLines(name: string, heading: MainHeading, spec: SpecOf<'index'>, gen: string): NodeJson[] {
  const line = (words: string, { pages, see }: Heading, attrs = {}) => {
    if (see) return row(gen, [plain(words), seeRun(`. ${seeWords(see)}`)], attrs)
    if (!pages.size) return row(gen, [plain(words)], attrs)
    const comma = commaAfter(words)
    const joint = spec.rightAlign ? { type: 'leaderTab', attrs: { leader: spec.leader } } : plain(comma)
    return row(gen, [plain(words), joint, ...pageRuns(pages, comma)], attrs)
  }
  return [
    line(name, heading),
    ...sorted(heading.subs).map(([sub, entry]) => line(sub, entry, { indent: 18 })),
  ]
}

/** A heading with its subheadings in one paragraph. */
function runInLine(name: string, { pages, see, subs }: MainHeading): Run[] {
  const comma = commaAfter(name)
  const own = see
    ? [seeRun(`. ${seeWords(see)}`)]
    : pages.size
      ? [plain(comma), ...pageRuns(pages, comma)]
      : []
  // A semicolon stands before each subheading but the first: X on page 3 with a on 4 and b on 5
  // and 7 gives "X, 3: a, 4; b, 5, 7" in Latin text.
  const rest = sorted(subs).flatMap(([sub, entry], i) => [
    plain((i ? semicolonAfter(name) : '') + sub + commaAfter(sub)),
    ...(entry.see ? [seeRun(seeWords(entry.see))] : pageRuns(entry.pages, commaAfter(sub))),
  ])
  return [plain(name), ...own, plain(': '), ...rest]
}

const seeRun = (text: string): Run => ({ text, italic: true })

/**
 * Sorts by value, as the default sort would put 10 before 9. Neighbouring pages are not joined
 * into a range.
 */
function pageRuns(pages: Map<number, Run>, comma: string): Run[] {
  return [...pages]
    .sort(([a], [b]) => a - b)
    .flatMap(([, number], i) => (i ? [plain(comma), number] : [number]))
}
