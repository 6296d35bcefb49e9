// Whether a generated table still says what its document says: each carries the words that the document had for it when it
// was made or read from a file. Page numbers are no part of them: every layout has its own.

import { Node as PmNode } from '@tiptap/pm/model'
import { literal } from '../../../../../common/literal'
import { type DocumentJson, documentSchema, type NodeJson } from '../../schema'
import { isNumeric, styleNamed } from './citationStyles'
import { citedTags } from './cited'
import type { CitationSource } from './sources'
import { captionsIn, tableRows } from './tableRows'
import { type GeneratedTableSpec, type TableInput, tableSpecOf } from './tables'

const wordsOf = ({ text = '', content = [] }: NodeJson): string => text || content.map(wordsOf).join('')

const rowsOf = (input: Omit<TableInput, 'pageOf'>, spec: GeneratedTableSpec): string[] =>
  tableRows({ ...input, pageOf: () => 0 }, spec).map(wordsOf)

/** A short sign for the words of a table. */
export const madeOf = (input: Omit<TableInput, 'pageOf'>, spec: GeneratedTableSpec): string =>
  signOf(rowsOf(input, spec).join('\n'))

function signOf(text: string): string {
  let hash = 0
  for (let i = 0; i < text.length; i++) hash = (Math.imul(hash, 31) + text.charCodeAt(i)) | 0
  return (hash >>> 0).toString(36)
}

const PAGES = /(?:\p{Nd}+|passim)(?:[,،]\s*(?:\p{Nd}+|passim))*/gu

/** Whether two texts of a table differ in their numbers alone. */
export const differInNumbers = (one: string, other: string): boolean =>
  one !== other && one.replace(PAGES, '#') === other.replace(PAGES, '#')

/** Whether a table says the same in another order, as after something that it lists was moved in another program. */
function isShuffled(shown: readonly string[], now: readonly string[]): boolean {
  const [was, is] = [shown, now].map(rows => rows.map(row => row.replace(PAGES, '#')))
  return was.join('\n') !== is.join('\n') && was.sort().join('\n') === is.sort().join('\n')
}

/** Whether its rows run in the order of the text. All others are sorted, or stand as somebody has put them. */
const runsAsText = ({ kind }: GeneratedTableSpec, style: string): boolean =>
  kind === 'figures' || (kind === 'bibliography' && isNumeric(style))

const OUT_OF_DATE = '-' // no sign of words

interface FileSettings {
  importedSources?: CitationSource[]
  citationStyle?: unknown
}

/** Other programs write the tab before an index's pages into its code, and a comma into its rows. */
function asShown(spec: GeneratedTableSpec, rows: readonly NodeJson[]): GeneratedTableSpec {
  if (spec.kind !== 'index' || !spec.rightAlign || !rows.length) return spec
  const hasTab = rows.some(({ content }) => content?.some(({ type }) => type === 'leaderTab'))
  return hasTab ? spec : { ...spec, rightAlign: false }
}

/** Other programs list all sources of a document, or still those of a paragraph that was deleted. */
function withUncited(
  spec: GeneratedTableSpec,
  rows: readonly NodeJson[],
  { sources, cited }: Pick<TableInput, 'sources' | 'cited'>,
): GeneratedTableSpec {
  if (spec.kind !== 'bibliography') return spec
  const isCited = ({ tag }: CitationSource) => cited.includes(tag)
  const others = sources.filter(source => !isCited(source))
  const listed = sourcesIn(rows.map(wordsOf), [...sources.filter(isCited), ...others])
  const uncited = listed.filter(source => others.includes(source))
  return uncited.length ? { ...spec, uncited: uncited.map(({ tag }) => tag).join(' ') } : spec
}

/** Finds a title, but not as a part of longer words. */
const asWords = (title: string) => new RegExp(`(?<![\\p{L}\\p{M}])${literal(title)}(?![\\p{L}\\p{M}])`, 'u')

/**
 * The source of each entry that names one. A chapter's names its book behind its own title, and a title may begin with a shorter one; of
 * two works with one title the first comes first.
 */
function sourcesIn(entries: readonly string[], sources: readonly CitationSource[]): CitationSource[] {
  const left = new Set(sources.filter(({ title }) => title).sort((a, b) => b.title.length - a.title.length))
  const titles = new Map(Array.from(left, source => [source, asWords(source.title)]))
  return entries.flatMap(entry => {
    const placeOf = (source: CitationSource) => entry.search(titles.get(source)!)
    const named = [...left].filter(source => placeOf(source) >= 0)
    const [first] = named.sort((a, b) => placeOf(a) - placeOf(b))
    left.delete(first)
    return first ?? []
  })
}

/**
 * A document out of a file, whose tables follow it from here on: but for those that their owner has locked, and those that
 * list more than can be found here, such as captions in drawings. These would lose it. `sequences` tells how many numbers of
 * each label the file has: a list of figures that names others still has lost them already. Without any, its captions may be
 * words by now, or stand in another file.
 */
export function withMadeTables(
  doc: DocumentJson,
  { importedSources, citationStyle }: FileSettings,
  sequences: ReadonlyMap<string, number> = new Map(),
): DocumentJson {
  const isOpen = ({ attrs }: NodeJson) => Boolean(attrs?.gen) && tableSpecOf(attrs!)?.made === undefined
  if (!doc.content.some(isOpen)) return doc
  const node = PmNode.fromJSON(documentSchema(), doc)
  const input = {
    doc: node,
    style: styleNamed(citationStyle),
    sources: importedSources ?? [],
    cited: citedTags(node),
  }
  const listed = (id: string) =>
    doc.content.filter(({ attrs, ...block }) => {
      const isRow = attrs?.gen && tableSpecOf(attrs)?.id === id
      return isRow && wordsOf(block).trim()
    })
  const made = new Map<string, string>()
  const content = doc.content.map(block => {
    const given = isOpen(block) && tableSpecOf(block.attrs!)
    if (!given) return block
    if (!made.has(given.id)) {
      const shown = listed(given.id)
      const spec = withUncited(asShown(given, shown), shown, input)
      const rows = rowsOf(input, spec)
      // Without any, the row that says so names none.
      const named = spec.kind === 'figures' ? captionsIn(node, spec.label).length : rows.length
      const isLonger = named < shown.length
      const isWhole = !isLonger || (spec.kind === 'figures' && sequences.get(spec.label) === named)
      const isMoved = runsAsText(spec, input.style) && isShuffled(shown.map(wordsOf), rows)
      const sign = isWhole ? (isLonger || isMoved ? OUT_OF_DATE : signOf(rows.join('\n'))) : ''
      made.set(given.id, JSON.stringify({ ...spec, made: sign }))
    }
    return { ...block, attrs: { ...block.attrs, gen: made.get(given.id) } }
  })
  return { ...doc, content }
}
