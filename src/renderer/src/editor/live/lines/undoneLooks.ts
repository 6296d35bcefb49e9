// Looks after an undo or redo. Yjs marks where a look begins and where it ends, and of two looks that end at one place both may use
// one mark. Taken back by these, a look would go on to the end of the line, or take that of somebody else along.
import { type Attrs, type Mark, Mark as PmMark, type Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { rangesOf, UndoManager } from '../../../lib/undo'
import { keyOf, type Lineage, lineageOf, RANKS } from '../../undo/copies'
import { decisionsBy, isHalf, noteUndone, sameChangeTest } from '../../undo/decisions'
import { type GoneLetters, goneIn, goneWith, keepGone, marksOf } from '../../undo/goneLooks'
import { struckIn, struckTest } from '../../undo/halves'
import {
  type IdRange,
  itemsStanding,
  keepLooks,
  type Look,
  type LookNote,
  lettersStanding,
  looksOf,
} from '../../undo/looks'
import type { Arrival } from './arrival'
import { changed, giveLineLooks, giveMarks, placesAmong, placesOf, send, type Wanted } from './givingLooks'
import { type Letter, LINE, placeIn, readLetters } from './letters'
import { nodeFinder } from './runs'
import { keepUndone } from './standing'

export interface LooksAfter {
  marks: Wanted
  /** What others have set of lines, by the names of the lines. */
  lines: ReadonlyMap<string, Attrs>
  /** What the step had changed of lines, each with the letters that stood in them. */
  own: readonly { look: Look; names: string[] }[]
  /** How letters looked that it has taken away. */
  gone: readonly GoneLetters[]
}

/** Both halves of a line that was split have one of them. */
const ends = ([client, clock, length]: IdRange): IdRange[] => [
  [client, clock, 1],
  [client, clock + length - 1, 1],
]

/** What is known of a letter holds for its copies. Names made of both numbers would take most of the time in a long text. */
class ByRoot<T> {
  readonly #known = new Map<number, Map<number, T>>()

  constructor(private readonly lineage: Lineage) {}

  get(id: Y.ID): T | undefined {
    const { client, clock } = this.lineage.rootOf(id)
    return this.#known.get(client)?.get(clock)
  }

  set(id: Y.ID, value: T): void {
    const { client, clock } = this.lineage.rootOf(id)
    if (!this.#known.has(client)) this.#known.set(client, new Map())
    this.#known.get(client)!.set(clock, value)
  }
}

/** Somebody may have commented on words while they were gone. */
const isComment = ({ type }: Mark) => type.name === 'comment'

/** Letters that follow each other mostly look alike. */
function lastAnswer<T extends unknown[], R>(ask: (...asked: T) => R): (...asked: T) => R {
  let last: { asked: T; answer: R } | undefined
  return (...asked) => {
    const isSame = last?.asked.length === asked.length && asked.every((each, i) => each === last!.asked[i])
    if (!isSame) last = { asked, answer: ask(...asked) }
    return last!.answer
  }
}

/** What was set of a line since the step had written it, other than by the steps before. */
function setSince(line: Y.Item, isWritten: (id: Y.ID) => boolean, { attrs }: PmNode): Attrs {
  const { type } = line.content as Y.ContentType
  const names = [...type._map].flatMap(([name, item]) => (isWritten(item.lastId) ? [] : [name]))
  return Object.fromEntries(names.filter(name => name !== 'trackBlock').map(name => [name, attrs[name]]))
}

/**
 * How letters have to look after an undo or redo: as they did, less what the step had changed. Where it has brought back a line,
 * that one looks as what stood in its place. Ask in `afterTransaction`.
 */
export function looksAfter(
  { change, binding, before: { doc: before }, doc: now, lineage }: Arrival,
  manager: Y.UndoManager,
): LooksAfter | null {
  const step = manager.currStackItem
  if (!step) return null
  // What led back to what was there has led back to its looks, also to those that a paste took unnoticed.
  if (manager instanceof UndoManager && manager.isExact)
    return { marks: new Map(), lines: new Map(), own: [], gone: goneWith(change) }
  const notes = looksOf(step)
  const near = notes.flatMap(({ mark, letters }) => (mark ? itemsStanding(letters, lineage, change.doc) : []))
  const read = readLetters(change, binding.type, before, () => false, { near })
  const letters = placeIn(before, read, 'before') ? read : []
  const isPlaced = placeIn(now, letters, 'after')
  const gone = goneWith(change)
  if (!letters.length && !notes.length && !gone.length) return null
  const looks = new ByRoot<Look[]>(lineage)
  const own: { look: Look; names: string[] }[] = []
  for (const note of manager.undoing ? notes.toReversed() : notes) {
    const look = manager.undoing ? { ...note, was: note.is, is: note.was } : note
    // How a line is tracked follows from what was decided on that.
    const isFollowing = !look.mark && 'trackBlock' in (look.is ?? {}) && decisionsBy(step).length > 0
    if (!look.mark && !isFollowing)
      own.push({ look, names: lettersStanding(look.letters.flatMap(ends), lineage).map(keyOf) })
    for (const [client, clock, length] of look.mark ? look.letters : [])
      for (let i = 0; i < length; i++) {
        const id = Y.createID(client, clock + i)
        const known = looks.get(id)
        if (known) known.push(look)
        else looks.set(id, [look])
      }
  }
  const former = new ByRoot<Letter>(lineage)
  if (letters.some(({ before, after }) => before < 0 && after >= 0))
    for (const letter of letters) if (letter.before >= 0) former.set(letter.id, letter)
  const { schema } = before.type
  const deleted = new ByRoot<GoneLetters>(lineage)
  if (letters.some(letter => letter.before < 0 && letter.after >= 0 && !former.get(letter.id)))
    for (const each of goneIn(step)) {
      const [client, clock, length] = each.letters
      for (let i = 0; i < length; i++) deleted.set(Y.createID(client, clock + i), each)
    }
  const [nodeBefore, nodeNow] = [before, now].map(nodeFinder)
  const wantedOf = lastAnswer((old: readonly Mark[], ...looks: Look[]) =>
    looks.reduce((marks, look) => changed(schema, look, marks), old),
  )
  const marks = new Map<string, (now: readonly Mark[]) => readonly Mark[]>()
  const lines = new Map<string, Attrs>()
  const isStruck = struckTest(change.doc)
  const wasStruck = (letter: Y.ID) => {
    for (let id: Y.ID | undefined = letter; id; id = lineage.sourceOf(id)) if (isStruck(id)) return true
    return false
  }
  // A redo finds those before it done again.
  const written = Y.mergeDeleteSets([...manager.undoStack, step].map(({ insertions }) => insertions))
  const isWritten = (id: Y.ID): boolean => {
    if (Y.isDeleted(written, id)) return true
    const original = manager instanceof UndoManager && manager.originalOf(id)
    return !!original && isWritten(original)
  }
  let isKept = false
  for (const letter of letters) {
    const old = letter.before >= 0 ? letter : former.get(letter.id)
    const lost = !old && letter.after >= 0 ? deleted.get(letter.id) : undefined
    if (lost) {
      const wanted = wantedOf(marksOf(lost, schema), ...(looks.get(letter.id) ?? []))
      marks.set(keyOf(letter.id), now =>
        now.filter(isComment).reduce((all, mark) => mark.addToSet(all), wanted),
      )
    }
    // Whoever has struck out all around it since did not mean what was gone. A line that comes back whole has its looks.
    if (letter.char === LINE) isKept = letter.before >= 0
    const isBack = isKept && !old && !lost && letter.after >= 0
    if (isBack && !wasStruck(letter.id))
      marks.set(keyOf(letter.id), now => now.filter(({ type }) => type.name !== 'deletion'))
    const node = old && letter.after >= 0 ? nodeBefore(old.before) : null
    if (!old || !node) continue
    if (letter.char === LINE && old !== letter) {
      const attrs = setSince(Y.getItem(change.doc.store, old.id) as Y.Item, isWritten, node)
      if (Object.keys(attrs).length) lines.set(keyOf(letter.id), attrs)
    }
    if (!node.isText) continue
    const wanted = wantedOf(node.marks, ...(looks.get(letter.id) ?? []))
    const isSo = isPlaced && PmMark.sameSet(wanted, nodeNow(letter.after)?.marks ?? [])
    if (!isSo) marks.set(keyOf(letter.id), () => wanted)
  }
  return { marks, lines, own, gone }
}

/** To be called while the step is taken back. */
export function settleLooks(
  { marks, lines, own, gone }: LooksAfter,
  binding: ProsemirrorBinding,
  view: EditorView,
  manager: UndoManager,
): void {
  const notes = looksOf(manager.currStackItem)
  noteUndone(binding.doc, manager.undoing ? notes.map(note => ({ ...note, is: note.was })) : notes)
  const { tr } = view.state
  giveMarks(tr, marks, placesOf([...marks.keys()], binding, tr.doc))
  for (const [key, pos] of placesOf([...lines.keys()], binding, tr.doc))
    for (const [name, value] of Object.entries(lines.get(key)!))
      if (name in tr.doc.nodeAt(pos)!.attrs) tr.setNodeAttribute(pos, name, value)
  const places = own.length
    ? placesOf([...new Set(own.flatMap(({ names }) => names))], binding, tr.doc)
    : null
  for (const { look, names } of own) giveLineLooks(tr, look, placesAmong(places!, names).values())
  if (tr.docChanged) send(view, tr, true)
  keepGone(manager.turned, [...goneIn(manager.currStackItem), ...gone])
  if (!notes.length) return
  keepUndone(manager.undoing ? notes : notes.map(note => ({ ...note, is: note.was })), binding, view)
  for (const note of notes) note.isPast = manager.undoing
  unconfirmedOf(binding.doc).onChange?.()
  if (manager.turned) keepLooks(manager.turned, notes)
}

/**
 * Letters may have been gone when this user took back how they look, or only their moved copies: they come back as they had looked until
 * then. What is tracked has a mark of its own, so it is known whatever else has become of the step.
 */
export function settleReturned(
  { lineage }: Arrival,
  binding: ProsemirrorBinding,
  view: EditorView,
  manager: UndoManager,
): void {
  const { doc: ydoc } = binding
  const back = lineage.arrived.filter(({ rank }) => rank === RANKS.restored)
  const inVain = new Set(manager.undoneInVain)
  const undone = manager.undone.flatMap(step => {
    const notes = looksOf(step).filter(({ mark }) => isHalf(mark) || (mark && inVain.has(step)))
    return notes.length ? [{ step, notes }] : []
  })
  if (!undone.length || !back.length) return
  const returned = rangesOf(back.map(({ to, length }) => ({ id: to, length })))
  const now = lineageOf(ydoc)
  const isBack = (id: Y.ID) => Y.isDeleted(returned, id)
  const moved = struckIn(ydoc, () => true).flatMap(([old, copy]) => {
    const heir = copy && now.heirOf(copy)
    return heir && isBack(heir) ? [{ old, heir }] : []
  })
  const returnedOf = ({ letters }: LookNote) => {
    const isOn = sameChangeTest(letters, now)
    const copies = moved.flatMap(({ old, heir }) => (isOn(old) ? [heir] : []))
    return [...lettersStanding(letters, now).filter(isBack), ...copies].map(keyOf)
  }
  const done = manager.undoStack.flatMap(looksOf)
  for (const { step, notes } of undone) {
    const { tr, schema } = view.state
    for (const note of notes.toReversed()) {
      // Its user may have given letters the same look again since.
      const isAgain = ({ mark, is, written }: LookNote) =>
        mark === note.mark && !!is && written[1] > note.written[1]
      const all = returnedOf(note)
      const again = new Set(all.length ? done.filter(isAgain).flatMap(returnedOf) : [])
      const names = all.filter(name => !again.has(name))
      const look = { ...note, was: note.is, is: note.was }
      const wanted = new Map(
        names.map(name => [name, (marks: readonly Mark[]) => changed(schema, look, marks)]),
      )
      giveMarks(tr, wanted, placesOf(names, binding, tr.doc))
    }
    if (!tr.docChanged) continue
    send(view, tr, false)
    manager.tookEffect(step)
  }
}
