// Text keeps its columns wherever breaks and text go. A break holds the columns of what stands before it, and the settings
// those of the last section: so whoever takes a break away, or puts text before one, would change pages that he never
// touched. Every edit passes here on its way into the document, and gets the breaks that it lacks.
//
// Text that is put in brings its columns along if it holds a break, or is a whole section of several columns. All other
// text takes those of its new place.
import { type Editor, Extension } from '@tiptap/core'
import { type Node as PmNode, Slice } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { sameEnds } from '../../../../common/matches'
import { isFromSync, mappingOf } from '../positions'
import { type Place, placesOf } from '../positions/objectPositions'
import type { BlockRevision } from '../schema'
import { MOVED_BLOCKS, type MovedBlocks } from '../schema/movedBlocks'
import { TRACK_SKIP } from '../schema/trackSkip'
import { cleanColumns, type DocLayout } from './model'

/** Transaction metadata: the columns of text are what this edit changes. */
export const SETS_COLUMNS = 'setsColumns'

/** As a break holds them, in one spelling. */
const asText = (columns: unknown) => JSON.stringify(cleanColumns(columns))

const isSectionBreak = (node: PmNode | null | undefined) => node?.type.name === 'sectionBreak'

export const topLevelBreaks = (doc: PmNode): Place[] =>
  placesOf(doc, 'sectionBreak').filter(({ node, parent }) => node === parent)

/** The break that ends the section of a position; none in the last section. */
export const holderOf = (doc: PmNode, pos: number): Place | undefined =>
  topLevelBreaks(doc).find(place => place.pos >= pos)

function touchesBreaks({ before, doc }: Transaction): boolean {
  const { head, tail } = sameEnds(before.children, doc.children)
  return [before, doc].some(({ children }) =>
    children.slice(head, children.length - tail).some(isSectionBreak),
  )
}

/** Whether nothing but empty lines stands there. */
const isBare = (doc: PmNode, from: number, to: number) => {
  let isEmpty = true
  if (from < to)
    doc.nodesBetween(from, to, node => {
      isEmpty &&= !node.isLeaf
      return isEmpty
    })
  return isEmpty
}

/** The columns that the end of a stretch takes along; none where it goes by its new place. `last` are those of the settings. */
export function columnsTaken(doc: PmNode, from: number, to: number, last: unknown): string | undefined {
  const breaks = topLevelBreaks(doc)
  const start = breaks.findLast(({ pos }) => pos < to)
  const begin = start ? start.pos + 1 : 0
  if (isBare(doc, Math.max(begin, from), to)) return undefined // it ends with a break, which tells them
  const holder = breaks.find(({ pos }) => pos >= to)
  const columns = cleanColumns(holder ? holder.node.attrs.columns : last)
  const isWhole = isBare(doc, begin, from) && isBare(doc, to, holder?.pos ?? doc.content.size)
  return begin > from || (isWhole && columns.count > 1) ? JSON.stringify(columns) : undefined
}

/**
 * Whether a stretch ends with a break that is needed where it stands: it ends the section of text before, too. What begins a
 * page behind it goes on doing so, and nothing else does where the stretch goes.
 */
function leavesBreak(doc: PmNode, from: number, to: number, last: unknown): boolean {
  const breaks = topLevelBreaks(doc)
  const index = breaks.findLastIndex(({ pos }) => pos < to)
  const { pos, node } = breaks[index] ?? { pos: -1 }
  if (!node || pos < from || !isBare(doc, pos + 1, to)) return false
  const begin = index ? breaks[index - 1].pos + 1 : 0
  const after = breaks[index + 1]?.node.attrs.columns ?? last
  return !isBare(doc, begin, from) && asText(after) !== asText(node.attrs.columns)
}

/** All that such a break goes on telling where it stays: the section's page setup, and that the next one begins a page. */
const LEFT_BEHIND = { kind: 'continuous', setup: null }

function withoutPageEnd(slice: Slice): Slice {
  const { content, openStart, openEnd } = slice
  const index = content.content.findLastIndex(isSectionBreak)
  if (index < 0) return slice
  const { type, attrs } = content.child(index)
  return new Slice(content.replaceChild(index, type.create({ ...attrs, ...LEFT_BEHIND })), openStart, openEnd)
}

interface Block {
  node: PmNode
  pos: number
  /** Where the block stood from which it comes, in the document before; undefined for what is new. */
  was?: { start: number; end: number }
  /** Of text that stood here before, or brings its own; undefined where it goes by its place. */
  columns?: string
}

