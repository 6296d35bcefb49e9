// What went by a decision on a tracked change, and should stand by all that was decided since, comes back: with the line, row or list
// that held it, where nothing of that stands elsewhere.
//
// Whoever has it still can do so: each device keeps what it has seen go, for as long as it has the document open. Several may bring back
// the same, and one of the copies stays (`editor/undo/copies.ts`). Undo does it like this too, unless all is as its step had left it.
import type { Attrs, Mark, NodeType, Schema } from '@tiptap/pm/model'
import { canSplit } from '@tiptap/pm/transform'
import type { EditorView } from '@tiptap/pm/view'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { append } from '../../../../../common/longLists'
import { claim, keepDeleted, rangesOf, type UndoManager } from '../../../lib/undo'
import { TRACK_SKIP } from '../../schema/trackSkip'
import { holderOf, keyOf, type Lineage, lineageOf, logReturned, logStanding } from '../../undo/copies'
import { Decisions, decisionsOf } from '../../undo/decisions'
import { noteGivenWay, returnsTakenBack } from '../../undo/givenWay'
import { type IdRange, lettersStanding } from '../../undo/looks'
import { nodeOf } from '../../undo/othersWords'
import { lettersIn } from '../../undo/told'
import { childrenOf, isKept, isPart, livesOn, type Piece, piecesOf, withHolders } from '../../undo/wholes'
import { Wishes } from '../../undo/wishes'
import { PARTED_AGAIN } from './copied'
import { dropLetters } from './emptied'
import { giveMarks, placesOf, send, type Wanted } from './givingLooks'
import { followInHistory, lineSince } from './history'

/** The origin of what this device does for that. */
const BACK = 'back'

const MOST_WHOLES = 200

/** What went at once, as far as it was more than letters: what stood in a row comes back with it. */
const wholes = new WeakMap<Y.Doc, Y.Transaction['deleteSet'][]>()

/** To be called in `afterTransaction`: Yjs forgets it then. What a decision takes away may have to stand again. */
export function keepGoing(change: Y.Transaction): void {
  const { doc, deleteSet, changed } = change
  if (!deleteSet.clients.size || !decisionsOf(doc).length) return
  keepDeleted(change)
  const isWhole = [...changed.keys()].some(
    type => type instanceof Y.XmlElement && !(type instanceof Y.XmlText),
  )
  if (isWhole) wholes.set(doc, [...(wholes.get(doc) ?? []).slice(-MOST_WHOLES), deleteSet])
}

interface Missing {
  pieces: Piece[]
  /** Letters that stand in another line, and come back in their own. */
  moved: Y.ID[]
}

/** Of these letters, those that should stand and don't, with what is to come back around them. */
function missingOf(letters: readonly IdRange[], ydoc: Y.Doc): Missing {
  const lineage = lineageOf(ydoc)
  const decisions = new Decisions(ydoc, lineage, letters)
  const missing = [...lettersIn(letters)].flatMap(letter => {
    if (lineage.isLive(letter) || lineage.heirOf(letter) || decisions.goes(letter)) return []
    return [letter, ...lineage.endsOf(letter)].findLast(decisions.hasTaken) ?? []
  })
  if (!missing.length) return { pieces: [], moved: [] }
  const all = new Decisions(ydoc, lineage)
  const joined = new Set(lettersStanding(letters, lineage).map(id => endOf(id, ydoc, all)))
  const goes = (item: Y.Item): boolean =>
    (item.countable &&
      [...lettersIn([[item.id.client, item.id.clock, item.length]])].some(id => all.goes(id))) ||
    [...childrenOf(item)].some(child => child.parentSub === null && goes(child))
  const found = new Set<Y.Item>()
  const add = (item: Y.Item, isInRow = false) => {
    if (found.has(item)) return
    found.add(item)
    const isWhole = isInRow || nodeOf(item)?.spec.tableRole === 'row'
    const along = isWhole && wholes.get(ydoc)?.findLast(each => Y.isDeleted(each, item.id))
    for (const child of childrenOf(item)) {
      const isAlong = () => along && Y.isDeleted(along, child.id) && !livesOn(child, lineage) && !goes(child)
      if (isKept(child) && (isPart(child) || isAlong())) add(child, isWhole)
    }
  }
  return ydoc.transact(change => {
    Y.iterateDeletedStructs(change, rangesOf(missing.map(id => ({ id, length: 1 }))), item => {
      let at = item instanceof Y.Item && !joined.has(item) ? item : null
      for (; at && isKept(at) && (at === item || !livesOn(at, lineage)); at = holderOf(at)) add(at)
    })
    const moved: Y.ID[] = []
    for (const { upper, lower } of joinedLines(letters, ydoc, decisions, lineage)) {
      let left = lower.left
      while (left && left !== upper && !found.has(left)) left = left.left
      if (!left || left === upper) continue // that one is parted again
      add(lower)
      append(
        moved,
        [...wordsIn(lower)].filter(word => isIn(upper, word, ydoc, lineage)),
      )
    }
    return { pieces: piecesOf(found), moved }
  })
}

