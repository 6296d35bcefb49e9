// What somebody else does at once, such as taking back all his work when he leaves without saving: it can be taken back in turn,
// wherever rows, columns and cells have moved since.

import type * as Y from 'yjs'
import { onMove } from '../together/moves'
import type { Workbook } from '../workbook'
import { type Edit, editOf, isEmpty, type SheetMove } from './edits'
import { amongGone, rebase } from './rebasing'
import { takeBack } from './takingBack'

export interface OthersEdit {
  edit: Edit
  /** What was moved after it. */
  since: SheetMove[]
}

export class OthersSteps {
  #running: { change: Y.Transaction; moves: SheetMove[] } | null = null
  #noted: OthersEdit[] = []
  readonly stop: () => void

  constructor(private readonly book: Workbook) {
    this.stop = onMove(book.ydoc, (sheetId, move, change) => {
      if (this.#running?.change !== change) this.#running = { change, moves: [] }
      this.#running.moves.push({ sheetId, move })
      for (const { since } of this.#noted) since.push({ sheetId, move })
    })
  }

  /** Ask in `afterTransaction`: later the document has forgotten what the change replaced. */
  read(change: Y.Transaction): OthersEdit {
    const moves = this.#running?.change === change ? this.#running.moves : []
    const edit = { ...editOf(this.book, change, moves), side: [], heard: 0, told: undefined }
    const noted = { edit, since: [] }
    this.#noted.push(noted)
    return noted
  }

  /** Nobody asks for these any more. */
  forget(edits: readonly OthersEdit[]): void {
    this.#noted = this.#noted.filter(each => !edits.includes(each))
  }

  /** One step of undo. */
  takeBack(edits: readonly OthersEdit[]): void {
    const { book } = this
    const { undo } = book
    const { captureTimeout } = undo
    undo.stopCapturing()
    undo.captureTimeout = Number.POSITIVE_INFINITY
    for (const { edit, since } of edits.toReversed()) {
      if (isEmpty(edit)) continue
      const now = rebase(book, edit, since)?.edit ?? edit
      book.transact(() => {
        for (const made of takeBack(book, amongGone(now), false) ?? []) undo.moved(...made)
      })
    }
    undo.captureTimeout = captureTimeout
    undo.stopCapturing()
    this.forget(edits)
  }
}
