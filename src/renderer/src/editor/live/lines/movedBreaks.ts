// Line breaks that others have made among letters which an undo puts elsewhere: they go along, as the words of others do.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { isItem } from '../../input/listSeams'
import { type Letter, LINE } from './letters'
import type { Move } from './plan'
import type { Successors } from './rebase'

export interface MovedBreak {
  /** Where the line is parted now, behind so many letters of a move that goes there as well. */
  at: number
  offset: number
  /** The line that had begun there. */
  line: Letter
  /** What is left in it belongs to the line before it again: that one stays. */
  isJoined: boolean
}

/** Where two letters stand side by side again between which a line begins now. */
export function movedBreaks(
  letters: readonly Letter[],
  successors: Successors,
  moveOf: ReadonlyMap<Letter, Move>,
): MovedBreak[] {
  const isWord = (letter: Letter) => letter.before >= 0 && !letter.follows && letter.char !== LINE
  const breaks: MovedBreak[] = []
  let parted: Letter | undefined
  letters.forEach((line, i) => {
    if (line.char !== LINE || line.before < 0) return
    const left = letters.slice(0, i).findLast(isWord)
    const right = letters.slice(i).find(isWord)
    const [above, below] = [left, right].map(letter => letter && successors.get(letter))
    const isMoved = !!above && !!below && above !== left && below !== right && above.char !== LINE
    if (line.after < 0 || line.givesWay || !isMoved || below.after !== above.after + 1) {
      parted = line
      return
    }
    const strays = letters.slice(0, i).filter(letter => moveOf.get(letter)?.at === below.after)
    const isJoined = !!parted && parted.after >= 0 && !parted.givesWay
    breaks.push({ at: below.after, offset: strays.length, line, isJoined })
  })
  return breaks
}

export function partAt(tr: Transaction, at: number): Transaction {
  const $at = tr.doc.resolve(at)
  const item: PmNode | null = $at.depth > 1 && !$at.index(-1) ? $at.node(-1) : null
  return tr.split(at, item && isItem(item) ? 2 : 1)
}
