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

interface Found {
  letter: Y.ID
  /** He had brought it back already: whoever has put it elsewhere had not heard of that, and may take it away so too. */
  isReturned: boolean
}

export class FoundElsewhere {
  /** By the letters that somebody wrote: those that he had deleted. */
  readonly #found = new Map<string, Found>()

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
    for (const letter of standing)
      this.#found.set(keyOf(lineage.rootOf(letter)), { letter, isReturned: false })
    return standing
  }

  /** What he has brought back himself, and others have put elsewhere since, without having heard of it. Ask in `afterTransaction`. */
  follow({ doc, deleteSet }: Y.Transaction, lineage: Lineage): void {
    const own = deleteSet.clients.get(doc.clientID) ?? []
    const isReturn = (letter: Y.ID) => lineage.isRestored(letter) && !!lineage.heirOf(letter)
    for (const { clock, len } of own)
      for (const range of lineage.among([doc.clientID, clock, len], isReturn))
        for (const letter of lettersIn([range]))
          this.#found.set(keyOf(lineage.rootOf(letter)), { letter, isReturned: true })
  }

  /** What this user has deleted again is not to stand anywhere, whoever brings it back and takes that back. */
  forgetUnwanted(change: Y.Transaction): void {
    const letters = this.#found.size ? unwantedBy(change) : []
    if (!letters.length) return
    for (const root of lettersIn(rootsOf(letters, lineageOf(change.doc)))) this.#found.delete(keyOf(root))
  }

  /** Those that have just gone as others have taken something back. Ask in `afterTransaction`. */
  lostWith(change: Y.Transaction): Y.ID[] {
    if (!this.#found.size) return []
    const lineage = lineageOf(change.doc)
    const hasKin = ([client, ranges]: [number, { clock: number; len: number }[]]) =>
      ranges.some(({ clock, len }) => lineage.hasKin(Y.createID(client, clock), len))
    if (![...change.deleteSet.clients].some(hasKin)) return []
    const heirOf = lineage.heirs()
    const isNoted = !!givenWayIn(change)
    const gone = [...this.#found].filter(
      ([, { letter, isReturned }]) => (isNoted || isReturned) && !heirOf(letter),
    )
    for (const [root] of gone) this.#found.delete(root)
    // All others had gone before, and whoever wanted that may be forgotten by now.
    const isTaken = (letter: Y.ID) =>
      lineage.endsOf(lineage.rootOf(letter)).some(end => Y.isDeleted(change.deleteSet, end))
    const wishes = new Wishes(change.doc, lineage)
    const decisions = new Decisions(change.doc, lineage)
    const isWanted = (letter: Y.ID) => !wishes.against(letter).length && !decisions.goes(letter)
    return gone.flatMap(([, { letter }]) => (isTaken(letter) && isWanted(letter) ? [letter] : []))
  }
}

/** They stand where they stood before he deleted them. */
export function standWhereTheyStood(letters: readonly Y.ID[], ydoc: Y.Doc, manager: UndoManager): void {
  if (!letters.length) return
  const made = manager.bringBack(rangesOf(withHolders(letters, ydoc, lineageOf(ydoc))))
  logStanding(ydoc, made)
  followInHistory(manager, made)
}
