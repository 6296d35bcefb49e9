// Letters that were moved or copied stay in the step of undo that wrote them.
import * as Y from 'yjs'
import { claim, disclaim, rangesOf, type Step, UndoManager, without } from '../../../lib/undo'
import { holderOf, isMend, keyOf, Lineage, lineageOf, type Span } from '../../undo/copies'
import { nodeOf, presentItems } from '../../undo/othersWords'
import { Index, narrower } from '../../undo/stretches'
import { rangesIn } from '../../undo/told'
import type { Arrival } from './arrival'
import { type Letter, LINE, OBJECT } from './letters'

/** Those taken back too: doing them again deletes what has come back, wherever that stands by then. */
const stepsOf = (manager?: Y.UndoManager) => (manager ? [...manager.undoStack, ...manager.redoStack] : [])

/** Knows which steps have written a letter, or deleted it: there may be hundreds of them, and a long text to ask about. */
function stepsWith(steps: readonly Step[], part: 'insertions' | 'deletions') {
  const stretches = steps.flatMap(step =>
    rangesIn(step[part]).map(([client, clock, length]) => ({
      from: Y.createID(client, clock),
      length,
      step,
    })),
  )
  const index = new Index(stretches, ({ from }) => from)
  return {
    of: (id: Y.ID): Step[] => index.at(id).map(({ span }) => span.step),
    around: (id: Y.ID) => index.around(id),
  }
}

/** The point of a list that begins with a line. */
function pointOf(line: Y.Item): Y.Item | null {
  const holder = nodeOf(line)?.isTextblock && !line.left ? holderOf(line) : null
  return holder && nodeOf(holder)?.name.endsWith('Item') ? holder : null
}

/**
 * What has come in place of something that a step had begun, be it a line or letters that follow each other. Of a line, that is also the
 * point that begins with it, if the step had begun that, too, or there was none.
 */
function placeOf(
  { insertions }: Step,
  { store }: Y.Doc,
  old: Y.ID,
  copy: Y.ID,
  length = 1,
): { id: Y.ID; length: number }[] {
  const [point, now] = [old, copy].map(id => {
    const item = id.clock < Y.getState(store, id.client) ? Y.getItem(store, id) : null
    return item instanceof Y.Item ? pointOf(item) : null
  })
  const isBegun = !!now && Y.isDeleted(insertions, (point ?? { id: old }).id)
  return [{ id: copy, length }, ...(isBegun ? [{ id: now.id, length: 1 }] : [])]
}

/** To be called in `afterTransaction`: when lines are put back that a step had begun, it is still to be known what they stood in. */
export function keepBegun(manager: Y.UndoManager | undefined, letters: readonly Letter[]): void {
  const gone = letters.filter(({ char, before, after }) => char === LINE && before >= 0 && after < 0)
  const steps = gone.length ? stepsOf(manager) : []
  for (const { id } of gone) {
    if (!steps.some(({ insertions }) => Y.isDeleted(insertions, id))) continue
    let item: Y.Item | null = Y.getItem(manager!.doc.store, id) as Y.Item
    for (; item && !item.keep; item = holderOf(item)) item.keep = true
  }
}

/** Pairs of a letter and what it has become. */
export function followInHistory(manager: Y.UndoManager | undefined, copies: readonly [Y.ID, Y.ID][]): void {
  if (!copies.length) return
  const writers = stepsWith(stepsOf(manager), 'insertions')
  const own = new Map<Step, { id: Y.ID; length: number }[]>()
  for (const [old, copy] of copies)
    for (const step of writers.of(old)) {
      if (!own.has(step)) own.set(step, [])
      own.get(step)!.push(...placeOf(step, manager!.doc, old, copy))
    }
  for (const [step, letters] of own) claim(step, letters)
}

