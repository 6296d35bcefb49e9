// Comments that are typed and not sent: each belongs to its cell, and goes where that goes.

import { draftIn } from '../../../lib/drafts'
import { offerOrphan } from '../../../lib/orphans'
import type { OpenListener } from '../../commands'
import type { CellKey } from '../../model/records'
import { draftBox, draftsOfSheet } from '../../model/threads'
import { forward, onMove } from '../../model/together/moves'

/** With its cell gone, the words go on in a card. */
export const followDrafts: OpenListener = ({ book, screen: { drafts } }) =>
  onMove(book.ydoc, (sheetId, move) => {
    const start = draftsOfSheet(sheetId)
    const moved = drafts.filled(start).flatMap(([box, text]) => {
      const from = box.slice(start.length) as CellKey
      const to = forward(move, from)
      return to === from ? [] : [{ box, text, to }]
    })
    for (const { box } of moved) drafts.set(box, '')
    for (const { box, text, to } of moved) {
      if (to) drafts.set(draftBox(sheetId, to), text)
      else {
        const field = document.activeElement as HTMLTextAreaElement | null
        const caret = draftIn(field)?.box === box ? field!.selectionEnd : undefined
        const message = 'حُذفت الخلية التي كتبت لها هذا التعليق، فلم يُضف'
        offerOrphan(book.ydoc, { message, text, caret })
      }
    }
  })