export function standAgain(
  letters: readonly IdRange[],
  binding: ProsemirrorBinding,
  view: EditorView,
  manager: UndoManager,
): void {
  const { doc: ydoc } = binding
  if (!letters.length) return
  const { pieces, moved } = missingOf(letters, ydoc)
  if (!pieces.length) return
  const before = lineageOf(ydoc)
  const left = moved.map(id => before.heirOf(id)!)
  const made = manager.bringBack(rangesOf([...pieces, ...moved.map(id => ({ id, length: 1 }))]))
  logReturned(ydoc, made)
  followInHistory(manager, made)
  if (left.length) {
    noteGivenWay(ydoc, left)
    ydoc.transact(change => dropLetters(change, left), BACK)
  }
  // They look as the letters beside them, and not as they did, unless their line has come back with them.
  const decisions = new Decisions(ydoc, lineageOf(ydoc), letters)
  const { tr } = view.state
  const { marks: types } = tr.doc.type.schema
  const looksOf = (letter: Y.ID) => (now: readonly Mark[]) => {
    const lost = decisions.lostMarksOf(letter).flatMap(({ mark, attrs }) => types[mark]?.create(attrs) ?? [])
    const comments = now.filter(({ type }) => type.name === 'comment')
    return lost.reduce<readonly Mark[]>((all, mark) => mark.addToSet(all), comments)
  }
  const returned = rangesOf(pieces)
  const isAlone = ([old]: [Y.ID, Y.ID]) => {
    const holder = holderOf(Y.getItem(ydoc.store, old) as Y.Item)
    return !holder || !Y.isDeleted(returned, holder.id)
  }
  const wanted: Wanted = new Map(made.filter(isAlone).map(([, id]) => [keyOf(id), looksOf(id)]))
  giveMarks(tr, wanted, placesOf([...wanted.keys()], binding, tr.doc))
  if (tr.docChanged) send(view, tr.setMeta(TRACK_SKIP, true), false)
}

/**
 * An undo takes away what its user had made of lines, and with it words of others for which these have no place any more, though nobody
 * wants them gone. They stand again where they stood, until the step is done again.
 */
export function returnWanted(change: Y.Transaction, manager: UndoManager): void {
  const { doc: ydoc, beforeState } = change
  const lineage = lineageOf(ydoc)
  const written = manager.taken.map(step => lineage.writtenBy(step))
  const heirOf = lineage.heirs()
  const lost: Y.ID[] = []
  Y.iterateDeletedStructs(change, change.deleteSet, item => {
    const { id, length } = item
    const stood = id.clock < (beforeState.get(id.client) ?? 0)
    if (!stood || !(item instanceof Y.Item) || !(item.content instanceof Y.ContentString)) return
    if (!lineage.hasKin(id, length)) return // his own, and no copy
    for (const letter of lettersIn([[id.client, id.clock, length]])) {
      const isOthers = lineage.rootOf(letter).client !== ydoc.clientID
      if (isOthers && !heirOf(letter) && !written.some(isWritten => isWritten(letter))) lost.push(letter)
    }
  })
  if (!lost.length) return
  const wishes = new Wishes(ydoc, lineage)
  const decisions = new Decisions(ydoc, lineage)
  const inHand = rangesOf(returnsTakenBack(change, lineage).map(id => ({ id, length: 1 })))
  const missing = lost.filter(
    letter => !Y.isDeleted(inHand, letter) && !wishes.against(letter).length && !decisions.goes(letter),
  )
  if (!missing.length) return
  const made = manager.bringBack(rangesOf(withHolders(missing, ydoc, lineage)))
  logStanding(ydoc, made)
  if (manager.turned)
    claim(
      manager.turned,
      made.map(([, id]) => ({ id, length: 1 })),
    )
}

const isLine = (item: Y.Item): boolean => !!nodeOf(item)?.isTextblock

function firstLineIn(item: Y.Item): Y.Item | undefined {
  if (isLine(item)) return item
  for (const child of childrenOf(item)) {
    const line = child.parentSub === null && child.deleted ? firstLineIn(child) : undefined
    if (line) return line
  }
  return undefined
}

/** Whether a letter stands in a line. */
function isIn(line: Y.Item, letter: Y.ID, { store }: Y.Doc, lineage: Lineage): boolean {
  const heir = lineage.heirOf(letter)
  let at = heir ? (Y.getItem(store, heir) as Y.Item | null) : null
  while (at && !isLine(at)) at = holderOf(at)
  return at === line
}

