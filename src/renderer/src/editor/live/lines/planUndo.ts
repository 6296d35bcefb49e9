// After an undo of this user's own: what others wrote in lines that it takes away, or puts elsewhere, follows the words that
// it belongs to.
import * as Y from 'yjs'
import { keyOf, type Lineage } from '../../undo/copies'
import { movedFrom } from '../../undo/halves'
import type { Arrival } from './arrival'
import { CameTo } from './cameTo'
import { copiesIn, letterMoves, markLetters, successorsOf } from './following'
import { type Letter, LINE } from './letters'
import { filledLines, type LineMove, leftItems, linesInCells } from './lineMoves'
import { movedBreaks } from './movedBreaks'
import type { Steps } from './plan'
import type { Successors } from './rebase'

/** Lines that the undo had to leave, and that it has brought back where they had been as well: there they stand. */
function returnedLines(letters: readonly Letter[], lineage: Lineage): Map<Letter, Letter> {
  const returned = new Map<Letter, Letter>()
  const rootOf = ({ id }: Letter) => keyOf(lineage.rootOf(id))
  const lines = letters.filter(({ char, after }) => char === LINE && after >= 0)
  const left = new Map(lines.filter(({ before }) => before >= 0).map(line => [rootOf(line), line]))
  for (const line of lines) {
    const old = line.before < 0 ? left.get(rootOf(line)) : undefined
    if (!old?.givesWay) continue
    line.givesWay = false
    returned.set(old, line)
  }
  return returned
}

/** Of what was moved while changes are tracked, the old half stands again: a letter of the new one, which is gone, lives on in it. */
function oldHalfTest({ change, lineage }: Arrival): (letter: Y.ID) => Y.ID | undefined {
  const oldOf = movedFrom(change.doc)
  const heirOf = lineage.heirs()
  return letter => {
    for (let id = heirOf(letter) ? undefined : letter; id; id = lineage.sourceOf(id)) {
      const old = oldOf(id)
      const heir = old && heirOf(old)
      if (heir) return heir
    }
  }
}

/** Whether the step that is taken back had begun a line, and not only moved it. */
function hasBegun({ change, lineage }: Arrival, line: Y.ID): boolean {
  const step = (change.origin as Y.UndoManager).currStackItem
  let isBegun = false
  for (let id: Y.ID | undefined = step ? line : undefined; id; id = lineage.sourceOf(id)) {
    if (Y.isDeleted(step!.deletions, id)) return false
    isBegun ||= Y.isDeleted(step!.insertions, id)
  }
  return isBegun
}

/** Whole lines that were begun behind one that the undo takes away, or behind each other there. */
export function begunBehindGone({ binding, change }: Arrival): Y.ID[] {
  const begun: Y.ID[] = []
  Y.iterateDeletedStructs(change, change.deleteSet, item => {
    if (!(item instanceof Y.Item) || (item.parent as unknown) !== binding.type) return
    let last = item
    const isBehind = (next: Y.Item | null) =>
      !!next && Y.compareIDs(next.origin, last.lastId) && !Y.isDeleted(change.deleteSet, next.id)
    for (let next = item.right; isBehind(next); next = next!.right) {
      if (!next!.deleted) begun.push(next!.id)
      last = next!
    }
  })
  return begun
}