/** The blocks after an edit, with the columns that each of them had. */
function blocksAfter(tr: Transaction, { last, taken }: Pick<Edit, 'last' | 'taken'>): Block[] {
  const { before, doc } = tr
  const back = mappingOf(tr).invert()
  const columnsBefore = (pos: number) => asText(holderOf(before, pos)?.node.attrs.columns ?? last)
  const blocks = doc.children.map((node): Block => ({ node, pos: 0 }))
  doc.forEach((node, pos, index) => {
    const block = blocks[index]
    block.pos = pos
    const opening = back.mapResult(pos, 1)
    const [from, to] = [back.map(pos + 1, 1), back.map(pos + node.nodeSize - 1, -1)]
    const isNew = node.content.size ? from >= to : opening.deletedAfter
    if (!isNew) {
      const $place = before.resolve(node.content.size ? from : opening.pos)
      const start = $place.depth ? $place.before(1) : $place.pos
      block.was = { start, end: start + (before.nodeAt(start)?.nodeSize ?? 0) }
      block.columns = columnsBefore(start)
    } else if (!opening.deletedAfter) block.columns = columnsBefore(opening.pos) // other words in the same line
  })
  let brought = taken
  let isEnd = true // the empty line that new text ends with belongs to what follows
  for (const block of blocks.toReversed()) {
    const { node, was } = block
    if (was || isSectionBreak(node)) {
      brought = was ? taken : asText(node.attrs.columns)
      isEnd = !!was
    } else if (node.content.size || node.isLeaf || !isEnd) {
      block.columns = brought ?? block.columns
      isEnd = false
    }
  }
  return blocks
}

interface Edit {
  /** The columns of the settings. */
  last: string
  /** Those that the end of new text brings along. */
  taken?: string
  /** New text is from elsewhere, and its breaks with it. */
  isPut: boolean
  /** The last break of what is moved is needed where it stood: `leavesBreak`. */
  leavesBreak: boolean
  /** For breaks that are added while changes are tracked. */
  revision: string | null
}

/** Adds to an edit what keeps the columns of all text that it doesn't concern, and of what it puts in. */
function keepColumns(tr: Transaction, edit: Edit): void {
  const { last, isPut, revision } = edit
  const { storedMarks, storedMarksSet, before } = tr
  const mapping = mappingOf(tr)
  const { length } = tr.steps
  const blocks = blocksAfter(tr, edit)
  const staying = new Set(blocks.map(({ node, was }) => (isSectionBreak(node) ? was?.start : undefined)))
  const { sectionBreak } = before.type.schema.nodes

  /** That which ended the section, if it has gone. What follows begins as it did, unless somebody deleted just that break. */
  const missingBreak = ({ was }: Block, next: Block | undefined, columns: string) => {
    const holder = was && holderOf(before, was.start)
    const own = holder && !staying.has(holder.pos) ? holder.node.attrs : { columns }
    const begun = next?.was && before.resolve(next.was.start).nodeBefore
    const place = next?.was ? next.was.start - 1 : 0
    const isKept = isSectionBreak(begun) && !staying.has(place) && was?.end !== place
    const kind = isKept ? begun!.attrs.kind : 'continuous'
    return sectionBreak.create({ ...own, kind, trackBlock: revision })
  }

  /** Whether it parted different columns, or came along with text, and now parts nothing. */
  const isNeedless = ({ node, was }: Block, { kind, setup }: Record<string, unknown>) => {
    if (kind !== 'continuous' || setup) return false
    if (!was) return isPut
    const after = holderOf(before, was.end)?.node.attrs.columns ?? last
    return !revision && asText(after) !== asText(node.attrs.columns)
  }

  const leftBehind = edit.leavesBreak && blocks.findLast(({ node, was }) => isSectionBreak(node) && !was)
  let wanted = last
  for (const [index, block] of [...blocks.entries()].reverse()) {
    const { node, pos } = block
    const end = pos + node.nodeSize
    if (isSectionBreak(node)) {
      const above = blocks[index - 1]
      const own = asText(node.attrs.columns)
      const columns = (above && !isSectionBreak(above.node) && above.columns) || own
      const attrs = { ...node.attrs, ...(block === leftBehind && LEFT_BEHIND) }
      if (columns === wanted && isNeedless(block, attrs)) tr.delete(pos, end)
      else if (columns !== own) tr.setNodeMarkup(pos, null, { ...attrs, columns })
      else if (block === leftBehind) tr.setNodeMarkup(pos, null, attrs)
      wanted = columns
    } else {
      const { columns = wanted } = block
      if (columns !== wanted) tr.insert(end, missingBreak(block, blocks[index + 1], columns))
      wanted = columns
    }
  }
  if (mapping !== tr.mapping) for (const map of tr.mapping.maps.slice(length)) mapping.appendMap(map)
  if (storedMarksSet && tr.steps.length > length) tr.setStoredMarks(storedMarks)
}

