// What was deleted here lately, until everyone else must have heard of it: whoever splits or joins the line before he has,
// copies the letters, and they would come back.
import * as Y from 'yjs'
import type { Letter } from './letters'
import { movesLines, type Unseen } from './seen'

interface Deleted {
  id: Y.ID
  char: string
  /** This device wrote a copy of it elsewhere. */
  isCopied: boolean
}

const REMEMBERED = 5000

export class OwnDeletions {
  #letters: Deleted[] = []

  note(change: Y.Transaction): void {
    if (!change.deleteSet.clients.size) return
    const isCopied = movesLines(change)
    const letters: Deleted[] = []
    Y.iterateDeletedStructs(change, change.deleteSet, item => {
      if (!(item instanceof Y.Item) || letters.length > REMEMBERED) return
      const { id, content } = item
      if (!(content instanceof Y.ContentString)) return
      for (const [i, char] of content.str.split('').entries())
        letters.push({ id: Y.createID(id.client, id.clock + i), char, isCopied })
    })
    if (letters.length) this.#letters = [...this.#letters, ...letters].slice(-REMEMBERED)
  }

  /** The copies, among what a delivery brings, of letters that its sender had not heard to be deleted. */
  copiesIn(
    change: Y.Transaction,
    copying: Unseen['copying'],
    letters: readonly Letter[],
    sources: ReadonlySet<Letter>,
  ): Letter[] {
    const made = letters
      .filter(({ before, after }) => before < 0 && after >= 0)
      .filter(each => !sources.has(each))
    if (!made.length || !this.#letters.length || !copying) return []
    const returned = this.#letters
      // When both have written copies, one of them takes back the other's.
      .filter(({ isCopied }) => !isCopied || change.doc.clientID < copying.by)
      .filter(({ id }) => !Y.isDeleted(change.deleteSet, id) && copying.isCopied(id))
      .sort((a, b) => a.id.client - b.id.client || a.id.clock - b.id.clock)
    const copies: Letter[] = []
    let from = 0
    for (const { char } of returned) {
      const at = made.findIndex((letter, i) => i >= from && letter.char === char)
      if (at < 0) return []
      copies.push(made[at])
      from = at + 1
    }
    return copies
  }
}
