// Testing: two windows on one workbook. What one writes reaches the other at once.

import * as Y from 'yjs'
import { BEFORE_DELIVERY, takeDelivery } from '../../../../common/sync/delivery'
import { Workbook } from '../model/workbook'
import { bookOf, type Typed } from './books'

export function twoWindows(rows: readonly (readonly Typed[])[]) {
  const here = bookOf(rows)
  const book = new Workbook(new Y.Doc())
  Y.applyUpdate(book.ydoc, Y.encodeStateAsUpdate(here.book.ydoc))
  const link = (from: Y.Doc, to: Y.Doc) =>
    from.on('update', (update, origin) => {
      if (origin === 'line') return
      to.emit(BEFORE_DELIVERY, [to])
      Y.applyUpdate(to, update, 'line')
    })
  link(here.book.ydoc, book.ydoc)
  link(book.ydoc, here.book.ydoc)
  return { here, there: { book, sheet: book.sheets()[0] } }
}

/** Copies of a workbook on devices with these client ids, for a line between them. */
export function copiesOf({ ydoc: first }: Workbook, clientIDs: readonly number[]) {
  const state = Y.encodeStateAsUpdate(first)
  return clientIDs.map(clientID => {
    const ydoc = Object.assign(new Y.Doc(), { clientID })
    Y.applyUpdate(ydoc, state)
    return { ydoc, book: new Workbook(ydoc) }
  })
}

/** Brings all that one copy has to the other, as the server does when a window joins. */
export function bring(from: Workbook, to: Workbook): void {
  const update = Y.encodeStateAsUpdate(from.ydoc, Y.encodeStateVector(to.ydoc))
  takeDelivery(to.ydoc, { updates: [update], stateVector: Y.encodeStateVector(from.ydoc) }, 'remote')
}
