// The Custom Views dialog, with the form in which a view is added.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { CheckBox, Modal } from '../../../ui'
import { type Hosted, type HostedProps, useController, useWatch } from '../../commands'
import { customViewsOf } from '../../model/views'
import { FieldBox, ListBox, OkDialog, TextBox } from '../parts'
import { addCustomView, deleteCustomView, showCustomView, type ViewChoice } from './customViews'
import { ViewButton } from './ViewButton'

/**
 * It has the same slot as SHEET_VIEW_OPTIONS, the other dialog of views.
 */
export const CUSTOM_VIEWS_DIALOG: Hosted = { slot: 'viewDialog', View: CustomViewsDialog }

/**
 * The form keeps no state of its own: each change hands a whole new choice to the dialog, which
 * passes it back in.
 */
interface AddViewProps {
  choice: ViewChoice
  onChange: (choice: ViewChoice) => void
  onSubmit: () => void
  onClose: () => void
}

/**
 * The remaining props, onSubmit and onClose, go to OkDialog untouched. A name of spaces alone
 * keeps it disabled, since the name is trimmed before it is stored.
 */
function AddView({ choice, onChange, ...dialog }: AddViewProps) {
  return (
    <OkDialog title="إضافة عرض" disabled={!choice.name.trim()} {...dialog}>
      <TextBox label="الاسم" value={choice.name} onChange={name => onChange({ ...choice, name })} />
      <FieldBox title="تضمين في العرض">
        <CheckBox
          label="إعدادات الطباعة"
          value={choice.withPrint}
          onChange={withPrint => onChange({ ...choice, withPrint })}
        />
        <CheckBox
          label="إعدادات الصفوف والأعمدة المخفية والتصفية"
          value={choice.withHidden}
          onChange={withHidden => onChange({ ...choice, withHidden })}
        />
      </FieldBox>
    </OkDialog>
  )
}

/**
 * One component draws either the list or the form for adding, by isAdding. The list's picked name
 * and the form's draft are separate states.
 */
function CustomViewsDialog({ onClose }: HostedProps<void>) {
  const ctl = useController()
  const views = useWatch(({ book }) => customViewsOf(book))
  const [name, setName] = useState<string | null>(views[0]?.name ?? null)
  const [isAdding, setAdding] = useState(false)
  // Held here and not in AddView, so the draft outlives the form: a cancelled name and its ticks
  // are back when the form is opened again.
  const [choice, setChoice] = useState<ViewChoice>({ name: '', withPrint: true, withHidden: true })
  // Looked up by name at each render. If the view has been deleted from elsewhere, this is
  // undefined and the buttons for showing and deleting are disabled.
  const picked = views.find(view => view.name === name)

  // The dialog closes only if the view could be shown; if its sheet is gone, it stays open.
  const show = () => picked && showCustomView(ctl, picked) && onClose()
  // addCustomView drops any view of the same name before it adds this one, so a name already in
  // the list is overwritten. The new view is then the picked one.
  const add = () => {
    addCustomView(ctl, { ...choice, name: choice.name.trim() })
    setName(choice.name.trim())
    setAdding(false)
  }
  // Nothing stays picked, so a second click cannot delete a neighbouring view.
  const remove = () => {
    if (picked) deleteCustomView(ctl, picked.name)
    setName(null)
  }

  // This return stands below the hooks, as React needs the same hooks to run in the same order at
  // each render.
  if (isAdding)
    return <AddView choice={choice} onChange={setChoice} onSubmit={add} onClose={() => setAdding(false)} />
  // A view can outlast its sheet; the note then has a question mark for the sheet's name.
  const entries = views.map(view => ({
    value: view.name,
    text: (
      <>
        <bdi>{view.name}</bdi>{' '}
        <span className="view-note">({ctl.book.sheet(view.sheetId)?.name ?? '?'})</span>
      </>
    ),
  }))
  return (
    <Modal title="طرق عرض مخصصة" onClose={onClose}>
      <div className="view-list">
        {views.length ? (
          <ListBox
            label="طرق عرض مخصصة"
            entries={entries}
            value={name}
            rows={7}
            onChange={setName}
            onOpen={show}
          />
        ) : (
          <p className="hint">{tr('لا توجد طرق عرض بعد. اختر «إضافة» لحفظ الشكل الحالي للمصنف.')}</p>
        )}
        <div className="view-buttons">
          <ViewButton label="إظهار" primary disabled={!picked} onClick={show} />
          <ViewButton label="إضافة…" onClick={() => setAdding(true)} />
          <ViewButton label="حذف" disabled={!picked} onClick={remove} />
        </div>
      </div>
    </Modal>
  )
}
