// The sheet that this user is in, when another device deletes it: his next keys would land in another sheet. So it is with one
// in which he wrote what the other had not seen.

import type * as Y from 'yjs'
import { tr } from '../../../i18n'
import { offerOrphan } from '../../../lib/orphans'
import type { OpenListener, SheetController } from '../../commands'
import { deletedUnseen } from '../../model/together/deletedSheets'
import { editOf } from '../../model/undo/edits'
import { takeBack } from '../../model/undo/takingBack'

type SheetMap = Y.Map<unknown>

/** Of a deleted sheet, as long as its deletion is being told. */
const nameOf = (map: SheetMap): string => String(map._map.get('name')?.content.getContent().at(-1))

function offerSheet(ctl: SheetController, id: string, map: SheetMap, change: Y.Transaction): void {
  const { book, editing } = ctl
  const edit = editing.edit?.sheetId === id ? editing.edit : null
  const isShown = id === ctl.state.sheetId
  const sel = edit?.sel ?? (isShown ? ctl.sel : null)
  const { maps, order } = editOf(book, change, [])
  const ofSheet = maps.flatMap(({ path, writes }) =>
    path.length ? [] : [{ path, writes: writes.filter(({ from }) => from === id) }],
  )
  const putBack = (text: string) => {
    // He who deleted it may have undone that.
    if (!book.sheet(id)) book.transact(() => takeBack(book, { moves: [], maps: ofSheet, order }, false))
    if (!book.sheet(id)) return
    ctl.visitSheet(id)
    if (sel) ctl.select(sel)
    if (edit) editing.start(text, 'edit')
    else ctl.focusGrid()
  }
  if (edit) editing.cancel()
  const message = tr(`حُذفت الورقة «${nameOf(map)}» على جهاز آخر.`)
  offerOrphan(book.ydoc, {
    message,
    text: edit?.text,
    caret: edit?.caret ?? (isShown ? 0 : undefined),
    putBack,
  })
}

export const followSheets: OpenListener = ctl => {
  const { book, editing } = ctl
  const onSheets = ({ changes }: Y.YMapEvent<SheetMap>, change: Y.Transaction) => {
    const id = editing.edit?.sheetId ?? ctl.state.sheetId
    for (const each of new Set([id, ...deletedUnseen(book, change)])) {
      const deleted = changes.keys.get(each)
      if (deleted?.action !== 'delete') continue
      const map: SheetMap = deleted.oldValue
      // After going back to a version, another one has taken its place.
      if (!change.local && !book.sheetByName(nameOf(map))) offerSheet(ctl, each, map, change)
      else if (each === id) editing.cancel()
    }
  }
  book.sheetsMap.observe(onSheets)
  return () => book.sheetsMap.unobserve(onSheets)
}
