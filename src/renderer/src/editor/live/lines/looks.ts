// Looks that this user has given to letters and lines stay with them. Whoever splits, joins or remakes a line copies its letters as
// he sees them: bold words, comments and tracked deletions of which he has not heard would be gone. And of two who set the
// size and the colour of the same words at once, one would win, since both are one mark.
//
// What was done is noted until the others must know it (`lib/unconfirmed.ts`), also by windows that are gone.
import { type Attrs, type Mark, Mark as PmMark, type Node as PmNode, type Schema } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { type ProsemirrorBinding, ySyncPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { sameValue, withChanges } from '../../../../../common/bothChanges'
import { isRecord } from '../../../../../common/cleaning'
import { type Delivery, deletedThere, deliveryOf, unsentTest } from '../../../../../common/sync'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { claim, type Step } from '../../../lib/undo'
import { bringsCopies, holderOf, keyOf, Lineage } from '../../undo/copies'
import {
  itemsStanding,
  keepLooks,
  type Look,
  type LookNote,
  lettersStanding,
  looksOf,
  type Stretch,
} from '../../undo/looks'
import { blockOf, type Letter, LINE, placeIn, readLetters } from './letters'
import type { LookChange } from './lookChanges'
import { readRuns } from './runs'
import { writtenHere } from './typed'

const isNote = (note: unknown): note is LookNote =>
  isRecord(note) && Array.isArray(note.letters) && Array.isArray(note.written)

/** Such as the bold headings of a whole book. */
const MOST_LETTERS = 100_000

/** To be called when the edit is written; `start` is the clock before it. */
export function noteLooks(
  binding: ProsemirrorBinding,
  doc: PmNode,
  looks: readonly LookChange[],
  start: number,
): void {
  if (!looks.length || looks.reduce((sum, { from, to }) => sum + to - from, 0) > MOST_LETTERS) return
  const { doc: ydoc } = binding
  const written: Stretch = [ydoc.clientID, start, Y.getState(ydoc.store, ydoc.clientID) - start]
  const notes = looks.map(({ mark, was, is }): LookNote => ({ letters: [], written, mark, was, is }))
  const [first, last] = [Math.min(...looks.map(({ from }) => from)), Math.max(...looks.map(({ to }) => to))]
  readRuns(
    binding,
    doc,
    (_block, from, to) => from < last && to > first,
    ({ id, length, content }, pos) => {
      if (!(content instanceof Y.ContentString)) return
      for (const [i, { from, to }] of looks.entries()) {
        const [begin, end] = [Math.max(from, pos), Math.min(to, pos + length)]
        if (begin < end) notes[i].letters.push([id.client, id.clock + begin - pos, end - begin])
      }
    },
  )
  const found = notes.filter(({ letters }) => letters.length)
  if (!found.length) return
  unconfirmedOf(ydoc).add(found)
  latest.set(ydoc, [...(latest.get(ydoc) ?? []), ...found])
}

function writtenBy({ written: [client, clock, length] }: LookNote, { store }: Y.Doc): (Y.Item | Y.GC)[] {
  const structs = (length && store.clients.get(client)) || []
  const first = structs.length ? Y.findIndexSS(structs, clock) : 0
  const end = structs.findIndex(({ id }, i) => i >= first && id.clock >= clock + length)
  return structs.slice(first, end < 0 ? undefined : end)
}

interface Returning {
  note: LookNote
  /** Where its letters stand now. */
  ids: Y.ID[]
}

/** Letters from one to another that stood in the same line. */
function lettersBetween(first: Y.ID, last: Y.ID, { store }: Y.Doc): Stretch[] {
  if (first.client === last.client && first.clock <= last.clock)
    return [[first.client, first.clock, last.clock - first.clock + 1]]
  const letters: Stretch[] = []
  for (let item: Y.Item | Y.GC | null = Y.getItem(store, first); item instanceof Y.Item; item = item.right) {
    const { id, length, content } = item
    const start = id.client === first.client ? Math.max(id.clock, first.clock) : id.clock
    const isLast = id.client === last.client && last.clock >= id.clock && last.clock < id.clock + length
    const end = isLast ? last.clock + 1 : id.clock + length
    if (content instanceof Y.ContentString && start < end) letters.push([id.client, start, end - start])
    if (isLast) return letters
  }
  return []
}

/** Looks of others that come late: this device has copied the letters, or given them another look, while it was without connection. */
function lateLooks(ydoc: Y.Doc, { updates }: Delivery): LookNote[] {
  const notes: LookNote[] = []
  const begun = new Map<string, Y.Item>()
  for (const item of updates.flatMap(update => Y.decodeUpdate(update).structs)) {
    if (!(item instanceof Y.Item) || !(item.content instanceof Y.ContentFormat)) continue
    const { key, value } = item.content as { key: string; value: unknown }
    const start = begun.get(key)
    begun.delete(key)
    if (start?.id.client !== item.id.client || !start.rightOrigin || !item.origin) begun.set(key, item)
    else
      notes.push({
        letters: lettersBetween(start.rightOrigin, item.origin, ydoc),
        written: [start.id.client, start.id.clock, 1],
        mark: key.split('--')[0], // such as comments, which may lie on each other
        was: value as Attrs | null,
        is: (start.content as Y.ContentFormat).value as Attrs | null,
      })
  }
  return notes
}

/** Looks that went with the letters, or in the look of somebody else, when neither had heard of the other. Ask in `afterTransaction`. */
export function lostLooks(change: Y.Transaction): Returning[] {
  const { doc } = change
  const delivery = deliveryOf(change)
  if (!delivery) return []
  const isUnsent = delivery.stateVector ? unsentTest(delivery) : () => true
  const own = unconfirmedOf(doc)
    .notes.filter(isNote)
    .filter(({ written: [client, clock] }) => isUnsent(Y.createID(client, clock)))
  const notes = delivery.stateVector ? [...own, ...lateLooks(doc, delivery)] : own
  if (!notes.length) return []
  const isDeletedThere = deletedThere(delivery)
  // With a line all goes that stands in it by then, known or not.
  const isTakenOut = (item: Y.Item | Y.GC) =>
    item instanceof Y.Item && isDeletedThere(item.id) && !holderOf(item)?.deleted
  for (const note of own) note.isPast ||= writtenBy(note, doc).some(isTakenOut)
  const hasCopies = bringsCopies(change)
  let lineage: Lineage | undefined
  const standingOf = (id: Y.ID, { mark }: LookNote) => {
    const item: Y.Item | Y.GC = Y.getItem(doc.store, id)
    if (item instanceof Y.Item && !item.deleted)
      return mark === 'textStyle' && change.changed.has(item.parent as Y.AbstractType<any>) ? id : undefined
    if (!delivery.stateVector && !hasCopies && !Y.isDeleted(change.deleteSet, id)) return undefined
    lineage ??= new Lineage(change)
    return lineage.heirOf(id)
  }
  return notes.flatMap(note => {
    if (note.isPast) return []
    const ids = note.letters.flatMap(([client, clock, length]) =>
      Array.from({ length }, (_, i) => standingOf(Y.createID(client, clock + i), note) ?? []).flat(),
    )
    return ids.length ? [{ note, ids }] : []
  })
}

/** What a mark becomes by a change; null for none. Sizes, colours and fonts are fields of one mark. */
function joinedMark(schema: Schema, { mark, was, is }: Look, now: Attrs | null): Attrs | null {
  if (mark !== 'textStyle') return sameValue(was, now) ? is : now
  const none = schema.marks[mark].create().attrs
  const joined = withChanges(was ?? none, is ?? none, now ?? none) as Attrs
  return sameValue(joined, none) ? null : joined
}

/** The marks of a letter with one more change. */
function changed(schema: Schema, look: Look, marks: readonly Mark[]): readonly Mark[] {
  const type = schema.marks[look.mark ?? '']
  if (!type) return marks
  const isNoted = ({ attrs }: Mark) => sameValue(attrs, look.is ?? look.was)
  const own = marks.filter(mark => mark.type === type)
  const old = type.excludes(type) ? own[0] : own.find(isNoted)
  const joined = joinedMark(schema, look, old?.attrs ?? null)
  const rest = old ? old.removeFromSet(marks) : marks
  return joined ? type.create(joined).addToSet(rest) : rest
}

/** By the names of letters. */
type Wanted = ReadonlyMap<string, (marks: readonly Mark[]) => readonly Mark[]>

function setMarks(tr: Transaction, from: number, to: number, old: readonly Mark[], marks: readonly Mark[]) {
  for (const mark of old) if (!mark.isInSet(marks)) tr.removeMark(from, to, mark)
  for (const mark of marks) if (!mark.isInSet(old)) tr.addMark(from, to, mark)
}

/** Of letters and lines, by their names. */
function placesOf(names: readonly string[], binding: ProsemirrorBinding, doc: PmNode): Map<string, number> {
  const { store } = binding.doc
  const wanted = new Set(names)
  const blockAt = (name: string) => {
    const [client, clock] = name.split('.').map(Number)
    const item: Y.Item | Y.GC = Y.getItem(store, Y.createID(client, clock))
    return item instanceof Y.Item && !item.deleted ? blockOf(item, binding.type) : null
  }
  const blocks = new Set(names.map(blockAt))
  const places = new Map<string, number>()
  readRuns(
    binding,
    doc,
    block => blocks.has(block),
    ({ id, length }, pos) => {
      for (let i = 0; i < length; i++) {
        const key = keyOf(Y.createID(id.client, id.clock + i))
        if (wanted.has(key)) places.set(key, pos + i)
      }
    },
  )
  return places
}

const placesAmong = (places: ReadonlyMap<string, number>, names: readonly string[]) =>
  new Map(names.flatMap(name => (places.has(name) ? [[name, places.get(name)!] as const] : [])))

function giveMarks(tr: Transaction, wanted: Wanted, places: ReadonlyMap<string, number>): void {
  const runs: { from: number; to: number; old: readonly Mark[]; marks: readonly Mark[] }[] = []
  for (const [key, pos] of [...places].sort(([, a], [, b]) => a - b)) {
    const letter = tr.doc.nodeAt(pos)
    const marks = letter?.isText && wanted.get(key)?.(letter.marks)
    if (!letter || !marks || PmMark.sameSet(marks, letter.marks)) continue
    const run = runs.at(-1)
    if (run?.to === pos && PmMark.sameSet(run.old, letter.marks) && PmMark.sameSet(run.marks, marks)) run.to++
    else runs.push({ from: pos, to: pos + 1, old: letter.marks, marks })
  }
  for (const { from, to, old, marks } of runs) setMarks(tr, from, to, old, marks)
}

function giveLineLooks(tr: Transaction, { was, is }: Look, places: Iterable<number>): void {
  for (const pos of new Set([...places].map(pos => tr.doc.resolve(pos).before()))) {
    const { attrs } = tr.doc.nodeAt(pos)!
    for (const [name, value] of Object.entries(is ?? {})) {
      const isStyle = name === 'namedStyle' && 'level' in attrs // a heading has one of its own
      if (name in attrs && !isStyle && sameValue(attrs[name], was?.[name]) && !sameValue(attrs[name], value))
        tr.setNodeAttribute(pos, name, value)
    }
  }
}

const send = (view: EditorView, tr: Transaction, isUndo: boolean) =>
  view.dispatch(
    writtenHere(tr).setMeta(ySyncPluginKey, { isChangeOrigin: true }).setMeta('addToHistory', isUndo),
  )

/** The kinds of looks that a change sets, whether it takes any away, and whether it strikes out what was just written here. */
function looksIn({ doc, beforeState, afterState, deleteSet }: Y.Transaction) {
  const brought = new Set<string>()
  let isTaken = false
  let strikesOwn = false
  const isOwn = (id: Y.ID | null) => id?.client === doc.clientID && unconfirmedOf(doc).has(id)
  Y.iterateDeletedStructs({ doc } as Y.Transaction, deleteSet, item => {
    isTaken ||= item instanceof Y.Item && item.content instanceof Y.ContentFormat
  })
  for (const [client, end] of afterState) {
    const start = beforeState.get(client) ?? 0
    const structs = end > start ? doc.store.clients.get(client)! : []
    for (let i = structs.length - 1; i >= 0 && structs[i].id.clock >= start; i--) {
      const item = structs[i]
      if (!(item instanceof Y.Item) || !(item.content instanceof Y.ContentFormat)) continue
      const { key } = item.content as { key: string }
      brought.add(key.split('--')[0]) // an end as well: a look that goes on over more letters has its end farther on
      strikesOwn ||= key === 'deletion' && (isOwn(item.origin) || isOwn(item.rightOrigin))
    }
  }
  return { brought, isTaken, strikesOwn }
}

/**
 * Yjs marks where a look begins and where it ends. Where a word was typed in struck letters, and somebody else takes these away with
 * their marks, those around the word are left, and the rest of the line would be struck. And nobody strikes out words that
 * he had not seen. Ask in `afterTransaction`.
 */
export function strayLooks(
  change: Y.Transaction,
  binding: ProsemirrorBinding,
  before: PmNode,
  now: PmNode,
): Wanted | null {
  const { doc } = change
  if (!deliveryOf(change)) return null
  const { brought, isTaken, strikesOwn } = looksIn(change)
  const isStriking = brought.has('deletion') && !strikesOwn
  if (!isTaken && !isStriking) return null
  const unconfirmed = unconfirmedOf(doc)
  const letters = readLetters(change, binding.type, before, () => false)
  if (!letters.length || !placeIn(before, letters, 'before')) return null
  const isPlaced = placeIn(now, letters, 'after')
  const [nodeBefore, nodeNow] = [before, now].map(nodeFinder)
  const wanted = new Map<string, (marks: readonly Mark[]) => readonly Mark[]>()
  for (const { id, before: pos, after } of letters) {
    const letter = pos >= 0 && after >= 0 ? nodeBefore(pos) : null
    if (!letter?.isText) continue
    const shown = isPlaced ? nodeNow(after) : null
    if (shown?.marks === letter.marks || shown?.marks.length === 0) continue
    const isUnseen = isStriking && id.client === doc.clientID && unconfirmed.has(id)
    const mayGain = (mark: Mark) =>
      brought.has(mark.type.name) && !(isUnseen && mark.type.name === 'deletion')
    const change = (marks: readonly Mark[]) => {
      const rest = marks.filter(mark => mayGain(mark) || letter.marks.some(({ type }) => type === mark.type))
      return rest.length < marks.length ? rest : marks
    }
    if (!shown || change(shown.marks) !== shown.marks) wanted.set(keyOf(id), change)
  }
  return wanted
}

export function dropStray(wanted: Wanted, binding: ProsemirrorBinding, view: EditorView): void {
  const { tr } = view.state
  giveMarks(tr, wanted, placesOf([...wanted.keys()], binding, tr.doc))
  if (tr.docChanged) send(view, tr, false)
}

/** Gives letters their looks again. Undo of the steps that had set them takes them away. */
export function returnLooks(
  lost: readonly Returning[],
  binding: ProsemirrorBinding,
  view: EditorView,
  manager: Y.UndoManager | undefined,
): void {
  const { doc: ydoc } = binding
  const { schema } = view.state
  const places = placesOf([...new Set(lost.flatMap(({ ids }) => ids.map(keyOf)))], binding, view.state.doc)
  const bySteps = new Map<Step | undefined, Returning[]>()
  for (const each of lost) {
    const step = manager?.undoStack.find(step => looksOf(step).includes(each.note))
    if (!bySteps.has(step)) bySteps.set(step, [])
    bySteps.get(step)!.push(each)
  }
  for (const [step, all] of bySteps) {
    const { tr } = view.state
    for (const { note, ids } of all) {
      const own = placesAmong(places, ids.map(keyOf))
      const change = (marks: readonly Mark[]) => changed(schema, note, marks)
      if (note.mark) giveMarks(tr, new Map([...own.keys()].map(name => [name, change])), own)
      else giveLineLooks(tr, note, own.values())
    }
    if (!tr.docChanged) continue
    const clock = Y.getState(ydoc.store, ydoc.clientID)
    send(view, tr, false)
    const length = Y.getState(ydoc.store, ydoc.clientID) - clock
    if (step && length) claim(step, [{ id: Y.createID(ydoc.clientID, clock), length }])
  }
}

// Undo. Yjs marks where a look begins and where it ends, and of two looks that end at one place both may use one mark. Taken back
// by these, a look would go on to the end of the line, or take that of somebody else along.

const latest = new WeakMap<Y.Doc, LookNote[]>()

/** What an edit has done belongs to its step, once there is one. */
export function keepInStep({ doc, origin, meta }: Y.Transaction, manager: Y.UndoManager | undefined): void {
  const isStep = origin === ySyncPluginKey && meta.get('addToHistory') !== false
  const notes = isStep && latest.get(doc)
  const step = manager?.undoStack.at(-1)
  latest.delete(doc)
  if (notes && step) keepLooks(step, [...looksOf(step), ...notes])
}

export interface LooksAfter {
  marks: Wanted
  /** What others have set of lines, by the names of the lines. */
  lines: ReadonlyMap<string, Attrs>
  /** What the step had changed of lines, each with the letters that stood in them. */
  own: readonly { look: Look; names: string[] }[]
}

/** Both halves of a line that was split have one of them. */
const ends = ([client, clock, length]: Stretch): Stretch[] => [
  [client, clock, 1],
  [client, clock + length - 1, 1],
]

/** The nodes at places that mostly follow each other: all letters of a run are in one. */
function nodeFinder(doc: PmNode): (pos: number) => PmNode | null {
  let node: PmNode | null = null
  let [start, end] = [0, 0]
  return pos => {
    if (node && pos >= start && pos < end) return node
    const $pos = doc.resolve(pos)
    node = $pos.nodeAfter && $pos.parent.child($pos.index())
    start = pos - $pos.textOffset
    end = node?.isText ? start + node.nodeSize : start + 1
    return node
  }
}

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

/** Letters that follow each other mostly look alike. */
function lastAnswer<T extends unknown[], R>(ask: (...asked: T) => R): (...asked: T) => R {
  let last: { asked: T; answer: R } | undefined
  return (...asked) => {
    const isSame = last?.asked.length === asked.length && asked.every((each, i) => each === last!.asked[i])
    if (!isSame) last = { asked, answer: ask(...asked) }
    return last!.answer
  }
}

/** What was set of a line since the step had written it. */
function setSince(line: Y.Item, { insertions }: Step, { attrs }: PmNode): Attrs {
  const { type } = line.content as Y.ContentType
  const names = [...type._map].flatMap(([name, item]) => (Y.isDeleted(insertions, item.lastId) ? [] : [name]))
  return Object.fromEntries(names.filter(name => name !== 'trackBlock').map(name => [name, attrs[name]]))
}

/**
 * How letters have to look after an undo or redo: as they did, less what the step had changed. Where it has brought back a line,
 * that one looks as what stood in its place. Ask in `afterTransaction`.
 */
export function looksAfter(
  change: Y.Transaction,
  binding: ProsemirrorBinding,
  before: PmNode,
  now: PmNode,
  manager: Y.UndoManager,
  lineage: Lineage,
): LooksAfter | null {
  const step = manager.currStackItem
  if (!step) return null
  const notes = looksOf(step)
  const near = notes.flatMap(({ mark, letters }) => (mark ? itemsStanding(letters, lineage, change.doc) : []))
  const read = readLetters(change, binding.type, before, () => false, { near })
  const letters = placeIn(before, read, 'before') ? read : []
  const isPlaced = placeIn(now, letters, 'after')
  if (!letters.length && !notes.length) return null
  const looks = new ByRoot<Look[]>(lineage)
  const own: { look: Look; names: string[] }[] = []
  for (const note of manager.undoing ? notes.toReversed() : notes) {
    const look = manager.undoing ? { ...note, was: note.is, is: note.was } : note
    if (!look.mark) own.push({ look, names: lettersStanding(look.letters.flatMap(ends), lineage).map(keyOf) })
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
  const [nodeBefore, nodeNow] = [before, now].map(nodeFinder)
  const wantedOf = lastAnswer((old: readonly Mark[], ...looks: Look[]) =>
    looks.reduce((marks, look) => changed(schema, look, marks), old),
  )
  const marks = new Map<string, () => readonly Mark[]>()
  const lines = new Map<string, Attrs>()
  for (const letter of letters) {
    const old = letter.before >= 0 ? letter : former.get(letter.id)
    const node = old && letter.after >= 0 ? nodeBefore(old.before) : null
    if (!old || !node) continue
    if (letter.char === LINE && old !== letter) {
      const attrs = setSince(Y.getItem(change.doc.store, old.id) as Y.Item, step, node)
      if (Object.keys(attrs).length) lines.set(keyOf(letter.id), attrs)
    }
    if (!node.isText) continue
    const wanted = wantedOf(node.marks, ...(looks.get(letter.id) ?? []))
    const isSo = isPlaced && PmMark.sameSet(wanted, nodeNow(letter.after)?.marks ?? [])
    if (!isSo) marks.set(keyOf(letter.id), () => wanted)
  }
  return { marks, lines, own }
}

/** To be called while the step is taken back. */
export function settleLooks(
  { marks, lines, own }: LooksAfter,
  binding: ProsemirrorBinding,
  view: EditorView,
  manager: Y.UndoManager,
): void {
  const notes = looksOf(manager.currStackItem)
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
  const stack = manager.undoing ? manager.redoStack : manager.undoStack
  if (!notes.length) return
  for (const note of notes) note.isPast = manager.undoing
  unconfirmedOf(binding.doc).onChange?.()
  const step = stack.at(-1)
  if (step) keepLooks(step, notes)
}
