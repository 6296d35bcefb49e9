// After an undo of this user's own: what others wrote in lines that it takes away, or puts elsewhere, follows the words that
// it belongs to.
import type { Node as PmNode } from '@tiptap/pm/model'
import * as Y from 'yjs'
import { rangesOf } from '../../../lib/undo'
import { hasRevisions } from '../../review'
import { movedLines, movedPlaces } from '../../review/movedLines'
import { holderOf, keyOf, type Lineage } from '../../undo/copies'
import type { Arrival } from './arrival'
import { copiesIn, letterMoves, markLetters, successorsOf } from './following'
import { type Letter, LINE } from './letters'
import { filledLines, leftItems, linesInCells } from './lineMoves'
import type { Steps } from './plan'
import type { Successors } from './rebase'

/**
 * Tells whether a letter has come to what goes: to what the step had written that an undo takes back, or to a copy that gives way.
 * Others may stand beside these as well: the binding leaves in its place what the old and the new words of a line have in common,
 * and words may have been pasted into a line.
 */
function cameToTest({ change: { doc, origin }, givingWay }: Arrival): (letter: Y.ID) => boolean {
  const step = origin instanceof Y.UndoManager ? origin.currStackItem : null
  if (!step) return () => true
  const { clients } = Y.mergeDeleteSets([
    step.insertions,
    rangesOf(givingWay.map(({ id }) => ({ id, length: 1 }))),
  ])
  const goes = ({ client, clock }: Y.ID, end = clock) =>
    !!clients.get(client)?.some(range => range.clock <= end && range.clock + range.len > clock)
  return letter => {
    for (let id = letter; ; ) {
      const item = Y.getItem(doc.store, id)
      if (!(item instanceof Y.Item) || goes(item.id, id.clock)) return true
      if (!item.origin) {
        const text = holderOf(item)
        const line = text && holderOf(text)
        return !text || goes(text.id) || (!!line && goes(line.id))
      }
      id = item.origin
    }
  }
}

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

/** Of lines that were moved while changes are tracked, the old ones stand again: the new ones live on in them. */
function followMoved(successors: Successors, letters: readonly Letter[], before: PmNode): void {
  const moved = hasRevisions(before) ? movedLines(before, true) : []
  if (!moved.length) return
  const standing = new Map(letters.map(letter => [letter.before, letter]))
  for (const [struck, inserted] of moved.flatMap(line => [...movedPlaces(line)])) {
    const [old, now] = [standing.get(struck), standing.get(inserted)]
    if (old && now && old.after >= 0 && !successors.get(now)) successors.set(now, old)
  }
}

/** `left` is what the undo has left of its step. */
export function planUndo(arrival: Arrival, letters: readonly Letter[], left: ReadonlySet<Y.Item>): Steps {
  const { givingWay, lineage } = arrival
  const cameTo = cameToTest(arrival)
  markLetters(
    letters,
    [...givingWay, ...left],
    ({ follows, givesWay }) => follows && !givesWay,
    ({ id }, last) =>
      (last.givesWay ? !lineage.hasRivals(id) : last.after < 0 && !!lineage.heirOf(last.id)) && cameTo(id),
  )
  const returned = returnedLines(letters, lineage)
  const successors = successorsOf(letters, lineage, returned)
  followMoved(successors, letters, arrival.before.doc)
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
  const lineMoves = [...inCells, ...leftItems(letters, successors, left, arrival)]
  const fillers = new Set(lineMoves.map(({ filler }) => filler))
  const carried = new Set(lineMoves.flatMap(({ letters, start }) => [start, ...letters]))
  const isStray = (letter: Letter) => letter.follows && letter.char !== LINE && !carried.has(letter)
  const { moves, moveOf } = letterMoves(letters, successors, isStray, true)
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
    copies: copiesIn(successors, lineage),
    returned: letters.filter(letter => letter.char !== LINE && letter.after >= 0 && isGone(letter)),
    lines: letters
      .filter(
        (letter, i) =>
          letter.char === LINE && (isGone(letter) || isLeftEmpty(letter, i) || fillers.has(letter)),
      )
      .flatMap(({ id }) => [id, lineage.wholeGivingWay(id) ?? id]),
  }
}
