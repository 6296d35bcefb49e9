// Match Fields: which column holds each part of an address.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { ChoiceBox, Modal } from '../../../ui'
import { ADDRESS_FIELDS, effectiveMatch, type FieldMatch } from '../../mailings'
import { columnChoices } from './merge'

/**
 * Lets the user assign a column to each part of an address and saves the choices along with the
 * match as it stood on opening. The boxes show what effectiveMatch makes of the choices, while the
 * choices alone are stored.
 */
interface MatchFieldsProps {
  columns: readonly string[]
  match: FieldMatch
  /** Also told is what was matched when the dialog was opened. */
  onSave: (match: FieldMatch, seen: FieldMatch) => void
  onClose: () => void
}

export function MatchFieldsDialog({ columns, match: stored, onSave, onClose }: MatchFieldsProps) {
  // Frozen at opening by leaving out the setter. The caller needs this state to tell what was
  // changed here from what changed elsewhere in the meantime.
  const [seen] = useState(stored)
  const [match, setMatch] = useState(stored)
  // Saving passes on match and not shown, so a column that is merely displayed does not turn into
  // a choice of the user's.
  const shown = effectiveMatch(columns, match)
  // Columns without a name are left out, because the empty value already stands for "not matched".
  const options = [{ value: '', label: '(غير مطابق)' }, ...columnChoices(columns.filter(Boolean))]
  return (
    <Modal wide title="مطابقة الحقول" submit="موافق" onSubmit={() => onSave(match, seen)} onClose={onClose}>
      <p className="merge-note">
        {tr('اختر العمود الذي يحمل كل جزء من العنوان. كتلة العنوان وسطر التحية يقرآن من هنا.')}
      </p>
      <div className="field-grid merge-match">
        {ADDRESS_FIELDS.map(({ key, label }) => (
          <ChoiceBox
            key={key}
            label={label}
            value={shown[key]}
            options={options}
            onChange={column => setMatch({ ...match, [key]: column })}
          />
        ))}
      </div>
    </Modal>
  )
}
