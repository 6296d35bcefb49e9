// Paste Special: what to paste of the cells copied in this window, and how.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { CheckBox, type Choice, RadioGroup } from '../../../ui'
import { type Hosted, type HostedProps, type Need, type SheetController, useController } from '../../commands'
import { cellCount } from '../../model/address'
import { type PasteOptions, pasteSpecial } from '../../model/clipboard'
import { OkDialog } from '../parts'

export const PASTE_DIALOG: Hosted = { slot: 'editing', View: PasteSpecialDialog }

const PASTE_WHAT: readonly Choice<PasteOptions['what']>[] = [
  { value: 'all', label: 'الكل' },
  { value: 'formulas', label: 'الصيغ' },
  { value: 'values', label: 'القيم' },
  { value: 'formats', label: 'التنسيقات' },
  { value: 'notes', label: 'التعليقات والملاحظات' },
  { value: 'validation', label: 'التحقق من الصحة' },
  { value: 'noBorders', label: 'الكل ما عدا الحدود' },
  { value: 'widths', label: 'عرض الأعمدة' },
  { value: 'formulasNumbers', label: 'الصيغ وتنسيقات الأرقام' },
  { value: 'valuesNumbers', label: 'القيم وتنسيقات الأرقام' },
]

const PASTE_OPS: readonly Choice<PasteOptions['op']>[] = [
  { value: 'none', label: 'بلا' },
  { value: 'add', label: 'جمع' },
  { value: 'sub', label: 'طرح' },
  { value: 'mul', label: 'ضرب' },
  { value: 'div', label: 'قسمة' },
]

/** These two write no cells, so the cells' guard would let them through. */
const NEEDS: Partial<Record<PasteOptions['what'], Need>> = { widths: 'formatColumns', validation: 'never' }

function paste(ctl: SheetController, options: PasteOptions): void {
  const { book, calc, sheet, sel, protection } = ctl
  const { clip } = ctl.state
  if (!clip) return
  void ctl.applyLarge((!options.link && NEEDS[options.what]) || 'cells', cellCount(clip.range), () => {
    const { refusals } = protection
    const covered = pasteSpecial(book, calc, clip, sheet, sel.range, options)
    if (protection.refusals !== refusals) return
    if (clip.cut) ctl.set({ clip: null })
    ctl.selectRange(covered)
  })
}

function PasteSpecialDialog({ onClose }: HostedProps<void>) {
  const ctl = useController()
  const [options, setOptions] = useState({
    what: 'all',
    op: 'none',
    skipBlanks: false,
    transpose: false,
  } as PasteOptions)
  const set = (patch: Partial<PasteOptions>) => setOptions({ ...options, ...patch })
  const finish = (link: boolean) => {
    onClose()
    paste(ctl, { ...options, link })
  }
  return (
    <OkDialog
      title="لصق خاص"
      onSubmit={() => finish(false)}
      onClose={onClose}
      actions={
        <button type="button" className="btn" onClick={() => finish(true)}>
          {tr('لصق ارتباط')}
        </button>
      }
    >
      <fieldset className="field-box two-columns">
        <legend>{tr('لصق')}</legend>
        <RadioGroup label="لصق" options={PASTE_WHAT} value={options.what} onChange={what => set({ what })} />
      </fieldset>
      <fieldset className="field-box check-row">
        <legend>{tr('العملية')}</legend>
        <RadioGroup label="العملية" options={PASTE_OPS} value={options.op} onChange={op => set({ op })} />
      </fieldset>
      <div className="check-row">
        <CheckBox
          label="تخطي الفراغات"
          value={options.skipBlanks}
          onChange={skipBlanks => set({ skipBlanks })}
        />
        <CheckBox
          label="تبديل الصفوف والأعمدة"
          value={options.transpose}
          onChange={transpose => set({ transpose })}
        />
      </div>
    </OkDialog>
  )
}
