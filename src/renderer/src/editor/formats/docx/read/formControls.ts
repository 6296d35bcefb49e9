// Content controls over whole lines, cells or rows: what they are there for, and who may write in them.
import type { XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import type { Lock } from '../../../schema/locks'
import { asPrompt } from '../../../schema/prompts'
import { child, valueIn } from './elements'

export const LOCKS: Record<string, Lock> = { contentLocked: 'content', sdtContentLocked: 'whole' }

/** Whether a control is one of a form: contents and the like are fields of their own. */
export const isOfForm = (control: XmlElement): boolean =>
  !['docPartObj', 'docPartList', 'bibliography'].some(name => child(child(control, 'sdtPr'), name))

/** Whether one writes in it where the form is closed. */
export const isOpenInForm = (control: XmlElement): boolean =>
  control.local === 'sdt' && isOfForm(control) && !LOCKS[valueIn(child(control, 'sdtPr'), 'lock')]

/** The one line with which an open control asks for an answer: a click selects it, and what is typed takes its place. */
export function notePrompt(control: XmlElement, [line, ...others]: readonly NodeJson[]): void {
  const isPrompt = child(child(control, 'sdtPr'), 'showingPlcHdr') !== undefined
  if (isPrompt && line && !others.length) Object.assign(line, asPrompt(line))
}
