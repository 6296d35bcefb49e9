// Generated tables: the description that every row of a table carries, and the rows of each kind.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { NodeJson } from '../../schema'
import type { CitationSource } from './sources'

export type TableKind = 'figures' | 'index' | 'authorities' | 'bibliography' | 'manualToc'
export type Leader = 'dot' | 'dash' | 'line' | 'none'

interface FiguresSpec {
  kind: 'figures'
  label: string
  showPages: boolean
  leader: Leader
  withLabel: boolean
}
interface IndexSpec {
  kind: 'index'
  runIn: boolean
  columns: number
  rightAlign: boolean
  leader: Leader
  letters: boolean
}
interface AuthoritiesSpec {
  kind: 'authorities'
  category: number // 0 for all of them
  passim: boolean
  headings: boolean
  leader: Leader
}
interface BibliographySpec {
  kind: 'bibliography'
  title: string
  /** The tags of works that it lists though nothing cites them, with blanks between. */
  uncited?: string
}
interface ManualTocSpec {
  kind: 'manualToc'
}
export type GeneratedTableSpec = {
  id: string
  /** A sign for what the document had for it when it was last made (`following.ts`); empty in one that never follows. */
  made?: string
} & (FiguresSpec | IndexSpec | AuthoritiesSpec | BibliographySpec | ManualTocSpec)
export type SpecOf<K extends TableKind> = Extract<GeneratedTableSpec, { kind: K }>

/** What tables are made from. */
export interface TableInput {
  doc: PmNode
  /** The printed page of a position. */
  pageOf: (pos: number) => number
  style: string
  sources: readonly CitationSource[]
  cited: readonly string[]
}

/** Numbered from 1 in this order. */
export const AUTHORITY_CATEGORIES = [
  'قضايا',
  'قوانين',
  'مراجع أخرى',
  'قواعد',
  'دراسات',
  'لوائح',
  'أحكام دستورية',
]

/** The caption labels that every user has. */
export const DEFAULT_LABELS = ['شكل', 'جدول', 'معادلة']

export const newTableId = (): string => crypto.randomUUID().slice(0, 8)

const LEADERS: Leader[] = ['dot', 'dash', 'line', 'none']

/** What a description holds of each kind; a value of another sort gives way to the one here. */
const STANDARD: { [K in TableKind]: Omit<SpecOf<K>, 'id' | 'kind'> } = {
  figures: { label: '', showPages: true, leader: 'dot', withLabel: true },
  index: { runIn: false, columns: 2, rightAlign: false, leader: 'dot', letters: false },
  authorities: { category: 0, passim: true, headings: true, leader: 'dot' },
  bibliography: { title: '' },
  manualToc: {},
}

/** The description in a block's attributes; null when the block is no row of a table. */
export function tableSpecOf(attrs: Record<string, any>): GeneratedTableSpec | null {
  if (typeof attrs.gen !== 'string') return null
  try {
    return cleanSpec(JSON.parse(attrs.gen))
  } catch {
    return null // damaged: an ordinary paragraph
  }
}

function cleanSpec(given: any): GeneratedTableSpec | null {
  if (typeof given?.id !== 'string' || !Object.hasOwn(STANDARD, given.kind)) return null
  const fields = Object.entries(STANDARD[given.kind as TableKind]).map(([key, standard]) => {
    const fits = typeof given[key] === typeof standard && (key !== 'leader' || LEADERS.includes(given[key]))
    return [key, fits ? given[key] : standard]
  })
  const made = typeof given.made === 'string' && { made: given.made }
  const uncited = typeof given.uncited === 'string' && { uncited: given.uncited }
  return { id: given.id, ...made, kind: given.kind, ...Object.fromEntries(fields), ...uncited }
}

export type Run = { text: string; bold?: boolean; italic?: boolean }

export const plain = (text: string): Run => ({ text })

/** A paragraph of a table; what it holds beyond runs is given as nodes. */
export function row(gen: string, content: (Run | NodeJson)[], attrs: Record<string, any> = {}): NodeJson {
  return {
    type: 'paragraph',
    attrs: { gen, spaceAfter: 2, ...attrs },
    content: content
      .map(piece => ('type' in piece ? piece : textNode(piece)))
      .filter(node => node.text !== ''),
  }
}

function textNode({ text, bold, italic }: Run): NodeJson {
  const marks = [bold && { type: 'bold' }, italic && { type: 'italic' }].filter(mark => !!mark)
  return marks.length ? { type: 'text', text, marks } : { type: 'text', text }
}

/** Words, a stretch up to the line's end, and the pages there. */
export function leaderRow(
  gen: string,
  words: string,
  pages: Run[],
  leader: Leader,
  attrs: Record<string, any> = {},
): NodeJson {
  return row(gen, [plain(words || ' '), { type: 'leaderTab', attrs: { leader } }, ...pages], attrs)
}

export function titleRow(gen: string, title: string): NodeJson {
  return { type: 'heading', attrs: { gen, level: 1 }, content: [{ type: 'text', text: title }] }
}
