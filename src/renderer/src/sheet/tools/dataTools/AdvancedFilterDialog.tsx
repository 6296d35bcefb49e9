// Advanced Filter: a list and a range of criteria, filtered in place or copied elsewhere.

import { tr } from '../../../i18n'
import { CheckBox, type Choice, RadioGroup, useFields } from '../../../ui'
import { type Hosted, type HostedProps, useController } from '../../commands'
import { OkDialog } from '../parts'
import { RangeBox } from '../picking'
import { type AdvancedForm, applyAdvanced } from './advancedFilter'

/**
 * Collects the ranges and options of an advanced filter and passes them to `applyAdvanced`. The
 * opener supplies the list and the criteria; the other fields start as filtering in place, with no
 * target and duplicates allowed. A text that comes back is shown as the fault, and the dialog
 * stays open with its fields intact; otherwise it closes.
 */
type AdvancedArgs = Pick<AdvancedForm, 'list' | 'criteria'>

export const ADVANCED_FILTER_DIALOG: Hosted<AdvancedArgs> = { slot: 'dataDialog', View: AdvancedFilterDialog }

const TITLE = 'تصفية متقدمة'

const ACTIONS: readonly Choice<AdvancedForm['action']>[] = [
  { value: 'inPlace', label: 'تصفية القائمة في مكانها' },
  { value: 'copy', label: 'نسخ إلى موقع آخر' },
]

function AdvancedFilterDialog({ args, onClose }: HostedProps<AdvancedArgs>) {
  const ctl = useController()
  const { values: form, field } = useFields<AdvancedForm>({
    ...args,
    action: 'inPlace',
    copyTo: '',
    unique: false,
  })
  // The target box is enabled, and required, only for copying. Text left in it after switching
  // back stays in the form.
  const copies = form.action === 'copy'
  const apply = () => {
    const fault = applyAdvanced(ctl, form)
    if (fault) void ctl.dialogs.info(TITLE, fault)
    else onClose()
  }
  // The button only waits for the boxes to be filled. An empty criteria box does not hold it back,
  // so judging that is up to `applyAdvanced`.
  return (
    <OkDialog
      title={TITLE}
      className="advanced-filter"
      disabled={!form.list || (copies && !form.copyTo)}
      onSubmit={apply}
      onClose={onClose}
    >
      <RadioGroup label={TITLE} options={ACTIONS} {...field('action')} />
      <RangeBox label="نطاق القائمة" dir="ltr" {...field('list')} />
      <RangeBox label="نطاق المعايير" dir="ltr" autoFocus {...field('criteria')} />
      <RangeBox label="نسخ إلى" dir="ltr" disabled={!copies} {...field('copyTo')} />
      <CheckBox label="السجلات الفريدة فقط" {...field('unique')} />
      <p className="hint">
        {tr(
          'نطاق المعايير صف عناوين كعناوين القائمة وتحته الشروط (مقارنة مثل \u2066>100\u2069، أو نص ينتهي بـ *). شروط الصف الواحد تتحقق معًا، والصفوف المنفصلة تعني «أو».',
        )}
      </p>
    </OkDialog>
  )
}
