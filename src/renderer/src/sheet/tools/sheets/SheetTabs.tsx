// The strip of sheet tabs.

import { type DragEvent, type MouseEvent, memo, useEffect, useRef } from 'react'
import { tr } from '../../../i18n'
import { takesDrops } from '../../../lib/drag'
import { Icon, selectOnce, stop, tabKeys } from '../../../ui'
import { useController, useWatch } from '../../commands'
import { LONGEST_NAME } from '../../model/resultSheets'
import type { Sheet } from '../../model/workbook'
import { placeOf, renaming, visibleSheets } from './commands'
import { tabItems } from './tabMenu'
import './sheets.css'

/**
 * A drag type of its own lets a tab tell a dragged sheet from dragged text or files.
 */
const DRAGGED = 'text/sheet'

/**
 * Draws the visible sheets in workbook order. The sheet whose id is in renaming gets a name field
 * in place of its tab, so there is at most one field. startRenaming sets that id, and the field
 * clears it when it ends.
 */
export function SheetTabs() {
  const { cmd } = useController()
  const sheets = useWatch(ctl => visibleSheets(ctl.book))
  const renamed = useWatch(ctl => renaming.get(ctl).id)
  return (
    <div className="sheet-tabs" role="tablist" aria-label={tr('أوراق المصنف')} onKeyDown={tabKeys}>
      <button
        type="button"
        className="icon-btn"
        aria-label={tr('إضافة ورقة')}
        title={tr('ورقة جديدة')}
        onMouseDown={stop}
        onClick={() => cmd.addSheet()}
      >
        <Icon name="plus" size={16} />
      </button>
      {sheets.map(sheet =>
        sheet.id === renamed ? (
          <NameField key={sheet.id} sheet={sheet} />
        ) : (
          <Tab key={sheet.id} sheet={sheet} />
        ),
      )}
    </div>
  )
}

/**
 * With memo, a new render of the strip passes over tabs whose sheet is the same object; the name,
 * colour and active state come through useWatch instead of props.
 */
const Tab = memo(({ sheet }: { sheet: Sheet }) => {
  const ctl = useController()
  const { id } = sheet
  const { name, color, active } = useWatch(() => ({
    name: sheet.name,
    color: sheet.field('color'),
    active: ctl.sheet === sheet,
  }))
  const tab = useRef<HTMLButtonElement>(null)
  // Brings the tab into view when its sheet becomes active by other means than a click, such as
  // the keys that step through sheets.
  useEffect(() => {
    if (active) tab.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [active])

  const onClick = () => {
    if (ctl.editing.pointing) ctl.visitSheet(id)
    else ctl.showSheet(id)
    // The click has left the focus on the tab's button, and the grid needs it for the next keys.
    ctl.focusGrid()
  }
  // The sheet is shown before its menu opens, and if it can't be shown there is no menu.
  const onMenu = (event: MouseEvent) => {
    event.preventDefault()
    if (ctl.showSheet(id)) ctl.openMenu(event.clientX, event.clientY, tabItems(ctl, sheet), 'sheet')
  }
  // The target is a place among all sheets, hidden ones included. With A, a hidden B and C, a drop
  // on C asks for place 2, though C is the second tab. A drop on the dragged tab itself does
  // nothing.
  const onDrop = ({ dataTransfer }: DragEvent) => {
    const moved = dataTransfer.getData(DRAGGED)
    if (moved && moved !== id) ctl.cmd.moveSheet(moved, placeOf(ctl.book, id))
  }
  return (
    <button
      ref={tab}
      type="button"
      role="tab"
      className={active ? 'sheet-tab active' : 'sheet-tab'}
      aria-selected={active}
      tabIndex={active ? 0 : -1}
      dir="auto"
      draggable
      style={{ borderBottomColor: color }}
      onClick={onClick}
      onDoubleClick={() => ctl.cmd.startRenaming(id)}
      onKeyDown={event => {
        if (event.key !== 'F2') return
        event.preventDefault() // the sheet has the key for its active cell
        // The strip then draws the name field in place of this tab.
        ctl.cmd.startRenaming(id)
      }}
      onContextMenu={onMenu}
      onDragStart={event => event.dataTransfer.setData(DRAGGED, id)}
      {...takesDrops(
        (event: DragEvent) => event.dataTransfer.types.includes(DRAGGED) && event.preventDefault(),
      )}
      onDrop={onDrop}
      onDragEnd={() => ctl.focusGrid()}
    >
      {name}
    </button>
  )
})

/**
 * The text is read once, at the blur. Enter, Escape and a click elsewhere all end in end(), and
 * cancelled is what tells Escape from the others.
 */
function NameField({ sheet }: { sheet: Sheet }) {
  const ctl = useController()
  // A ref and not state, because blur() calls end() at once, before a new render could deliver a
  // changed state.
  const cancelled = useRef(false)
  const end = (field: HTMLInputElement) => {
    // The field gives up its claim on the focus before returnFocus hands it on.
    field.removeAttribute('data-keeps-focus')
    renaming.set(ctl, { id: null })
    // An empty name is ignored by the command, and one that another sheet has opens a message; the
    // field is closed in both cases.
    if (!cancelled.current) ctl.cmd.renameSheet(sheet.id, field.value)
    ctl.returnFocus()
  }
  return (
    <input
      ref={selectOnce}
      className="sheet-name"
      dir="auto"
      autoFocus
      data-keeps-focus
      aria-label={tr('إعادة تسمية')}
      defaultValue={sheet.name}
      maxLength={Math.max(LONGEST_NAME, sheet.name.length)}
      onBlur={event => end(event.currentTarget)}
      onKeyDown={event => {
        // While an input method is composing, Enter and Escape belong to it and must not end the
        // naming.
        if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return
        event.preventDefault()
        cancelled.current = event.key === 'Escape'
        event.currentTarget.blur()
      }}
    />
  )
}