interface KeptColumnsStorage {
  /** Of the text that is put in just now. */
  taken: { columns?: string } | null
}

declare module '@tiptap/core' {
  interface Storage {
    keptColumns: KeptColumnsStorage
  }
}

/** What `put` puts in is from elsewhere; its end brings `columns` along, if there are any. */
export function bringingColumns<T>({ storage }: Editor, columns: string | undefined, put: () => T): T {
  if (!storage.keptColumns) return put()
  storage.keptColumns.taken = { columns }
  try {
    return put()
  } finally {
    storage.keptColumns.taken = null
  }
}

interface KeptColumnsOptions {
  getLayout: () => Pick<DocLayout, 'columns'>
  /** Somebody deleted a break alone that parts text in different columns. */
  onBreakLeft: () => void
}

export const KeptColumns = Extension.create<KeptColumnsOptions, KeptColumnsStorage>({
  name: 'keptColumns',
  priority: 50, // after tracking, which leaves deleted breaks where they are
  addOptions: () => ({
    getLayout: () => {
      throw new Error('getLayout is required')
    },
    onBreakLeft: () => undefined,
  }),
  addStorage: () => ({ taken: null }),
  onBeforeCreate() {
    const { editor, storage, options } = this
    const clipboard = editor.storage.documentClipboard
    if (!clipboard) return
    const { write, read } = clipboard
    clipboard.write = (slice, state) => {
      const { doc, selection } = state
      const stretch = [doc, selection.from, selection.to, options.getLayout().columns] as const
      const columns = columnsTaken(...stretch)
      const json = write(leavesBreak(...stretch) ? withoutPageEnd(slice) : slice, state)
      return columns ? JSON.stringify({ ...JSON.parse(json), columns }) : json
    }
    clipboard.read = json => {
      const taken = { columns: columnsIn(json) }
      storage.taken = taken
      // It is pasted at once, or not at all.
      queueMicrotask(() => {
        if (storage.taken === taken) storage.taken = null
      })
      return read(json)
    }
  },
  dispatchTransaction({ transaction: tr, next }) {
    const { editor, storage, options } = this
    if (!tr.docChanged || isFromSync(tr) || editor.isCapturingTransaction || tr.getMeta(SETS_COLUMNS)) {
      next(tr)
      return
    }
    const { columns } = options.getLayout()
    const moved: MovedBlocks | undefined = tr.getMeta(MOVED_BLOCKS)
    const isDropped = tr.getMeta('uiEvent') === 'drop' && !!editor.view.dragging
    const stretch = moved ?? (isDropped ? editor.state.selection : undefined)
    let taken = storage.taken?.columns
    if (moved?.isChapter) taken = asText(holderOf(tr.before, moved.to - 1)?.node.attrs.columns ?? columns)
    else if (stretch) taken = columnsTaken(tr.before, stretch.from, stretch.to, columns)
    if (taken || touchesBreaks(tr)) {
      const isPut = !!stretch || !!storage.taken || tr.getMeta('uiEvent') === 'paste'
      const { enabled, author } = editor.storage.trackChanges ?? {}
      const date = `${new Date().toISOString().slice(0, 16)}:00Z`
      const revision: BlockRevision | null =
        enabled && !tr.getMeta(TRACK_SKIP) ? { kind: 'ins', author, date } : null
      keepColumns(tr, {
        last: asText(columns),
        taken,
        isPut,
        leavesBreak: !!stretch && leavesBreak(tr.before, stretch.from, stretch.to, columns),
        revision: revision && JSON.stringify(revision),
      })
      if (tr.doc.eq(tr.before)) options.onBreakLeft()
    }
    next(tr)
  },
})

/** Any page can write such a text. */
function columnsIn(json: string): string | undefined {
  if (!json.includes('"columns":')) return undefined
  try {
    const { columns } = JSON.parse(json)
    return typeof columns === 'string' ? asText(columns) : undefined
  } catch {
    return undefined // whoever reads the content says so
  }
}