/** What was written around lines, such as a list, goes with the first step that had written any of them: the others are undone before. */
export function followAround(
  manager: Y.UndoManager | undefined,
  lines: readonly Y.ID[],
  around: readonly Y.ID[],
): void {
  const step = stepsOf(manager).find(({ insertions }) => lines.some(id => Y.isDeleted(insertions, id)))
  if (!step) return
  claim(
    step,
    around.map(id => ({ id, length: 1 })),
  )
}

/** The letters and objects of a line. */
function wordsIn({ content }: Y.Item): Y.Item[] {
  const words: Y.Item[] = []
  for (let part = content instanceof Y.ContentType && content.type._start; part; part = part.right)
    if (part.content instanceof Y.ContentType && part.content.type instanceof Y.XmlText)
      for (let word = part.content.type._start; word; word = word.right) words.push(word)
    else words.push(part)
  return words.filter(({ deleted, countable }) => !deleted && countable)
}

/**
 * So do letters that somebody else has cut and pasted, or deleted and brought back. Where both had deleted them, what each has brought
 * back is a copy of the same.
 */
export function followCopies(
  manager: Y.UndoManager,
  arrived: readonly Span[],
  lineage: Lineage,
  ydoc: Y.Doc,
): void {
  const steps = stepsOf(manager)
  if (!steps.length || !arrived.length) return
  const writers = stepsWith(steps, 'insertions')
  const takers = stepsWith(steps, 'deletions')
  const own = new Map(steps.map(step => [step, [] as { id: Y.ID; length: number }[]]))
  for (const span of arrived) {
    const { from, length, to } = span
    for (let i = 0, run = 0; i < length; i += run) {
      const old = Y.createID(from.client, from.clock + i)
      const former = [old, ...lineage.endsOf(old).filter(end => !lineage.isLive(end))]
      for (let at = lineage.sourceOf(old); at; at = lineage.sourceOf(at)) former.push(at)
      const { rest } = [takers.around(old), ...former.map(writers.around)].reduce(
        narrower,
        lineage.aroundOf(old),
      )
      run = Math.min(length - i, rest)
      // What a step has taken away, and others have kept elsewhere: that comes back with the step, and this copy goes.
      for (const step of new Set([...(isMend(span) ? takers.of(old) : []), ...former.flatMap(writers.of)]))
        own.get(step)!.push(...placeOf(step, ydoc, old, Y.createID(to.client, to.clock + i), run))
    }
  }
  for (const [step, letters] of own) if (letters.length) claim(step, letters)
}

/** What steps have deleted beside lines comes back where these were written anew. */
export function followRemade(manager: Y.UndoManager, lineage: Lineage): void {
  if (!(manager instanceof UndoManager)) return
  for (const [old, made] of lineage.remadeLines(item => !!nodeOf(item)?.isTextblock))
    manager.noteRemade(old, made)
}

/** The lines that give way to a copy, each with that. */
export function linesGivingWay({ givingWay, change }: Arrival): [Y.Item, Y.Item][] {
  const { store } = change.doc
  return givingWay.flatMap(({ id, heir }): [Y.Item, Y.Item][] => {
    const old = Y.getItem(store, id) as Y.Item
    return heir && nodeOf(old)?.isTextblock ? [[old, Y.getItem(store, heir) as Y.Item]] : []
  })
}

/** A line with what belongs to it, such as its text and its looks. */
function partsOf({ store }: Y.Doc, id: Y.ID): { id: Y.ID; length: number }[] {
  const item = id.clock < Y.getState(store, id.client) ? Y.getItem(store, id) : null
  const type = item instanceof Y.Item && item.content instanceof Y.ContentType ? item.content.type : null
  const parts: Y.Item[] = type ? [...type._map.values()] : []
  for (let part = type?._start; part; part = part.right)
    if (part.content instanceof Y.ContentType) parts.push(part)
  return [{ id, length: 1 }, ...parts]
}

/**
 * What this user has brought back, and others would now have brought back as well, belongs to the steps that had written it, as if he had
 * never been asked: without the step in which he did so, the text would be the same. `noted` has what the others had deleted.
 */
