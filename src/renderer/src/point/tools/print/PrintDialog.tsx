// The question before a print: what each page holds, and in which colours.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { printWindow } from '../../../lib/printing'
import { CheckBox, ChoiceBox, Modal, RadioGroup } from '../../../ui'
import type { DialogEntry } from '../../commands'
import { defaultJob, type PrintJob, SLIDES_PER_PAGE } from '../../print'
import { printSlice } from './printing'

/**
 * Asks for the settings of a print and starts it. The dialog edits a draft `PrintJob` in its own
 * state, and each control is tied to one property of it by `field`. Submitting hands the draft to
 * the print slice, with `printWindow` as the output to call once the pages stand ready.
 */
const LAYOUTS = [
  { value: 'slides', label: 'شرائح بحجم الصفحة الكاملة' },
  { value: 'notes', label: 'صفحات الملاحظات' },
  { value: 'outline', label: 'المخطط التفصيلي' },
  { value: 'handouts', label: 'النشرات' },
] as const
const PER_PAGE = SLIDES_PER_PAGE.map(value => ({ value, label: String(value) }))
const COLORS = [
  { value: 'color', label: 'ألوان', en: 'Color' },
  { value: 'gray', label: 'تدرج الرمادي' },
  { value: 'bw', label: 'أبيض وأسود خالص' },
] as const

export const PRINT_DIALOG: DialogEntry = {
  family: 'view',
  Dialog: function PrintDialog({ controller, onClose }) {
    // The function form builds the default job on the first render only, so later renders keep
    // what was chosen.
    const [job, setJob] = useState(() => defaultJob(controller.deck.handout))
    // `field('perPage')` gives that property's value, and an `onChange` that copies the job with
    // only `perPage` replaced. A choice of `perPage` therefore survives a change of layout, though
    // its box is hidden for all but handouts.
    const field = <Name extends keyof PrintJob>(name: Name) => ({
      value: job[name],
      onChange: (value: PrintJob[Name]) => setJob({ ...job, [name]: value }),
    })
    const submit = () => {
      // The dialog does not wait for the print, so an error comes too late to be shown in it and
      // goes to the console.
      onClose()
      controller
        .slice(printSlice)
        .run(job, printWindow)
        .catch(error => console.error('[print]', error))
    }
    return (
      <Modal title="طباعة" submit="طباعة" onSubmit={submit} onClose={onClose}>
        <div className="print-choices">
          <RadioGroup label="تخطيط الطباعة" options={LAYOUTS} {...field('layout')} />
          {job.layout === 'handouts' && (
            <ChoiceBox label="شرائح لكل صفحة" options={PER_PAGE} {...field('perPage')} />
          )}
          <ChoiceBox label="اللون" options={COLORS} {...field('color')} />
          <CheckBox label="طباعة الشرائح المخفية" {...field('hidden')} />
          <CheckBox label="إطار حول الشرائح" {...field('frame')} />
          <p className="hint">
            {tr(
              'صفحات الملاحظات والنشرات تتبع إعدادات «الملاحظات الرئيسية» و«النشرة الرئيسية» في تبويب عرض.',
            )}
          </p>
        </div>
      </Modal>
    )
  },
}
