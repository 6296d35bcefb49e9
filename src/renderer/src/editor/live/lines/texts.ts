// Every line of the shared document has a text from its first moment on, so that two who begin to write in an empty line
// write into the same one. The binding gives a line its text only with the first letter.
import type { Node as PmNode, Schema } from '@tiptap/pm/model'
import * as Y from 'yjs'
import { writeCommon } from '../../../lib/yjs'

/** Before the first letter is written into a line of an earlier version of the program. */
export function giveOldLineText(fragment: Y.XmlFragment, before: PmNode | undefined, after: PmNode): void {
  const at = before?.content.findDiffStart(after.content)
  if (typeof at !== 'number') return
  const $at = before!.resolve(at)
  // Whoever pastes several lines there may change how the line itself is tracked.
  const $place = $at.nodeAfter?.isTextblock ? before!.resolve(at + 1) : $at
  if (!$place.parent.isTextblock || $place.parent.childCount) return
  let line: unknown = fragment
  for (let depth = 0; depth < $place.depth; depth++)
    line = line instanceof Y.XmlFragment ? line.get($place.index(depth)) : null
  if (!(line instanceof Y.XmlElement) || line.nodeName !== $place.parent.type.name) return
  if (line._start || !line._item || !fragment.doc) return // emptied lines have kept their text
  const { client, clock } = line._item.id
  const made = line
  writeCommon(fragment.doc, `${client}.${clock}`, () => made.insert(0, [new Y.XmlText()]))
}

/** After an edit: the empty lines that it made. */
export function giveNewLinesTexts({ doc, beforeState }: Y.Transaction, { nodes }: Schema): void {
  const structs = doc.store.clients.get(doc.clientID)
  const start = beforeState.get(doc.clientID) ?? 0
  if (!structs || Y.getState(doc.store, doc.clientID) === start) return
  const lines: Y.XmlElement[] = []
  for (let i = structs.length - 1; i >= 0 && structs[i].id.clock >= start; i--) {
    const struct = structs[i]
    const line = struct instanceof Y.Item && struct.content instanceof Y.ContentType && struct.content.type
    if (struct.deleted || !(line instanceof Y.XmlElement) || line._start) continue
    if (nodes[line.nodeName]?.isTextblock) lines.push(line)
  }
  for (const line of lines) line.insert(0, [new Y.XmlText()])
}

const lettersOf = (text: Y.XmlText, isAsked: (item: Y.Item) => boolean): { char: string; id: Y.ID }[] => {
  const letters: { char: string; id: Y.ID }[] = []
  for (let item = text._start; item; item = item.right)
    if (item.content instanceof Y.ContentString && isAsked(item))
      for (const [i, char] of item.content.str.split('').entries())
        letters.push({ char, id: Y.createID(item.id.client, item.id.clock + i) })
  return letters
}

/**
 * Where a line has come to have two texts, the binding writes the letters of the second one behind those of the first, and takes it away.
 * Answers the letters, each with what it is by now. Ask in `afterTransaction`.
 */
export function joinedTexts(change: Y.Transaction): [Y.ID, Y.ID][] {
  const joined: [Y.ID, Y.ID][] = []
  if (!change.local || change.origin || !change.deleteSet.clients.size) return joined
  Y.iterateDeletedStructs(change, change.deleteSet, item => {
    const type = item instanceof Y.Item && item.content instanceof Y.ContentType && item.content.type
    if (!(type instanceof Y.XmlText)) return
    let first = (item as Y.Item).left
    while (first?.deleted) first = first.left
    const text = first?.content instanceof Y.ContentType && first.content.type
    if (!(text instanceof Y.XmlText)) return
    const old = lettersOf(type, ({ id }) => Y.isDeleted(change.deleteSet, id))
    const made = old.length ? lettersOf(text, ({ deleted }) => !deleted).slice(-old.length) : []
    if (made.map(({ char }) => char).join('') !== old.map(({ char }) => char).join('')) return
    joined.push(...old.map(({ id }, i): [Y.ID, Y.ID] => [id, made[i].id]))
  })
  return joined
}
