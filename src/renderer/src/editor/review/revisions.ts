// The list of a document's revisions, and moving from one to the next.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { NodeSelection, type Selection, TextSelection } from '@tiptap/pm/state'
import { cached } from '../../../../common/cached'
import { tr as word } from '../../i18n'
import { placesOf } from '../positions/objectPositions'
import { belongsToNext, noteRevisions, readBlockRevision, readFormerLook, SECTION_LABELS } from '../schema'
import { TRACK_SKIP } from '../schema/trackSkip'
import { selectedRanges } from './words'

export type RevisionKind = 'ins' | 'del' | 'format'

export interface Revision {
  kind: RevisionKind
  author: string
  date: string
  from: number
  to: number
  text: string
  /** The earlier look, only for "format". */
  before?: string
  /** A table row, or a rule, break or the like, revised whole; a paragraph whose own look was changed. */
  block?: 'row' | 'leaf' | 'paragraph'
}

export interface Stop {
  from: number
  to: number
}

const KINDS: Record<string, RevisionKind> = { insertion: 'ins', deletion: 'del', formatChange: 'format' }
const LEAF_TEXT: Record<string, string> = {
  horizontalRule: 'خط أفقي',
  pageBreak: 'فاصل صفحات',
  columnBreak: 'فاصل عمود',
  tableOfContents: 'جدول المحتويات',
}
const leafText = ({ type, attrs }: PmNode) =>
  word(LEAF_TEXT[type.name] ?? SECTION_LABELS[attrs.kind] ?? SECTION_LABELS.nextPage)

const inlineText = (node: PmNode) => node.text ?? (node.type.name === 'hardBreak' ? '\n' : '▪')

/** A paragraph mark that is no revision by itself is told with the block after it. */
function marksNext(block: PmNode, next: PmNode | null): boolean {
  const revision = block.isTextblock ? readBlockRevision(block.attrs.trackBlock) : null
  return revision !== null && belongsToNext(revision, next)
}

/** The revised pieces of a top-level block, counted from where it begins. */
const piecesIn = cached((block: PmNode) => {
  const pieces: Revision[] = []
  const visitAll = (parent: PmNode, start: number, hidden: RevisionKind | null) => {
    parent.forEach((child, offset, index) => {
      visit(child, start + offset, hidden, parent.maybeChild(index + 1))
    })
  }
  /** `hidden` is the kind of the row around: what it covers is not listed again. */
  const visit = (node: PmNode, pos: number, hidden: RevisionKind | null, next: PmNode | null) => {
    const to = pos + node.nodeSize
    if (node.isInline) {
      for (const piece of inlinePieces(node, pos)) if (piece.kind !== hidden) pieces.push(piece)
      return
    }
    const revision = readBlockRevision(node.attrs.trackBlock)
    let within = hidden
    if (revision && node.type.spec.tableRole === 'row') {
      pieces.push({ ...revision, from: pos, to, text: node.textContent, block: 'row' })
      within = revision.kind
    } else if (revision && node.isLeaf) {
      pieces.push({ ...revision, from: pos, to, text: leafText(node), block: 'leaf' })
    }
    visitAll(node, pos + 1, within)
    const former = readFormerLook(node.attrs.formerLook)
    if (former) {
      const { author, date } = former
      pieces.push({ kind: 'format', author, date, from: to - 1, to, text: '', block: 'paragraph' })
    }
    if (revision && node.isTextblock && revision.kind !== hidden && !marksNext(node, next)) {
      pieces.push({ ...revision, from: to - 1, to, text: '\n' })
    }
  }
  visit(block, 0, null, null)
  return pieces
})

