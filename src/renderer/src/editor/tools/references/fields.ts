// The fields that several forms of the References tab share.

import type { DialogField } from '../../../ui'
import { YES_NO } from '../../../ui'
import type { Leader } from '../../references'

const LEADERS: readonly { value: Leader; label: string }[] = [
  { value: 'dot', label: 'نقاط' },
  { value: 'dash', label: 'شرطات' },
  { value: 'line', label: 'خط' },
  { value: 'none', label: 'بدون' },
]

export const yesNo = (name: string, label: string, isYes: boolean): DialogField => ({
  name,
  label,
  options: YES_NO,
  value: isYes ? 'yes' : 'no',
})

export const leaderField = (value = 'dot'): DialogField => ({
  name: 'leader',
  label: 'الفاصل',
  options: LEADERS,
  value,
})

export const pagesField = (shown: boolean) => yesNo('pages', 'إظهار أرقام الصفحات', shown)
export const alignField = (atEnd: boolean) => yesNo('align', 'محاذاة أرقام الصفحات إلى الطرف', atEnd)

/** A count from 1 to `most`; `standard` for what is no number or rounds to 0. */
export const countOf = (typed: string, standard: number, most: number): number =>
  Math.min(Math.max(Math.round(Number(typed)) || standard, 1), most)
