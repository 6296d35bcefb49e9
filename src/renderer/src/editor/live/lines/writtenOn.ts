// A line that somebody else has struck out whole, or moved while changes are tracked, and in which this user writes on, stays a
// line: once the change is accepted, its end would join his words with the line below, be that a heading.
import type { Mark, Node as PmNode } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { type ProsemirrorBinding, ySyncPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { isFromSync } from '../../positions'
import { type MovedLine, movedLines, partedLines } from '../../review/movedLines'
import { isDeleted, readBlockRevision } from '../../schema/revisions'
import { keyOf, lineageOf } from '../../undo/copies'
import { otherHalfTest } from '../../undo/halves'
import { typeOf } from '../../undo/othersWords'
import { placesOf, send } from './givingLooks'
import { readRuns } from './runs'

const MARK = 'trackBlock'

/** The pieces that stand behind struck ones in a line whose end is struck, by their places in it; none where it has others. */
function standingIn(line: PmNode): [from: number, to: number][] {
  if (readBlockRevision(line.attrs[MARK])?.kind !== 'del' || !line.firstChild || !isDeleted(line.firstChild))
    return []
  const standing: [number, number][] = []
  line.forEach((piece, offset) => {
    if (!isDeleted(piece)) standing.push([offset, offset + piece.nodeSize])
  })
  return standing
}

function lineAt(binding: ProsemirrorBinding, doc: PmNode, pos: number): Y.Item | undefined {
  let line: Y.Item | undefined
  readRuns(
    binding,
    doc,
    (_block, from, to) => from <= pos && to > pos,
    (item, at) => {
      if (at === pos) line ??= item
    },
  )
  return line
}

/** Whether others have struck the end of a line, and have not moved it. */
function isStruckElsewhere(binding: ProsemirrorBinding, doc: PmNode, pos: number): boolean {
  const line = lineAt(binding, doc, pos)
  const mark = line && typeOf(line)?._map.get(MARK)
  return (
    !!mark &&
    mark.id.client !== binding.doc.clientID &&
    !otherHalfTest(binding.doc, lineageOf(binding.doc))(line.id) &&
    !isMoved(doc, pos, 'struck')
  )
}

/** Whether it is the new one of a moved line, or the old one, or a part of that. */
const isMoved = (doc: PmNode, pos: number, half: keyof MovedLine) =>
  movedLines(doc).some(line => line[half].pos === pos) ||
  partedLines(doc, half).some(parts => parts.some(part => part.pos === pos))

/** Whether others have inserted words of a line that bear this mark. */
function isInsertedElsewhere(binding: ProsemirrorBinding, doc: PmNode, pos: number, inserted: Mark): boolean {
  const lineage = lineageOf(binding.doc)
  let isElsewhere = false
  readRuns(
    binding,
    doc,
    (_block, from, to) => from <= pos && to > pos,
    ({ id }, at) => {
      if (
        at <= pos ||
        at >= pos + doc.nodeAt(pos)!.nodeSize - 1 ||
        !inserted.isInSet(doc.nodeAt(at)?.marks ?? [])
      )
        return
      isElsewhere ||= lineage.rootOf(id).client !== binding.doc.clientID
    },
  )
  return isElsewhere
}

/** As soon as he types there. `isTracking` tells whether that is an insertion of his own. */
export const keepLineWrittenOn = (isTracking: () => boolean) =>
  new Plugin({
    appendTransaction(transactions, _before, state) {
      if (!transactions.some(each => each.docChanged) || transactions.some(isFromSync)) return null
      const { $head, empty } = state.selection
      if (!empty || !$head.parent.isTextblock) return null
      const binding: ProsemirrorBinding | undefined = ySyncPluginKey.getState(state)?.binding
      const line = $head.before()
      const standing = standingIn($head.parent)
      if (standing.length === 1 && standing[0][1] === $head.parentOffset)
        return binding && isStruckElsewhere(binding, state.doc, line)
          ? state.tr.setNodeAttribute(line, MARK, null)
          : null
      // What he writes between words that somebody else has moved is no part of the move.
      const typed = isTracking() ? 0 : state.doc.content.size - transactions[0].before.content.size
      const inserted = state.schema.marks.insertion.isInSet($head.nodeBefore?.marks ?? [])
      if (typed <= 0 || typed > $head.parentOffset || !inserted) return null
      const { before } = transactions[0]
      return binding &&
        isMoved(before, line, 'inserted') &&
        isInsertedElsewhere(binding, before, line, inserted)
        ? state.tr.removeMark($head.pos - typed, $head.pos, inserted).removeStoredMark(inserted)
        : null
    },
  })

/** The lines whose ends a change has struck or restored. Ask in `afterTransaction`. */
export const changedEnds = ({ changed }: Y.Transaction): string[] =>
  [...changed].flatMap(([{ _item: line }, keys]) =>
    keys.has(MARK) && line && !line.deleted ? [keyOf(line.id)] : [],
  )

/** Where he had written in them before he heard of it. */
export function keepLinesWrittenOn(names: readonly string[], binding: ProsemirrorBinding, view: EditorView) {
  const { tr } = view.state
  const unconfirmed = unconfirmedOf(binding.doc)
  const lineage = lineageOf(binding.doc)
  const isMovedLine = names.length ? otherHalfTest(binding.doc, lineage) : () => false
  for (const [name, pos] of placesOf(names, binding, tr.doc)) {
    const [client, clock] = name.split('.').map(Number)
    if (isMovedLine(Y.createID(client, clock))) continue // his words go along
    const standing = standingIn(tr.doc.nodeAt(pos)!).map(([from, to]) => [pos + 1 + from, pos + 1 + to])
    let isOwn = standing.length > 0
    readRuns(
      binding,
      tr.doc,
      (_block, from, to) => from <= pos && to > pos,
      ({ id, length }, at) => {
        for (let i = 0; i < length; i++)
          if (standing.some(([from, to]) => at + i >= from && at + i < to))
            isOwn &&= unconfirmed.has(lineage.rootOf(Y.createID(id.client, id.clock + i))) // not what he has only joined to it
      },
    )
    if (isOwn) tr.setNodeAttribute(pos, MARK, null)
  }
  if (tr.docChanged) send(view, tr, false)
}