/** All revisions in order; pieces of one kind by one author that touch each other make one. */
export const collectRevisions = cached((doc: PmNode): readonly Revision[] => {
  const revisions: Revision[] = []
  const open = new Map<string, Revision>()
  doc.forEach((block, start, index) => {
    const pieces = piecesIn(block)
    for (const own of marksNext(block, doc.maybeChild(index + 1)) ? pieces.slice(0, -1) : pieces) {
      const piece = { ...own, from: start + own.from, to: start + own.to }
      const key = `${piece.kind} ${piece.author}`
      const last = piece.block ? undefined : open.get(key)
      if (last && piece.from <= last.to + 1 && piece.before === last.before) {
        last.text += blankBetween(doc, last.to, piece.from) + piece.text
        last.to = Math.max(last.to, piece.to)
        continue
      }
      revisions.push(piece)
      if (!piece.block) open.set(key, piece)
    }
  })
  return revisions.sort((a, b) => a.from - b.from)
})

/** The one between two new words may have stood there before. */
function blankBetween(doc: PmNode, from: number, to: number): string {
  const node = from < to ? doc.nodeAt(from) : null
  const isRevised = node?.marks.some(({ type: { name } }) => name === 'insertion' || name === 'deletion')
  return node?.isText && !isRevised && doc.textBetween(from, to) === ' ' ? ' ' : ''
}

function inlinePieces(node: PmNode, from: number): Revision[] {
  return node.marks.flatMap(({ type, attrs: { author, date, before } }) => {
    const kind = KINDS[type.name]
    if (!kind) return []
    const piece = { kind, author, date, from, to: from + node.nodeSize, text: inlineText(node) }
    return [kind === 'format' ? { ...piece, before } : piece]
  })
}

export const hasRevisions = (doc: PmNode): boolean => collectRevisions(doc).length > 0

/** Those that the document's file tracks in its notes, which show none. */
export const hasOpenNotes = (doc: PmNode): boolean =>
  placesOf(doc, 'noteRef').some(({ node }) => noteRevisions(node.attrs.content) === 'open')

/** Under the caret, or overlapping the selection. A changed look is that of its whole paragraph, around what else was changed there. */
export function revisionsAtSelection({ state }: Editor): Revision[] {
  const { from, empty } = state.selection
  const ranges = selectedRanges(state.selection)
  const all = collectRevisions(state.doc)
  const holding = (startOf: (revision: Revision) => number) =>
    all.filter(revision => startOf(revision) <= from && from <= revision.to)
  const wholeFrom = ({ block, from }: Revision) =>
    block === 'paragraph' ? state.doc.resolve(from).start() : from
  if (!empty) {
    return all.filter(revision =>
      ranges.some(range => wholeFrom(revision) < range.to && revision.to > range.from),
    )
  }
  const innermost = holding(({ from }) => from)
  return innermost.length ? innermost : holding(wholeFrom)
}

export const reviewStops = (doc: PmNode): Stop[] =>
  collectRevisions(doc).map(({ from, to }) => ({ from, to }))

/** A rule or break is selected itself: no caret stands in it. */
function selectionOf(doc: PmNode, { from, to }: Stop): Selection {
  const [$from, $to] = [from, to].map(pos => doc.resolve(Math.min(pos, doc.content.size)))
  const { nodeAfter } = $from
  const isLeaf = nodeAfter?.isBlock && nodeAfter.isLeaf && $to.pos === $from.pos + 1
  return isLeaf ? new NodeSelection($from) : TextSelection.between($from, $to)
}

/** Selects the next stop, or the one before, going round at the ends. */
export function goToStop(editor: Editor, stops: readonly Stop[], forward: boolean): boolean {
  if (!stops.length) return false
  const { state, view } = editor
  const { doc, selection, tr } = state
  // In an empty line the selection of a stop is a caret, with the stop's end behind it.
  const next = forward
    ? (stops.find(stop => stop.from >= selection.to && !selectionOf(doc, stop).eq(selection)) ?? stops[0])
    : (stops.findLast(stop => stop.to <= selection.from) ?? stops.at(-1)!)
  view.dispatch(tr.setSelection(selectionOf(doc, next)).setMeta(TRACK_SKIP, true).scrollIntoView())
  view.focus()
  return true
}
