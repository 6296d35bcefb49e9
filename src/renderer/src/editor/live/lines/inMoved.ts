// Somebody else has moved lines while changes are tracked, and this user had deleted letters of the old ones, or given them looks, without
// having heard of it. That is done to their copies too: the one half of a moved line says what the other does.
import type { Mark } from '@tiptap/pm/model'
import { Mapping } from '@tiptap/pm/transform'
import type { EditorView } from '@tiptap/pm/view'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { type Changes, joinInto, keptChange, rangesOf } from '../../../lib/undo'
import { keyOf } from '../../undo/copies'
import { looksOf } from '../../undo/looks'
import { changed, giveMarks, send } from './givingLooks'
import { Halves, type MovedLines } from './strayInMoved'

/** The copies of what he had deleted go with the step by which he did it. */
function deleteInMoved(
  moved: MovedLines,
  binding: ProsemirrorBinding,
  view: EditorView,
  manager: Y.UndoManager | undefined,
): void {
  const { doc: ydoc } = binding
  const { rows, lineage, indexOf } = new Halves(moved, binding)
  const steps = manager ? [...manager.undoStack, ...manager.redoStack] : []
  const going = new Map<(typeof steps)[number] | undefined, number[]>()
  for (const [name, copy] of moved.copies) {
    if (!moved.lines.has(name)) continue
    const index = indexOf(copy)
    const [client, clock] = name.split('.').map(Number)
    const old = Y.createID(client, clock)
    if (index === undefined || rows[index].char === undefined || lineage.heirOf(old) || !moved.isGone(old))
      continue
    const step = steps.find(({ deletions }) => Y.isDeleted(deletions, old))
    going.set(step, [...(going.get(step) ?? []), rows[index].pos])
  }
  const mapping = new Mapping()
  for (const [step, places] of going) {
    const { tr } = view.state
    for (const pos of places.sort((a, b) => b - a)) {
      const at = mapping.map(pos)
      tr.delete(at, at + 1)
    }
    const made: Changes[] = []
    const note = (each: Y.Transaction) => void made.push(keptChange(each))
    ydoc.on('afterTransaction', note)
    send(view, tr, false)
    ydoc.off('afterTransaction', note)
    mapping.appendMapping(tr.mapping)
    if (step)
      joinInto(
        step,
        made.map(each => ({ ...each, meta: new Map() })),
      )
  }
}

/** The copies get the looks that the old letters had got. */
function giveLooks(
  moved: MovedLines,
  binding: ProsemirrorBinding,
  view: EditorView,
  manager: Y.UndoManager | undefined,
): void {
  const { tr, schema } = view.state
  const halves = new Halves(moved, binding)
  const undone = manager?.redoStack.flatMap(looksOf) ?? []
  const notes = moved.looks
    .filter(note => note.mark && !undone.includes(note))
    .map(note => ({
      note,
      letters: rangesOf(
        note.letters.map(([client, clock, length]) => ({ id: Y.createID(client, clock), length })),
      ),
    }))
  const wanted = new Map<string, (marks: readonly Mark[]) => readonly Mark[]>()
  const places = new Map<string, number>()
  let isIn = false
  for (const row of halves.rows) {
    const { id, char } = row
    const copy = halves.copyOf(row)
    if (char === undefined) isIn = !!copy
    if (char === undefined || !copy || !isIn) continue
    const own = notes.filter(({ letters }) => Y.isDeleted(letters, id))
    if (!own.length) continue
    places.set(keyOf(copy.id), copy.pos)
    wanted.set(keyOf(copy.id), marks => own.reduce((all, { note }) => changed(schema, note, all), marks))
  }
  giveMarks(tr, wanted, places)
  if (tr.docChanged) send(view, tr, false)
}

export function doInMoved(
  moved: MovedLines,
  binding: ProsemirrorBinding,
  view: EditorView,
  manager: Y.UndoManager | undefined,
): void {
  deleteInMoved(moved, binding, view, manager)
  giveLooks(moved, binding, view, manager)
}
