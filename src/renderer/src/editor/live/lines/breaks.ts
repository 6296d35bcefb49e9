// Tracked line breaks that two have made in one line at once. The line bears the mark of its first break, and so it has room for
// one of the two: whose mark was replaced by that of the other gives it to the other break.
import type { EditorView } from '@tiptap/pm/view'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { readBlockRevision } from '../../schema/revisions'
import { holderOf, keyOf, type Lineage, lineageOf } from '../../undo/copies'
import { nodeOf, typeOf } from '../../undo/othersWords'
import { placesOf, send } from './givingLooks'

const MARK = 'trackBlock'

export interface LostBreak {
  /** The line that it ends. */
  line: Y.ID
  mark: string
}

const markOf = (line: Y.Item) => typeOf(line)!._map.get(MARK)

/** The mark of this user in a line, if somebody who had not seen it has replaced it. */
function replacedMark(line: Y.Item, { doc, beforeState }: Y.Transaction): string | null {
  const mark = markOf(line)
  const own = mark?.left
  const isNew = !!mark && mark.id.clock >= (beforeState.get(mark.id.client) ?? 0)
  if (!isNew || own?.id.client !== doc.clientID || Y.compareIDs(mark.origin, own.lastId)) return null
  const [value] = own.content.getContent()
  return readBlockRevision(value)?.kind === 'ins' ? value : null
}

function firstLineIn(item: Y.Item): Y.Item | null {
  if (item.deleted || !typeOf(item)) return null
  if (nodeOf(item)?.isTextblock) return item
  for (let child = typeOf(item)!._start; child; child = child.right) {
    const line = firstLineIn(child)
    if (line) return line
  }
  return null
}

function lineBehind(line: Y.Item): Y.Item | null {
  for (let at: Y.Item | null = line; at; at = holderOf(at))
    for (let next = at.right; next; next = next.right) {
      const found = firstLineIn(next)
      if (found) return found
    }
  return null
}

/** How many letters each line has of the one that was parted: the later the break, the fewer. */
function sizeIn(line: Y.Item, lineage: Lineage): number {
  let size = 0
  for (let item = typeOf(line)?._start; item; item = item.right) {
    if (typeOf(item)) size += sizeIn(item, lineage)
    for (let i = 0; i < item.length; i++)
      size += Number(lineage.hasMoved(Y.createID(item.id.client, item.id.clock + i)))
  }
  return size
}

/** Ask in `afterTransaction`. */
export function lostBreaks(change: Y.Transaction): LostBreak[] {
  const { doc, beforeState, changed } = change
  const isBegun = ({ id }: Y.Item) =>
    id.clock >= (beforeState.get(id.client) ?? 0) || unconfirmedOf(doc).has(id)
  return [...changed].flatMap(([type, keys]) => {
    const line = keys.has(MARK) ? type._item : null
    const mark = line && !line.deleted && replacedMark(line, change)
    if (!mark) return []
    const begun: Y.Item[] = []
    for (let next = lineBehind(line); next && isBegun(next); next = lineBehind(next)) begun.push(next)
    // The last one has the end that the line had at first. They may not stand in order yet.
    const lineage = lineageOf(doc)
    const sizes = new Map(begun.map(each => [each, sizeIn(each, lineage)]))
    const open = begun
      .sort((a, b) => sizes.get(b)! - sizes.get(a)!)
      .slice(0, -1)
      .find(each => !markOf(each) || markOf(each)!.deleted)
    return open ? [{ line: open.id, mark }] : []
  })
}

export function returnBreaks(
  lost: readonly LostBreak[],
  binding: ProsemirrorBinding,
  view: EditorView,
): void {
  const { tr } = view.state
  const places = placesOf(
    lost.map(({ line }) => keyOf(line)),
    binding,
    tr.doc,
  )
  for (const { line, mark } of lost) {
    const pos = places.get(keyOf(line))
    if (pos !== undefined) tr.setNodeAttribute(pos, MARK, mark)
  }
  if (tr.docChanged) send(view, tr, false)
}
