// The status bar's items on the edit, the filter and the selected cells.

import { useEffect, useMemo, useState } from 'react'
import { tr, trAs, trWith } from '../../../i18n'
import type { SheetCell } from '../../auditing'
import { type Calc, ERR, isError } from '../../calc'
import { clippedRange, type SheetController, useController, useWatch } from '../../commands'
import { groupTotals } from '../../model/lists/groupTotals'
import type { CellError } from '../../model/records'
import { inSlices } from '../../model/slices'
import { fmtStat, type SelectionStats, selectionStats, worthCounting } from './statistics'

const MODES = { enter: ['إدخال', 'Enter'], edit: ['تحرير', 'Editing'], none: ['جاهز', 'Ready'] } as const

const ERROR_HELP: Readonly<Record<string, string>> = {
  '#DIV/0!': 'قسمة على صفر أو على خلية فارغة',
  '#N/A': 'القيمة المطلوبة غير موجودة',
  '#NAME?': 'اسم دالة أو نطاق غير معروف',
  '#REF!': 'مرجع غير صالح أو صيغة تعتمد على نفسها',
  '#VALUE!': 'نوع قيمة غير مناسب للعملية',
  '#NUM!': 'رقم غير صالح للحساب',
  '#NULL!': 'النطاقان لا يتقاطعان',
  '#CALC!': 'لا توجد نتائج',
}

/** The digits are there, but not as what is looked for. A number format makes numbers of texts, but not of codes. */
const MISSED = {
  text: 'القيمة المطلوبة موجودة هناك كنص. اختر لخلاياها تنسيق «رقم»',
  number: 'القيمة المطلوبة نص هنا ورقم هناك. اختر لها تنسيق «رقم»',
  code: 'القيمة المطلوبة موجودة هناك كنص يبدأ بأصفار. ابحث عنها بالدالة TEXT',
}

/** Why lookups of a cell find nothing, in Arabic: also where its formula has another answer for that. */
function missedHelp(calc: Calc, { sheet, r, c }: SheetCell): string | null {
  const missed = calc.missedKind(sheet, r, c)
  return missed && MISSED[missed]
}

/** What the error value of a cell means, in Arabic. */
export function errorHelp(calc: Calc, cell: SheetCell): string {
  const value = calc.value(cell.sheet, cell.r, cell.c)
  const missed = value === ERR.na && missedHelp(calc, cell)
  return missed || (ERROR_HELP[(value as CellError).message] ?? 'خطأ في الصيغة')
}

export function EditMode() {
  const [label, en] = MODES[useWatch(({ editing }) => editing.edit?.mode ?? 'none')]
  return <span>{trAs(label, en)}</span>
}

function filterCounts({ sheet, filtered }: SheetController): [shown: number, all: number] | null {
  const list = (sheet.field('filter') ?? sheet.field('advFilter'))?.range
  if (!list || !filtered.size) return null
  const totals = [...groupTotals(sheet, list).keys()]
  const records = list.bottom - list.top - totals.length
  const hidden = filtered.size - totals.filter(r => filtered.has(r)).length
  return [Math.max(0, records - hidden), records]
}

export function FilteredCount() {
  const counts = useWatch(filterCounts)
  return counts && <span>{trWith('الظاهر {0} من {1} صف', ...counts)}</span>
}

/** Formulas that may have another answer where nothing is found. */
const WITH_ANSWER = /\b(?:IFNA|IFERROR|XLOOKUP)\(/i

export function ErrorHelp() {
  const { calc } = useController()
  const cell = useWatch(({ editing, cmd, sheet, sel: { active }, version }) => {
    const isWrong = isError(cmd.value)
    const isAsked = isWrong || WITH_ANSWER.test(sheet.cell(active.r, active.c)?.f ?? '')
    return isAsked && !editing.edit ? { sheet, ...active, isWrong, version } : null
  })
  // To look for a value once more may take a while in a long list.
  const help = useMemo(
    () => cell && (cell.isWrong ? errorHelp(calc, cell) : missedHelp(calc, cell)),
    [calc, cell],
  )
  return help && <span className="status-error">{tr(help)}</span>
}

const SOON = 200 // ms

export function Statistics() {
  const ctl = useController()
  const asked = useWatch(() => {
    const range = clippedRange(ctl)
    const { sheet, filtered, version } = ctl
    return worthCounting(sheet, range) ? { sheet, filtered, version, ...range } : null
  })
  const fmt = useWatch(({ cmd }) => cmd.style.fmt)
  const [counted, setCounted] = useState<{ asked: object; stats: SelectionStats } | null>(null)
  useEffect(() => {
    if (!asked) return setCounted(null)
    const ending = new AbortController()
    void inSlices(selectionStats(asked.sheet, ctl.calc, asked, asked.filtered), ending.signal).then(
      stats => stats && !ending.signal.aborted && setCounted({ asked, stats }),
    )
    return () => ending.abort()
  }, [asked, ctl])

  // The last figures stand for a moment: they would flicker while cells are being marked. What is asked may change
  // again and again while the sheet is calculated: that makes the moment no longer.
  const old = counted !== null && counted.asked !== asked
  useEffect(() => {
    if (!old) return
    const late = setTimeout(setCounted, SOON, null)
    return () => clearTimeout(late)
  }, [old])

  const stats = counted?.stats
  if (!asked || !stats?.count) return null
  const item = (label: string, en: string, text: string) => (
    <span>
      {trAs(label, en)}: <bdi>{text}</bdi>
    </span>
  )
  const { count, nums, sum, error } = stats
  const figure = (value: number) => error?.message ?? fmtStat(value, fmt)
  return (
    <>
      {nums > 0 && item('المتوسط', 'Average', figure(sum / nums))}
      {item('العدد', 'Count', String(count))}
      {nums > 0 && item('المجموع', 'Sum', figure(sum))}
    </>
  )
}
