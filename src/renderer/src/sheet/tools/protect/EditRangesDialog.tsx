// Allow Edit Ranges: the sheet's ranges that stay editable while it is protected.

import { tr, trAs } from '../../../i18n'
import { Icon, IconButton, Modal } from '../../../ui'
import { type Hosted, type HostedProps, useController, useWatch } from '../../commands'
import { rangeName } from '../../model/address'
import { askNewRange, editRangesOf, replaceRange } from './editRanges'

/**
 * Keeps no draft of the list: adding and deleting change the sheet at once, and the watched value
 * brings the result back into the table. Hence there is nothing to submit, and closing undoes
 * nothing.
 */
function EditRangesDialog({ onClose }: HostedProps<void>) {
  const ctl = useController()
  const list = useWatch(({ sheet }) => editRangesOf(sheet))
  // Used only for the hint at the bottom. The buttons stay enabled, and the refusal comes from
  // askNewRange, which checks the protection before it asks, and from the 'never' that
  // replaceRange passes to apply.
  const isProtected = useWatch(({ cmd }) => cmd.review.sheetProtected)
  const add = (
    <button type="button" className="btn" onClick={() => void askNewRange(ctl)}>
      <Icon name="plus" size={16} />
      {tr('جديد…')}
    </button>
  )
  // Deletion goes by title: without a range to add, replaceRange drops each entry that bears the
  // title. The row key joins title and range, so two entries with one title but different cells
  // still get distinct keys.
  return (
    <Modal title="السماح للمستخدمين بتحرير النطاقات" actions={add} onClose={onClose}>
      <p>{tr('نطاقات تُفتح بكلمة مرور (أو بدونها) عندما تكون الورقة محمية:')}</p>
      <div className="edit-ranges">
        <table>
          <thead>
            <tr>
              <th>{trAs('العنوان', 'Title')}</th>
              <th>{tr('يشير إلى الخلايا')}</th>
              <th>{tr('كلمة مرور')}</th>
              <td />
            </tr>
          </thead>
          <tbody>
            {list.map(({ title, range, hash }) => (
              <tr key={`${title} ${rangeName(range)}`}>
                <td>
                  <bdi dir="auto">{title}</bdi>
                </td>
                <td>
                  <bdi dir="ltr">{rangeName(range)}</bdi>
                </td>
                <td>{tr(hash ? 'نعم' : 'لا')}</td>
                <td>
                  <IconButton
                    icon="trash"
                    name={tr('حذف')}
                    title={tr('حذف')}
                    onClick={() => replaceRange(ctl, ctl.sheet, title)}
                  />
                </td>
              </tr>
            ))}
          </tbody>
        </table>
        {!list.length && <p className="hint">{tr('لا توجد نطاقات بعد.')}</p>}
      </div>
      {isProtected && <p className="hint">{tr('الورقة محمية: ألغِ حمايتها لتغيير النطاقات.')}</p>}
    </Modal>
  )
}

export const EDIT_RANGES_DIALOG: Hosted = { slot: 'reviewDialog', View: EditRangesDialog }