export function followReturned(
  manager: Y.UndoManager | undefined,
  ydoc: Y.Doc,
  noted: Step['deletions'],
): void {
  const steps = stepsOf(manager)
  if (!noted.clients.size || !steps.length) return
  const { store, clientID } = ydoc
  const lineage = lineageOf(ydoc)
  /** By the names of what was returned: what it was before. */
  const returned = new Map<string, [Y.ID, Y.ID]>()
  const note = (id: Y.ID | undefined) => {
    const old = id?.client === clientID && lineage.timesPutBack(id) > 0 && lineage.sourceOf(id)
    if (old) returned.set(keyOf(id), [old, id])
  }
  for (const [client, ranges] of noted.clients)
    for (const { clock, len } of ranges)
      for (let at = clock; at < Math.min(clock + len, Y.getState(store, client)); at++)
        note(lineage.heirOf(Y.createID(client, at)))
  if (!returned.size) return
  /** What stands around it came with it, and so did words of which the others had not heard. */
  const around = new Set<Y.Item>()
  for (const [, id] of returned.values())
    for (let at = holderOf(Y.getItem(store, id) as Y.Item); at && !around.has(at); at = holderOf(at))
      around.add(at)
  for (const { insertions } of steps)
    for (const [item, { client, clock }, length] of presentItems(store, insertions))
      if (item.content instanceof Y.ContentString && around.has(holderOf(item)!))
        for (let i = 0; i < length; i++) note(Y.createID(client, clock + i))
  const pairs = [...returned.values()]
  const looks = [...around].flatMap(({ content }) => [...(content as Y.ContentType).type._map.values()])
  const back = rangesOf([...pairs.flatMap(([, id]) => partsOf(ydoc, id)), ...around, ...looks])
  ydoc.transact(change => {
    Y.iterateDeletedStructs(change, back, () => undefined) // parts what he has typed on
    for (const step of steps) disclaim(step, change, ({ id }) => Y.isDeleted(back, id))
  })
  followInHistory(manager, pairs)
  const isLine = (id: Y.ID) => !!nodeOf(Y.getItem(store, id) as Y.Item)?.isTextblock
  followAround(
    manager,
    pairs.flatMap(([old, id]) => (isLine(id) ? [old] : [])),
    [...around].flatMap(({ id }) => (id.client === clientID ? [id] : [])),
  )
}

/**
 * What this user had moved was moved once more, as others have made something else of it: that is what his steps have taken away and
 * written. `taken` has what they had taken before, and `copies` what they had written. Where others had moved it, and he has made
 * something else of it, his steps only go along.
 */
export function followMove(
  manager: Y.UndoManager | undefined,
  ydoc: Y.Doc,
  moves: readonly { taken: readonly Y.ID[]; copies: readonly Y.ID[] }[],
  write: () => void,
): void {
  const clock = Y.getState(ydoc.store, ydoc.clientID)
  const beforeState = Y.decodeStateVector(Y.encodeStateVector(ydoc))
  const gone: Step['deletions'][] = []
  const note = (change: Y.Transaction) => {
    gone.push(change.deleteSet)
    // Nothing else is kept of what is deleted.
    Y.iterateDeletedStructs(change, change.deleteSet, item => {
      for (let each = item instanceof Y.Item ? item : null; each && !each.keep; each = holderOf(each))
        each.keep = true
    })
  }
  ydoc.on('afterTransaction', note)
  try {
    write()
  } finally {
    ydoc.off('afterTransaction', note)
  }
  const length = Y.getState(ydoc.store, ydoc.clientID) - clock
  const [taken, copies] = [moves.flatMap(({ taken }) => taken), moves.flatMap(({ copies }) => copies)]
  const former = rangesOf(taken.flatMap(id => partsOf(ydoc, id)))
  const steps = stepsOf(manager)
  const isMover = steps.some(({ insertions }) => copies.some(id => Y.isDeleted(insertions, id)))
  if (manager && !isMover) {
    const lineage = new Lineage({ doc: ydoc, beforeState })
    followRemade(manager, lineage)
    followCopies(manager, lineage.arrived, lineage, ydoc)
    return
  }
  const takers = steps.filter(({ deletions }) => taken.some(id => Y.isDeleted(deletions, id)))
  for (const step of takers)
    ydoc.transact(change => {
      const deleted = Y.mergeDeleteSets(gone)
      disclaim(step, change, ({ id }) => Y.isDeleted(deleted, id)) // what counts more passed for its own
      step.deletions = Y.mergeDeleteSets([without(step, change, former).deletions, deleted])
    })
  // What nobody could bring back any more stays.
  if (!length || !takers.length) return
  for (const step of steps)
    if (copies.some(id => Y.isDeleted(step.insertions, id)))
      claim(step, [{ id: Y.createID(ydoc.clientID, clock), length }])
}

