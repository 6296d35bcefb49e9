// What OK does in the advanced filter's dialog.

import { trWith } from '../../../i18n'
import { type SheetController, tellingLosses } from '../../commands'
import { advancedCopy } from '../../dataTools'
import { cellCount, quoted, rangeName } from '../../model/address'
import { reapplyFilters } from '../../model/lists/filteredRows'

/**
 * The ranges are the text as typed; applyAdvanced resolves each against the current sheet, and
 * copyTo is read only when the action is 'copy'.
 */
export interface AdvancedForm {
  action: 'inPlace' | 'copy'
  list: string
  criteria: string
  copyTo: string
  unique: boolean
}

/** Null when it was taken; otherwise what is wrong with the form, in Arabic. */
export function applyAdvanced(ctl: SheetController, form: AdvancedForm): string | null {
  const { book, calc, sheet } = ctl
  const list = calc.block(form.list, sheet)
  const criteria = calc.block(form.criteria, sheet)
  // Blank criteria pass, but text that does not resolve to a range is refused, so a typing slip
  // never runs as a filter without conditions.
  if (!list || (form.criteria.trim() && !criteria)) return 'نطاق القائمة أو نطاق المعايير غير صالح.'
  if (form.action === 'inPlace') {
    if (list.sheet !== sheet) return 'التصفية في المكان تكون للقائمة في هذه الورقة.'
    const advFilter = {
      range: { ...list.range },
      criteria: criteria ? quoted(criteria.sheet.name) + rangeName(criteria.range) : '',
      ...(form.unique && { unique: true }),
    }
    // Clearing it needs the same.
    ctl.apply('autoFilter', () => {
      reapplyFilters(sheet, calc)
      book.setSheet(sheet.id, { advFilter })
    })
    return null
  }
  const place = calc.block(form.copyTo, sheet)
  if (!place) return 'اكتب خلية «نسخ إلى» مثل H1.'
  // Only the first corner of the typed range counts: D5:F9 copies to D5.
  const target = { sheet: place.sheet, r: place.range.top, c: place.range.left }
  // The form counts as taken once the copy is handed over; null is returned without waiting for it
  // to finish.
  void ctl.applyLarge('cells', cellCount(book.clip(list.sheet, list.range)), () => {
    const { refusals } = ctl.protection
    tellingLosses(ctl, target.sheet, place.range, () => {
      const count = advancedCopy(
        book,
        calc,
        list,
        criteria,
        target,
        form.unique,
        ctl.filteredOf(target.sheet),
      )
      // The count of refusals was noted before the copy. If it has grown, protection turned
      // something away, and the message of success is held back.
      if (ctl.protection.refusals === refusals) ctl.toast(trWith('نُسخ {0} صفًا', count))
    })
  })
  return null
}
