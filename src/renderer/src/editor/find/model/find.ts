// Finding: every hit of a query in a document.
import type { Node as PmNode } from '@tiptap/pm/model'
import { areApart, type Folding, type Place, placeOf, type Reader, readerFor } from '../../../lib/textSearch'
import { textBlocks } from '../../positions'
import { plainSource, WORD_CHAR } from './plain'
import { type Budget, compileWildcards, findWildcards, type TextHit } from './wildcards'

export interface SearchOptions extends Pick<Folding, 'ignoreDiacritics' | 'ignoreHamza'> {
  matchCase?: boolean
  wholeWord?: boolean // means nothing with wildcards, which have signs of their own for it
  wildcards?: boolean
  format?: string // name of a mark that hits must carry
  replaceFormat?: string // name of the mark that replaced text gets
}

export interface SearchMatch extends Place {
  groups?: (string | undefined)[]
  /** Where the groups stand in the document. */
  spans?: ([number, number] | undefined)[]
}

/** Finds the hits of one text. Null from `matcher` stands for a query that makes no sense. */
export type Matcher = (text: string, budget: Budget) => TextHit[]

/** About half a second; an ordinary pattern takes a hundredth of it in a book. */
const STEP_LIMIT = 20_000_000

export function matcher(query: string, options: SearchOptions): Matcher | null {
  const { text } = readerFor(query, options)(query)
  if (options.wildcards) {
    const pattern = compileWildcards(text, Boolean(options.matchCase))
    if (pattern === 'long') return (_text, budget) => stop(budget)
    return pattern && ((source, budget) => findWildcards(pattern, source, budget))
  }
  if (!text) return null
  const source = plainSource(text)
  const whole = options.wholeWord ? `(?<!${WORD_CHAR})(?:${source})(?!${WORD_CHAR})` : source
  const expression = new RegExp(whole, options.matchCase ? 'gu' : 'giu')
  return searched =>
    Array.from(searched.matchAll(expression), hit => ({
      from: hit.index,
      to: hit.index + hit[0].length,
      groups: [],
    })).filter(({ from, to }) => to > from)
}

function stop(budget: Budget): TextHit[] {
  budget.left = -1
  return []
}

/** A search that remembers the hits of each text block, so that an edit searches only what it changed. */
export interface DocumentSearch {
  find: (doc: PmNode) => SearchMatch[]
  /** The hits of one text block, counted from the start of its content. */
  hitsIn: (block: PmNode) => SearchMatch[]
  /** The pattern took too many steps: nothing counts as found, and it is not tried again. */
  readonly stopped: boolean
}

export function createSearch(query: string, options: SearchOptions): DocumentSearch {
  const match = query ? matcher(query, options) : null
  const read = readerFor(query, options)
  const known = new WeakMap<PmNode, SearchMatch[]>()
  const budget: Budget = { left: STEP_LIMIT }
  const search = (block: PmNode): SearchMatch[] => {
    if (!query) return options.format ? formatRuns(block, options.format) : []
    return match ? findInBlock(block, match, read, options, budget) : []
  }
  const hitsIn = (block: PmNode) => {
    let hits = known.get(block)
    if (!hits) {
      hits = search(block)
      known.set(block, hits)
    }
    return hits
  }
  return {
    hitsIn,
    get stopped() {
      return budget.left < 0
    },
    find(doc) {
      if (!query && !options.format) return []
      if (budget.left >= 0) budget.left = STEP_LIMIT
      const matches: SearchMatch[] = []
      for (const { node, pos } of textBlocks(doc)) {
        for (const hit of hitsIn(node)) matches.push(moved(hit, pos + 1))
        if (budget.left < 0) return []
      }
      return matches
    },
  }
}

export function findMatches(doc: PmNode, query: string, options: SearchOptions): SearchMatch[] {
  return createSearch(query, options).find(doc)
}

const moved = ({ from, to, groups, spans, rest }: SearchMatch, by: number): SearchMatch => ({
  from: from + by,
  to: to + by,
  ...(rest && { rest }),
  ...(groups && { groups, spans: spans?.map(span => span && [span[0] + by, span[1] + by]) }),
})

function findInBlock(
  block: PmNode,
  match: Matcher,
  read: Reader,
  options: SearchOptions,
  budget: Budget,
): SearchMatch[] {
  // Every inline object is one character long, here as in the document.
  const written = block.textBetween(0, block.content.size, '', '\ufffc')
  const folded = read(written)
  return match(folded.text, budget)
    .map(({ from, to, groups }) => ({
      ...placeOf(written, folded, from, to),
      groups: groups.map(span => span && folded.text.slice(...span)),
      spans: groups.map(span => {
        const place = span && placeOf(written, folded, ...span)
        return place && ([place.from, place.to] satisfies [number, number])
      }),
    }))
    .filter(areApart)
    .filter(({ from, to }) => !options.format || hasFormat(block, from, to, options.format))
}

/** The runs of text that carry a mark. */
export function formatRuns(doc: PmNode, markName: string): SearchMatch[] {
  const runs: SearchMatch[] = []
  const type = doc.type.schema.marks[markName]
  if (!type) return runs
  doc.descendants((node, pos) => {
    if (!node.isText || !type.isInSet(node.marks)) return
    const last = runs.at(-1)
    if (last?.to === pos) last.to += node.nodeSize
    else runs.push({ from: pos, to: pos + node.nodeSize })
  })
  return runs
}

export function hasFormat(doc: PmNode, from: number, to: number, markName: string): boolean {
  const type = doc.type.schema.marks[markName]
  return Boolean(type && doc.rangeHasMark(from, to, type))
}