/** The letters that this device has written since `start`, in order. */
function writtenSince(ydoc: Y.Doc, start: number): { text: string; ids: Y.ID[] } {
  const structs = ydoc.store.clients.get(ydoc.clientID) ?? []
  let text = ''
  const ids: Y.ID[] = []
  if (start >= Y.getState(ydoc.store, ydoc.clientID)) return { text, ids }
  for (let i = Y.findIndexSS(structs, start); i < structs.length; i++) {
    const { id, content } = structs[i] as Y.Item
    if (structs[i] instanceof Y.Item && nodeOf(structs[i] as Y.Item)?.isInline) {
      text += OBJECT
      ids.push(id)
    }
    if (!(content instanceof Y.ContentString)) continue
    for (let at = Math.max(0, start - id.clock); at < content.str.length; at++) {
      text += content.str[at]
      ids.push(Y.createID(id.client, id.clock + at))
    }
  }
  return { text, ids }
}

/** The first line that this device has begun since it had written `start` letters. */
export function lineSince(ydoc: Y.Doc, start: number): Y.ID | undefined {
  const structs = ydoc.store.clients.get(ydoc.clientID) ?? []
  const first = structs.findLastIndex(({ id }) => id.clock < start) + 1
  const isLine = (item: Y.Item | Y.GC) => item instanceof Y.Item && !!nodeOf(item)?.isTextblock
  return structs.slice(first).find(isLine)?.id
}

/** The point and the list that this device has written around a line; with the words in it where it parts another one. */
export function writtenWith({ store }: Y.Doc, id: Y.ID, start: number, isParting: boolean): Y.ID[] {
  const line = Y.getItem(store, id) as Y.Item
  const written = isParting
    ? wordsIn(line).flatMap(({ id, length }) =>
        Array.from({ length }, (_, i) => Y.createID(id.client, id.clock + i)),
      )
    : []
  const isNew = (holder: Y.Item | null) => holder?.id.client === id.client && holder.id.clock >= start
  for (let holder = holderOf(line); holder && isNew(holder); holder = holderOf(holder))
    written.push(holder.id)
  return written
}

/** What this device has written since it had written `start` letters: each letter is the copy of one at most. */
export class Written {
  readonly #text: string
  readonly #ids: readonly Y.ID[]
  readonly #taken = new Set<number>()

  constructor(ydoc: Y.Doc, start: number) {
    const { text, ids } = writtenSince(ydoc, start)
    this.#text = text
    this.#ids = ids
  }

  /** What letters have become that were written again; nothing where they were not. */
  copiesOf(letters: readonly Letter[]): [Y.ID, Y.ID][] {
    const words = letters.map(({ char }) => char).join('')
    const isTaken = (at: number) => letters.some((_letter, i) => this.#taken.has(at + i))
    let at = words ? this.#text.indexOf(words) : -1
    while (at >= 0 && isTaken(at)) at = this.#text.indexOf(words, at + 1)
    if (at < 0) return []
    return letters.map(({ id }, i): [Y.ID, Y.ID] => {
      this.#taken.add(at + i)
      return [id, this.#ids[at + i]]
    })
  }
}
