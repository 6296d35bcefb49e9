// The options of tracked changes: what is shown, how it looks, and under whose name.

import { useState } from 'react'
import { tr, trAs } from '../../../i18n'
import { CheckBox, ChoiceBox, ChoiceInput, FieldRow, Modal, TextBox } from '../../../ui'
import type { PaneProps, ReviewOptions } from '../../actions'
import { BALLOONS, BAR_PLACES, DELETION_LOOKS, INSERTION_LOOKS, SWITCHES } from './markupChoices'

/**
 * Edits a draft of the review options and the reviewer's name, and stores both only on submit. The
 * draft is taken from actions when the dialog opens, so closing it in another way leaves the
 * stored options as they were. Controls for the options are wired by spreading field(key), which
 * supplies the value and the handler together.
 */
export function TrackOptionsDialog({ actions, onClose }: PaneProps) {
  const [review, setReview] = useState(actions.review)
  const [name, setName] = useState(actions.reviewerName)
  // Key ties the value and its handler to the type of one option. field('balloons') reads
  // review.balloons, and its handler replaces that option while copying the rest of the draft.
  const field = <Key extends keyof ReviewOptions>(key: Key) => ({
    value: review[key],
    onChange: (value: ReviewOptions[Key]) => setReview({ ...review, [key]: value }),
  })
  // The whole draft is passed on, untouched options included. The name loses its outer spaces, so
  // one made of blanks is stored as empty.
  const submit = () => {
    actions.setReview(review)
    actions.setReviewerName(name.trim())
    onClose()
  }
  return (
    <Modal wide title="خيارات تعقب التغييرات" submit="موافق" onSubmit={submit} onClose={onClose}>
      <div className="track-options">
        <section>
          <h3>{tr('الإظهار')}</h3>
          {SWITCHES.map(({ option, label }) => (
            <CheckBox key={option} label={label} {...field(option)} />
          ))}
          <ChoiceBox label="البالونات" options={BALLOONS} {...field('balloons')} />
          <TextBox
            label="اسم المراجع"
            placeholder={actions.session.user.name}
            value={name}
            onChange={setName}
          />
        </section>
        <section>
          <h3 translate="no">{trAs('الشكل', 'Look')}</h3>
          <FieldRow label="الإدراج">
            <ChoiceInput label="شكل الإدراج" options={INSERTION_LOOKS} {...field('insStyle')} />
          </FieldRow>
          <FieldRow label="الحذف">
            <ChoiceInput label="شكل الحذف" options={DELETION_LOOKS} {...field('delStyle')} />
          </FieldRow>
          <FieldRow label="الأسطر المتغيرة">
            <ChoiceInput label="مكان الأسطر المتغيرة" options={BAR_PLACES} {...field('barPos')} />
          </FieldRow>
          <CheckBox label="تعقب التنسيق" {...field('trackFormatting')} />
        </section>
      </div>
    </Modal>
  )
}
