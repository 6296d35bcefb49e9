// Somebody else has moved lines while changes are tracked, and this user had deleted letters of the old ones, or given them looks, without
// having heard of it. That is done to their copies too: the one half of a moved line says what the other does.
import type { Mark } from '@tiptap/pm/model'
import { Mapping } from '@tiptap/pm/transform'
import type { EditorView } from '@tiptap/pm/view'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { type Changes, joinInto, keptChange, rangesOf, type Step } from '../../../lib/undo'
import { readBlockRevision } from '../../schema/revisions'
import { addLetter, keyOf, lineageOf, logSpans, RANKS, type Span } from '../../undo/copies'
import { sameChangeTest } from '../../undo/decisions'
import { struckIn, touchesMoved } from '../../undo/halves'
import { type IdRange, type LookNote, looksOf } from '../../undo/looks'
import { lettersIn } from '../../undo/told'
import { carryOut } from './carry'
import { changed, giveMarks, placesOf, send } from './givingLooks'
import { strikeOldLines } from './oldLines'
import type { Standing } from './runs'
import { allMoved, Halves, type Moved, type MovedLines, strayInMoved } from './strayInMoved'

/** The origin of what only tells others of an edit. */
const TELLING = 'telling'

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
    if (index === undefined || rows[index].char === undefined || lineage.heirOf(old)) continue
    // He may have written the letter anew before, by an undo or an Enter: what he has deleted then is the last one.
    const family = [...lineage.familyOf(old)].reverse()
    if (!family.some(moved.isGone)) continue
    const last = family.find(id => steps.some(({ deletions }) => Y.isDeleted(deletions, id)))
    const step = last && steps.find(({ deletions }) => Y.isDeleted(deletions, last))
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
    // Their writer may have parted or lifted the line since, and so have written it anew.
    .map(note => ({ note, isOn: sameChangeTest(note.letters, halves.lineage) }))
  const movers = new Set(
    struckIn(binding.doc, () => true).flatMap(([old, copy]) =>
      copy ? [`${copy.client} ${keyOf(halves.lineage.rootOf(old))}`] : [],
    ),
  )
  /** Whoever has struck letters out since he was moving them as well wants no copy gone. */
  const isMove = ({ mark, is, written }: LookNote, letter: Y.ID) =>
    mark === 'deletion' && !!is && movers.has(`${written[0]} ${keyOf(halves.lineage.rootOf(letter))}`)
  const wanted = new Map<string, (marks: readonly Mark[]) => readonly Mark[]>()
  const places = new Map<string, number>()
  let isIn = false
  for (const row of halves.rows) {
    const { id, char } = row
    const copy = halves.copyOf(row)
    // Its first line may have gone into one that had been there: then only its letters have copies.
    if (char === undefined) isIn = halves.firstCopyOf(row) !== undefined
    if (char === undefined || !copy || !isIn) continue
    const own = notes.filter(({ note, isOn }) => isOn(id) && !isMove(note, id))
    if (!own.length) continue
    places.set(keyOf(copy.id), copy.pos)
    wanted.set(keyOf(copy.id), marks => own.reduce((all, { note }) => changed(schema, note, all), marks))
  }
  giveMarks(tr, wanted, places)
  if (tr.docChanged) send(view, tr, false)
}

/**
 * Somebody else's device had taken away the copies of what an undo has brought back: they come back as well, unless the step that is taken
 * back had written them. Answers whether any has.
 */
function copyAgain(
  back: Step['deletions'],
  moved: Moved,
  halves: Halves,
  binding: ProsemirrorBinding,
  view: EditorView,
  step: Step | null,
): boolean {
  const { doc: ydoc } = binding
  const { lineage } = halves
  const isTakenBack = step ? lineage.writtenBy(step) : () => false
  const copies = new Map(
    halves.rows.flatMap((row): [string, Y.ID][] => {
      const copy = Y.isDeleted(back, row.id) && !halves.copyOf(row) && halves.firstCopyOf(row)
      return copy && row.char !== undefined && !isTakenBack(copy) ? [[keyOf(row.id), copy]] : []
    }),
  )
  const strays = copies.size && strayInMoved(moved, id => copies.has(keyOf(id)), binding, view.state, false)
  if (!strays) return false
  const { made } = carryOut(strays, view, ydoc, true)
  const spans: Span[] = []
  for (const [old, copy] of made) addLetter(spans, copies.get(keyOf(old))!, copy, RANKS.restored)
  ydoc.transact(() => logSpans(ydoc, spans), TELLING)
  const { tr, schema } = view.state
  const names = made.map(([, copy]) => keyOf(copy))
  for (const pos of placesOf(names, binding, tr.doc).values()) {
    const { kind, ...attrs } = readBlockRevision(tr.doc.resolve(pos).parent.attrs.trackBlock) ?? {}
    tr.removeMark(pos, pos + 1, schema.marks.deletion)
    if (kind === 'ins') tr.addMark(pos, pos + 1, schema.marks.insertion.create(attrs))
  }
  if (tr.docChanged) send(view, tr, true)
  return true
}

/**
 * What an undo or redo of this user's own has done in old lines. What it has brought back there is struck out as the rest, and the copies
 * have all looks that it has given or taken away. To be called while the step is taken back.
 */
export function undoInMoved(
  restored: readonly Span[],
  binding: ProsemirrorBinding,
  view: EditorView,
  manager: Y.UndoManager,
): void {
  const all = looksOf(manager.currStackItem)
  const touched = [
    ...restored.map(({ to, length }): IdRange => [to.client, to.clock, length]),
    ...all.flatMap(({ letters }) => letters),
  ]
  // Most steps have nothing to do with moved lines, and a long text has many letters.
  if (!touched.length || !touchesMoved(binding.doc, lineageOf(binding.doc), lettersIn(touched))) return
  const moved = allMoved(binding.doc)
  const notes = all.filter(({ mark }) => mark)
  const back = rangesOf(restored.map(({ to, length }) => ({ id: to, length })))
  const before = new Halves(moved, binding)
  const isCopied = copyAgain(back, moved, before, binding, view, manager.currStackItem)
  const halves = isCopied ? new Halves(moved, binding) : before
  const looks = (manager.undoing ? notes.toReversed() : notes).map(note => ({
    look: manager.undoing ? { ...note, was: note.is, is: note.was } : note,
    isOn: sameChangeTest(note.letters, halves.lineage),
  }))
  const { tr, schema } = view.state
  const wanted = new Map<string, (marks: readonly Mark[]) => readonly Mark[]>()
  const places = new Map<string, number>()
  const want = ({ id, pos }: Standing, marks: (now: readonly Mark[]) => readonly Mark[]) => {
    places.set(keyOf(id), pos)
    wanted.set(keyOf(id), marks)
  }
  for (const row of looks.length ? halves.rows : []) {
    const copy = row.char === undefined ? null : halves.copyOf(row)
    // What comes back itself has its looks already.
    const own = copy && !Y.isDeleted(back, copy.id) ? looks.filter(({ isOn }) => isOn(row.id)) : []
    if (own.length) want(copy!, marks => own.reduce((all, { look }) => changed(schema, look, all), marks))
  }
  giveMarks(tr, wanted, places)
  if (tr.docChanged) send(view, tr, true)
  strikeOldLines(binding, view, true, halves)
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
