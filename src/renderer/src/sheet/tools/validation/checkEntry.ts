// The check of an entry against its cell's rule, before it is written.

import { tr } from '../../../i18n'
import { type CommitCheck, cellRange } from '../../commands'
import { typingIn } from '../../model/text/entry'
import { storedOrderOf } from '../../model/text/storedOrder'
import { ruleAgainst, ruleText } from '../../validation'

/**
 * `yes` and `no` are what becomes of the entry when the dialog is confirmed or dismissed.
 * Dismissing a warning returns to the entry, while dismissing the others drops it.
 */
const ALERTS = {
  stop: { submit: 'إعادة المحاولة', question: '', yes: 'retry', no: 'drop' },
  warning: { submit: 'نعم', question: 'هل تريد المتابعة؟', yes: 'accept', no: 'retry' },
  info: { submit: 'موافق', question: '', yes: 'accept', no: 'drop' },
} as const

/**
 * Null lets the entry through at once; otherwise the answer waits for the dialog. The rule's own
 * words come before the generated text, and a style that ALERTS lacks is handled as 'info'.
 */
export const checkEntry: CommitCheck = ({ calc, dialogs }, { sheet, r, c, text: typed }) => {
  const rule = ruleAgainst(calc, sheet, r, c, typed)
  if (!rule) return null
  const { style = 'stop', title, text: own } = rule.error ?? {}
  const { submit, question, yes, no } = ALERTS[style] ?? ALERTS.info
  const told = own || ruleText(rule, storedOrderOf(sheet), typingIn(sheet, cellRange({ r, c })))
  const message = told + (question && `\n\n${tr(question)}`)
  return dialogs.confirm(title || 'Gridmont', message, { submit }).then(agreed => (agreed ? yes : no))
}
