// What this user has wanted back by an undo, and has found standing elsewhere, as others had pasted it or brought it back there. Once they
// take that back, it stands where his undo would have put it: nobody wants it gone.
import * as Y from 'yjs'
import { rangesOf, type Step, type UndoManager } from '../../../lib/undo'
import { keyOf, type Lineage, lineageOf, logStanding } from '../../undo/copies'
import { Decisions } from '../../undo/decisions'
import { givenWayIn } from '../../undo/givenWay'
import { lettersIn, rootsOf } from '../../undo/told'
import { withHolders } from '../../undo/wholes'
import { unwantedBy, Wishes } from '../../undo/wishes'
import { followInHistory } from './history'

export class FoundElsewhere {
  /** By the letters that somebody wrote: those that he had deleted. */
  readonly #found = new Map<string, Y.ID>()

  /** Of the steps that an undo has taken back. Answers the letters. Ask in `afterTransaction`. */
  note(change: Y.Transaction, taken: readonly Step[], lineage: Lineage): Y.ID[] {
    const heirOf = lineage.heirs()
    const standing: Y.ID[] = []
    for (const { deletions } of taken)
      Y.iterateDeletedStructs(change, deletions, item => {
        const { id, length } = item
        if (!(item instanceof Y.Item) || item.redone || !item.countable || !lineage.hasKin(id, length)) return
        for (const letter of lettersIn([[id.client, id.clock, length]]))
          if (heirOf(letter)) standing.push(letter)
      })
    for (const letter of standing) this.#found.set(keyOf(lineage.rootOf(letter)), letter)
    return standing
  }

  /** What this user has deleted again is not to stand anywhere, whoever brings it back and takes that back. */
  forgetUnwanted(change: Y.Transaction): void {
    const letters = this.#found.size ? unwantedBy(change) : []
    if (!letters.length) return
    for (const root of lettersIn(rootsOf(letters, lineageOf(change.doc)))) this.#found.delete(keyOf(root))
  }

  /** Those that have just gone as others have taken something back. Ask in `afterTransaction`. */
  lostWith(change: Y.Transaction): Y.ID[] {
    if (!this.#found.size || !givenWayIn(change)) return []
    const lineage = lineageOf(change.doc)
    const heirOf = lineage.heirs()
    const gone = [...this.#found].filter(([, letter]) => !heirOf(letter))
    for (const [root] of gone) this.#found.delete(root)
    // All others had gone before, and whoever wanted that may be forgotten by now.
    const isTaken = (letter: Y.ID) => lineage.endsOf(letter).some(end => Y.isDeleted(change.deleteSet, end))
    const wishes = new Wishes(change.doc, lineage)
    const decisions = new Decisions(change.doc, lineage)
    const isWanted = (letter: Y.ID) => !wishes.against(letter).length && !decisions.goes(letter)
    return gone.flatMap(([, letter]) => (isTaken(letter) && isWanted(letter) ? [letter] : []))
  }
}

/** They stand where they stood before he deleted them. */
export function standWhereTheyStood(letters: readonly Y.ID[], ydoc: Y.Doc, manager: UndoManager): void {
  if (!letters.length) return
  const made = manager.bringBack(rangesOf(withHolders(letters, ydoc, lineageOf(ydoc))))
  logStanding(ydoc, made)
  followInHistory(manager, made)
}
