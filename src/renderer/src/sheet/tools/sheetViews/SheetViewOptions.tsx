// Sheet View Options: the sheet's views, to switch to, rename, duplicate or delete.

import { type KeyboardEvent, useState } from 'react'
import { tr, trWith } from '../../../i18n'
import { Modal, selectOnce } from '../../../ui'
import { type Hosted, type HostedProps, useController, useWatch } from '../../commands'
import { ListBox } from '../parts'
import { deleteView, duplicateView, renameView } from './sheetViews'
import { ViewButton } from './ViewButton'

export const SHEET_VIEW_OPTIONS: Hosted = { slot: 'viewDialog', View: SheetViewOptions }

/**
 * The field is uncontrolled and hands over its text when it loses the focus. Enter merely moves
 * the focus to the list, and the blur that follows calls onDone, so Enter and a click elsewhere
 * end the same way.
 */
function NameField({ name, onDone }: { name: string; onDone: (name: string) => void }) {
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    const list = event.currentTarget.closest<HTMLElement>('[role="listbox"]')
    // An Enter that confirms an input method's composition is not the end of the name, so it
    // leaves the focus here.
    if (event.key === 'Enter' && !event.nativeEvent.isComposing) list?.focus()
    // The list would take these from the caret.
    else if (/^(Arrow|Page|Home|End)/.test(event.key)) event.stopPropagation()
  }
  return (
    <input
      ref={selectOnce}
      autoFocus
      dir="auto"
      aria-label={tr('اسم العرض')}
      defaultValue={name}
      onKeyDown={onKeyDown}
      onDoubleClick={event => event.stopPropagation()}
      onBlur={({ target }) => onDone(target.value.trim())}
    />
  )
}

/**
 * The picked entry and the view in use are separate: picking only marks what the buttons act on,
 * and the sheet changes through switchTo. Views are identified by name, so renaming and deleting
 * must mend picked as well.
 */
function SheetViewOptions({ onClose }: HostedProps<void>) {
  const ctl = useController()
  const { view } = ctl.cmd
  const names = useWatch(() => view.sheetViews)
  const current = useWatch(() => view.currentSheetView)
  // A temporary view has an empty name, which falls through to the first stored view just as null
  // does.
  const [picked, setPicked] = useState(current || names[0] || '')
  const [isRenaming, setRenaming] = useState(false)
  // The name that a rename was refused for. The alert also needs it to be among the names, so it
  // goes away once the view that holds the name is renamed or deleted.
  const [refused, setRefused] = useState('')
  // True for an empty list, after a deletion, and when the picked view has vanished from
  // elsewhere.
  const disabled = !names.includes(picked)

  const switchTo = () => {
    view.switchSheetView(picked)
    onClose()
  }
  const startRenaming = () => {
    setRefused('')
    setRenaming(true)
  }
  // An empty or unchanged name ends the renaming without a change. After a rename from A to B,
  // picked must become B: A is no longer in the list, and the buttons would be disabled.
  const rename = (name: string) => {
    setRenaming(false)
    if (!name || name === picked) return
    if (renameView(ctl, picked, name)) setPicked(name)
    else setRefused(name)
  }
  // The empty string matches no stored view, so the buttons wait for a new pick.
  const remove = () => {
    deleteView(ctl, picked)
    setPicked('')
  }
  // The entry being renamed is drawn as a field in its own place in the list.
  const shown = (name: string) =>
    isRenaming && name === picked ? (
      <NameField name={name} onDone={rename} />
    ) : (
      <>
        <bdi>{name}</bdi> {name === current && <span className="view-note">({tr('الحالي')})</span>}
      </>
    )

  return (
    <Modal title="خيارات عرض الورقة" onClose={onClose}>
      <div className="view-list">
        {names.length ? (
          <ListBox
            label="عرض الورقة"
            entries={names.map(name => ({ value: name, text: shown(name) }))}
            value={picked}
            rows={7}
            onChange={setPicked}
            onOpen={switchTo}
          />
        ) : (
          <p className="hint">{tr('لا توجد طرق عرض للورقة. اختر «جديد» من مجموعة عرض الورقة.')}</p>
        )}
        <div className="view-buttons">
          <ViewButton label="التبديل إلى" primary disabled={disabled} onClick={switchTo} />
          <ViewButton label="إعادة تسمية" disabled={disabled} onClick={startRenaming} />
          <ViewButton label="تكرار" disabled={disabled} onClick={() => duplicateView(ctl, picked)} />
          <ViewButton label="حذف" disabled={disabled} onClick={remove} />
        </div>
      </div>
      {names.includes(refused) && (
        <p className="view-refused" role="alert" translate="no">
          {trWith('يوجد عرض آخر باسم «{0}». اختر اسمًا غيره.', refused)}
        </p>
      )}
    </Modal>
  )
}
