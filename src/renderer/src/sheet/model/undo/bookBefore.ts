// The whole workbook as it was before a change that replaces it: what this window had written without the others having heard of it
// is in there, too.

import * as Y from 'yjs'
import { BOOK_PROPS } from '../records'
import { Workbook } from '../workbook'
import { copyBefore, listBefore, valueBefore } from './edits'

/** To be asked while the change is being told: later the document has forgotten what it replaced. */
export function bookBefore({ sheetsMap, order, props }: Workbook, change: Y.Transaction): Workbook {
  const was = new Workbook(new Y.Doc())
  was.ydoc.transact(() => {
    for (const id of sheetsMap._map.keys()) {
      const map = valueBefore(sheetsMap, id, change)
      if (map) was.sheetsMap.set(id, copyBefore(map, change).make())
    }
    was.order.push(listBefore(order, change))
    for (const name of BOOK_PROPS) {
      const value = valueBefore(props, name, change)
      if (value !== null) was.props.set(name, value)
    }
  })
  return was
}