/** What stood below a line until the next thing that is still there: the first line of each. */
function* goneBelow(upper: Y.Item): Generator<Y.Item> {
  for (let at: Y.Item | null = upper; at; at = holderOf(at))
    for (let next = at.right; next; next = next.right) {
      if (!next.deleted) return
      const line = isKept(next) ? firstLineIn(next) : undefined
      if (line) yield line
    }
}

/** The line of which a line has the end, where its own went by a decision: that one has gone into it, and is not missing. */
function endOf(upper: Y.ID, { store }: Y.Doc, decisions: Decisions): Y.Item | undefined {
  const item = Y.getItem(store, upper) as Y.Item
  if (!isLine(item) || !decisions.goes(upper)) return undefined
  return [...goneBelow(item)].find(({ id }) => !decisions.goes(id))
}

/** The line that stood below another one, and has gone into it by a decision. Between the two there may be others that went whole. */
export function joinedTo(upper: Y.Item, ydoc: Y.Doc, lineage: Lineage): Y.Item | undefined {
  let empty: Y.Item | undefined
  for (const line of goneBelow(upper)) {
    if (lineage.heirOf(line.id)) return empty // somebody has moved it since
    const words = [...wordsIn(line)]
    if (words.some(word => isIn(upper, word, ydoc, lineage))) return line
    if (!words.length) empty ??= line
  }
  return empty
}

/** Those that a decision had joined, and that should be two. */
function joinedLines(letters: readonly IdRange[], ydoc: Y.Doc, decisions: Decisions, lineage: Lineage) {
  // Several decisions may name the same end.
  const standing = new Set(lettersStanding(letters, lineage).map(id => Y.getItem(ydoc.store, id) as Y.Item))
  return [...standing].flatMap(upper => {
    const isApart = isLine(upper) && decisions.hasGone(upper.id) && !decisions.goes(upper.id)
    const lower = isApart ? joinedTo(upper, ydoc, lineage) : undefined
    return lower ? [{ upper, lower }] : []
  })
}

/** What an element was when it went. */
function nodeLike(item: Y.Item, { nodes }: Schema): { type: NodeType; attrs: Attrs } {
  const values = [...(item.content as Y.ContentType).type._map].filter(([, value]) => isKept(value))
  const attrs = Object.fromEntries(values.map(([name, { content }]) => [name, content.getContent()[0]]))
  return { type: nodes[nodeOf(item)!.name], attrs }
}

/** Parts them again. To be called when their words are back. */
export function partAgain(letters: readonly IdRange[], binding: ProsemirrorBinding, view: EditorView): void {
  const { doc: ydoc } = binding
  if (!letters.length) return
  let lineage = lineageOf(ydoc)
  const decisions = new Decisions(ydoc, lineage, letters)
  for (const { upper, lower } of joinedLines(letters, ydoc, decisions, lineage).toReversed()) {
    const end = upper.id
    const heirs = [...wordsIn(lower)].flatMap(id => lineage.heirOf(id) ?? []).map(keyOf)
    const { tr } = view.state
    const places = placesOf([keyOf(end), ...heirs], binding, tr.doc)
    const line = places.get(keyOf(end))
    const node = line === undefined ? null : tr.doc.nodeAt(line)
    if (!node?.isTextblock) continue
    const behind = line! + 1 + node.content.size
    const first =
      heirs.map(heir => places.get(heir) ?? behind).find(place => place > line! && place < behind) ?? behind
    const types: ReturnType<typeof nodeLike>[] = []
    for (let at: Y.Item | null = lower; at?.deleted; at = holderOf(at))
      types.unshift(nodeLike(at, view.state.schema))
    if (!canSplit(tr.doc, first, types.length, types)) continue
    tr.split(first, types.length, types)
    const start = Y.getState(ydoc.store, ydoc.clientID)
    send(view, tr.setMeta(TRACK_SKIP, true).setMeta('uiEvent', PARTED_AGAIN), false)
    // Several may do so at once: one of the lines stays, with all that is in it.
    const made = lineSince(ydoc, start)
    if (made) logReturned(ydoc, [[lower.id, made]])
    lineage = lineageOf(ydoc)
  }
}

function* wordsIn(line: Y.Item): Generator<Y.ID> {
  for (const { id, length, content, parentSub, countable } of childrenOf(line)) {
    if (parentSub !== null || !countable) continue
    if (content instanceof Y.ContentType && content.type instanceof Y.XmlText) {
      for (let item = content.type._start; item; item = item.right)
        if (item.content instanceof Y.ContentString)
          yield* lettersIn([[item.id.client, item.id.clock, item.length]])
    } else yield* lettersIn([[id.client, id.clock, length]])
  }
}