/** Lines that others have begun behind one which the undo puts elsewhere: they go along. */
function begunBehindMoved(
  letters: readonly Letter[],
  successors: Successors,
  { binding, change: { doc }, lineage }: Arrival,
): LineMove[] {
  const wasMoved = (id: Y.ID | undefined): boolean =>
    !!id && (lineage.isCarried(id) || wasMoved(lineage.sourceOf(id)))
  /** What others have moved there knows its own place; what they have parted goes back by itself. */
  const isBegun = (line: Letter) => {
    const rest = letters.slice(letters.indexOf(line) + 1).filter(({ before }) => before >= 0)
    const end = rest.findIndex(({ char }) => char === LINE)
    const own = end < 0 ? rest : rest.slice(0, end)
    return !wasMoved(line.id) && own.every(({ after, givesWay }) => after >= 0 && !givesWay)
  }
  const lines = letters.filter(({ char }) => char === LINE)
  const standing = lines.filter(({ after, givesWay }) => after >= 0 && !givesWay)
  const filled = filledLines(letters)
  /** By the lines that go. */
  const places = new Map<Letter, Letter>()
  let above: Letter | undefined
  for (const line of lines) {
    if (line.before < 0) continue
    const last = above
    above = line
    if (!last || line.after < 0 || line.givesWay) continue
    const item = Y.getItem(doc.store, line.id) as Y.Item
    const now = last.after < 0 ? successors.get(last) : undefined
    const place = places.get(last) ?? (now?.givesWay ? undefined : now)
    if (!place || (item.parent as unknown) !== binding.type || !Y.compareIDs(item.origin, last.id)) continue
    if (!isBegun(line)) continue
    if (standing[standing.indexOf(line) - 1] !== place) places.set(line, place)
  }
  return [...places]
    .map(([start, { after }]) => ({
      at: after + 1,
      isBehind: true,
      isItem: false,
      letters: filled.get(start) ?? [],
      start,
    }))
    .reverse()
}

/** `left` is what the undo has left of its step. */
export function planUndo(arrival: Arrival, letters: readonly Letter[], left: ReadonlySet<Y.Item>): Steps {
  const { givingWay, lineage } = arrival
  const cameTo = new CameTo(arrival)
  const halfOf = oldHalfTest(arrival)
  markLetters(
    letters,
    [...givingWay, ...left],
    ({ id, char, before, after, follows, givesWay }) =>
      !givesWay && (follows || (char === LINE && before >= 0 && after >= 0 && cameTo.hasParted(id))),
    ({ id }, last) =>
      (last.givesWay
        ? !lineage.hasRivals(id)
        : last.after < 0 && (!!halfOf(last.id) || !!lineage.heirOf(last.id))) && cameTo.has(id),
  )
  const returned = returnedLines(letters, lineage)
  const successors = successorsOf(letters, lineage, returned)
  const standing = new Map(letters.flatMap(letter => (letter.after < 0 ? [] : [[keyOf(letter.id), letter]])))
  for (const [letter, successor] of successors) {
    const half = successor ? undefined : halfOf(letter.id)
    if (half) successors.set(letter, standing.get(keyOf(half)))
  }
  const filled = filledLines(letters)
  /** Others have remade the line from which its words came, and so they did not come back with their table. */
  const isWithoutPlace = (line: Letter) =>
    !!line.givesWay &&
    !returned.has(line) &&
    filled.has(line) &&
    Y.compareIDs(lineage.heirOf(line.id) ?? null, line.id)
  const inCells = linesInCells(
    letters,
    line => returned.get(line),
    line => line.follows || isWithoutPlace(line),
    arrival,
  )
  const lineMoves = [
    ...inCells,
    ...leftItems(letters, successors, left, arrival),
    ...begunBehindMoved(letters, successors, arrival),
  ]
  const fillers = new Set(lineMoves.map(({ filler }) => filler))
  const carried = new Set(lineMoves.flatMap(({ letters, start }) => [start, ...letters]))
  const isStray = (letter: Letter) => letter.follows && letter.char !== LINE && !carried.has(letter)
  const { moves, moveOf } = letterMoves(letters, successors, isStray, true)
  const breaks = movedBreaks(letters, successors, moveOf, ({ id }) => hasBegun(arrival, id))
  const broken = new Set(breaks.map(({ line }) => line))
  const isGone = (letter: Letter) => letter.givesWay || carried.has(letter)
  /** Lines that others began in what the undo takes away go with it when their words do. */
  const isLeftEmpty = (line: Letter, i: number) => {
    const next = line.follows && letters.slice(i + 1).find(({ after }) => after >= 0)
    return !!next && moveOf.has(next)
  }
  return {
    isUndo: true,
    moves,
    lineMoves,
    breaks,
    copies: copiesIn(successors, lineage),
    returned: letters.filter(letter => letter.char !== LINE && letter.after >= 0 && isGone(letter)),
    lines: letters
      .filter(
        (letter, i) =>
          letter.char === LINE &&
          (isGone(letter) || isLeftEmpty(letter, i) || fillers.has(letter) || broken.has(letter)),
      )
      .flatMap(({ id }) => [id, lineage.wholeGivingWay(id) ?? id]),
  }
}
