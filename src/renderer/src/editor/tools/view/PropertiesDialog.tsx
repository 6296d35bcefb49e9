// The document's title and the properties that files carry.

import { useState } from 'react'
import { dialogResult } from '../../../../../common/bothChanges'
import { tr } from '../../../i18n'
import { FieldRow, Modal } from '../../../ui'
import type { PaneProps } from '../../actions'
import { type DocProperties, readLayout, writeLayout } from '../../pageLayout'

/**
 * Each inner list is one column of the form, and its first field is the column's key, so no list
 * may be empty. The title stands among the properties here, but it is no part of DocProperties:
 * saving splits it off again.
 */
const COLUMNS: { field: keyof DocProperties | 'title'; label: string; en?: string }[][] = [
  [
    { field: 'title', label: 'العنوان', en: 'Title' },
    { field: 'subject', label: 'الموضوع', en: 'Subject' },
    { field: 'author', label: 'الكاتب' },
  ],
  [
    { field: 'keywords', label: 'الكلمات المفتاحية' },
    { field: 'category', label: 'الفئة' },
    { field: 'status', label: 'الحالة' },
    { field: 'comments', label: 'تعليقات' },
  ],
]

export function PropertiesDialog({ actions, onClose }: PaneProps) {
  // Kept without a setter, so it stays what the dialog opened with while `actions` changes in
  // later renders. Saving compares against it to tell what this user has changed.
  const [opened] = useState({ ...actions.layout.properties, title: actions.title })
  const [values, setValues] = useState(opened)
  const save = () => {
    onClose()
    // The title goes by way of `rename`, and only the rest is written into the layout.
    const { title, ...own } = values
    // Others may have changed them since.
    const properties = dialogResult<DocProperties>(opened, own, readLayout(actions.ydoc).properties)
    writeLayout(actions.ydoc, { properties }) // no part of the text, so undo leaves them
    // A blank title leaves the old name. One that wasn't touched isn't sent, so a name given by
    // others in the meantime stands. The comparison is made before trimming, and " Plan " is
    // stored as "Plan".
    if (title.trim() && title !== opened.title) actions.rename(title.trim())
  }
  return (
    <Modal title="خصائص المستند" wide submit="حفظ" onSubmit={save} onClose={onClose}>
      <div className="field-grid properties-fields">
        {COLUMNS.map(fields => (
          <div key={fields[0].field}>
            {fields.map(({ field, ...names }) => (
              <FieldRow key={field} {...names}>
                <input
                  dir="auto"
                  value={values[field]}
                  onChange={({ target }) => setValues({ ...values, [field]: target.value })}
                />
              </FieldRow>
            ))}
          </div>
        ))}
      </div>
      <p className="hint">
        {tr('تُحفظ هذه الخصائص مع المستند وتصل إلى Word عند الحفظ بصيغة .docx. لا يوجد SharePoint هنا.')}
      </p>
    </Modal>
  )
}
