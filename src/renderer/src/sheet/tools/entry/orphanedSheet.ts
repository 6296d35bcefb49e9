// The sheet that this user is in, when another device deletes it: his next keys would land in another sheet.

import type * as Y from 'yjs'
import { tr } from '../../../i18n'
import { offerOrphan } from '../../../lib/orphans'
import type { OpenListener, SheetController } from '../../commands'
import { editOf } from '../../model/undo/edits'
import { takeBack } from '../../model/undo/takingBack'

type SheetMap = Y.Map<unknown>

/** Of a deleted sheet, as long as its deletion is being told. */
const nameOf = (map: SheetMap): string => String(map._map.get('name')?.content.getContent().at(-1))

function offerSheet(ctl: SheetController, id: string, map: SheetMap, change: Y.Transaction): void {
  const { book, editing } = ctl
  const edit = editing.edit?.sheetId === id ? editing.edit : null
  const sel = edit?.sel ?? ctl.sel
  const { maps, order } = editOf(book, change, [])
  const ofSheet = maps.flatMap(({ path, writes }) =>
    path.length ? [] : [{ path, writes: writes.filter(({ from }) => from === id) }],
  )
  const putBack = (text: string) => {
    // He who deleted it may have undone that.
    if (!book.sheet(id)) book.transact(() => takeBack(book, { moves: [], maps: ofSheet, order }, false))
    if (!book.sheet(id)) return
    ctl.visitSheet(id)
    ctl.select(sel)
    if (edit) editing.start(text, 'edit')
    else ctl.focusGrid()
  }
  if (edit) editing.cancel()
  const message = tr(`حُذفت الورقة «${nameOf(map)}» على جهاز آخر.`)
  offerOrphan(book.ydoc, { message, text: edit?.text, caret: edit?.caret ?? 0, putBack })
}

export const followSheets: OpenListener = ctl => {
  const { book, editing } = ctl
  const onSheets = ({ changes }: Y.YMapEvent<SheetMap>, change: Y.Transaction) => {
    const id = editing.edit?.sheetId ?? ctl.state.sheetId
    const deleted = changes.keys.get(id)
    if (deleted?.action !== 'delete') return
    const map: SheetMap = deleted.oldValue
    // After going back to a version, another one has taken its place.
    if (change.local || book.sheetByName(nameOf(map))) editing.cancel()
    else offerSheet(ctl, id, map, change)
  }
  book.sheetsMap.observe(onSheets)
  return () => book.sheetsMap.unobserve(onSheets)
}
