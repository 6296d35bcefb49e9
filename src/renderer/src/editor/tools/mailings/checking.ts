// Check for Errors: what would spoil a merge, told before it runs.

import { tr, trWith } from '../../../i18n'
import { isBlankIn, type MergeProblems, problemsNow } from '../../mailings/model/usedFields'
import { acceptedDoc } from '../../review'
import type { DocumentJson } from '../../schema'
import type { Merge } from './merge'
import { listed, missingLine, showMerged } from './outputs'
import { upToDate } from './upToDate'

/**
 * The simulation only reports, pausing asks at each problem and merges if the user goes on, and
 * the last one reports and then merges whatever was found.
 */
const MODES = [
  { value: 'simulate', label: 'محاكاة الدمج والإبلاغ عن الأخطاء' },
  { value: 'pause', label: 'إكمال الدمج مع التوقف عند كل خطأ' },
  { value: 'finish', label: 'إكمال الدمج بلا توقف والإبلاغ عن الأخطاء' },
]

/**
 * A check that finds nothing leaves false, which the filter drops. The reassuring title needs both
 * a recipient and no findings, so an empty list never gets it.
 */
function report({ actions, records }: Merge, { hasFields, unnamed, missing, blanks }: MergeProblems) {
  const findings = [
    !hasFields && tr('لا توجد حقول في المستند بعد. أدرج حقلًا ليختلف النص من مستلم لآخر.'),
    unnamed && tr('لم يُطابَق عمود للاسم، فلن تظهر الأسماء في كتلة العنوان وسطر التحية. استخدم مطابقة الحقول.'),
    ...missing.map(missingLine),
    ...blanks.map(({ name, count }) => trWith('الحقل «{0}» فارغ عند {1} مستلم.', name, count)),
  ].filter(Boolean)
  const lines = [trWith('سيذهب الدمج إلى {0} مستلم.', records.length), ...findings]
  return actions.dialogs.info(
    records.length && !findings.length ? 'لا توجد أخطاء' : 'نتيجة التحقق',
    lines.join('\n'),
  )
}

/** Whether the user went on through every problem. */
async function pausing({ actions, records }: Merge, { missing, known }: MergeProblems): Promise<boolean> {
  // Answers through the dialog; the first refusal ends pausing with false, and no merge follows.
  const goesOn = (title: string, message: string) =>
    actions.dialogs.confirm(title, message, { submit: 'متابعة' })
  // A missing field concerns the whole list, so it is asked about once, before going through the
  // recipients.
  for (const name of missing) if (!(await goesOn('خطأ في الدمج', missingLine(name)))) return false
  for (const [at, record] of records.entries()) {
    // Looks only at fields that the list has, the others having been asked about above. All blanks
    // of one recipient share one question, and the record at position 2 is called recipient 3.
    const blank = known.filter(name => isBlankIn(record, name)).map(name => `«${name}»`)
    if (!blank.length) continue
    const message = trWith('فارغ عند هذا المستلم: {0}.', listed(blank))
    if (!(await goesOn(trWith('خطأ عند المستلم {0}', at + 1), message))) return false
  }
  return true
}

/**
 * Works on the merge that upToDate returns and not on the one shown, so the findings and the merge
 * after them rest on the same records.
 */
export async function checkErrors(shown: Merge): Promise<void> {
  const merge = await upToDate(shown)
  if (!merge) return
  const { editor, actions, columns, records, match } = merge
  const values = await actions.dialogs.form('التحقق من الأخطاء والإبلاغ عنها', [
    { name: 'mode', label: 'طريقة التحقق', value: 'simulate', options: MODES },
  ])
  if (!values) return
  // Revisions are taken as accepted, just as mainDocument does, so the check reads the text that
  // would be merged.
  const problems = problemsNow(acceptedDoc(editor.getJSON() as DocumentJson), columns, records, match)
  if (values.mode !== 'pause') await report(merge, problems)
  else if (!(await pausing(merge, problems))) return
  // No range is passed, so the merge goes to everyone in the list.
  if (values.mode !== 'simulate') await showMerged(merge)
}
