// The check of an entry against its cell's rule, before it is written.

import { tr } from '../../../i18n'
import { type CommitCheck, cellRange } from '../../commands'
import { dateOrderIn, typedAt } from '../../model/text/entry'
import { storedOrderOf } from '../../model/text/storedOrder'
import { allowed, listedEntry, ruleText, validationAt } from '../../validation'

const ALERTS = {
  stop: { submit: 'إعادة المحاولة', question: '', yes: 'retry', no: 'drop' },
  warning: { submit: 'نعم', question: 'هل تريد المتابعة؟', yes: 'accept', no: 'retry' },
  info: { submit: 'موافق', question: '', yes: 'accept', no: 'drop' },
} as const

export const checkEntry: CommitCheck = ({ calc, dialogs }, { sheet, r, c, text: typed }) => {
  const rule = validationAt(sheet, r, c)
  if (!rule || rule.type === 'any' || rule.error?.off) return null
  // What the cell would hold: 7 typed over 12% means 7%, and 0501234567 in a cell for texts is ten characters long.
  const { f, v = null } = typedAt(sheet, r, c, listedEntry(calc, sheet, r, c, typed))
  if (allowed(calc, sheet, rule, r, c, f ? calc.try(f, sheet, r, c) : v)) return null
  const { style = 'stop', title, text: own } = rule.error ?? {}
  const { submit, question, yes, no } = ALERTS[style] ?? ALERTS.info
  const told = own || ruleText(rule, storedOrderOf(sheet), dateOrderIn(sheet, cellRange({ r, c })))
  const message = told + (question && `\n\n${tr(question)}`)
  return dialogs.confirm(title || 'Gridmont', message, { submit }).then(agreed => (agreed ? yes : no))
}
