// Content controls over whole lines, cells or rows: what they are there for, and who may write in them.
import type { XmlElement } from '../../../../office'
import type { Lock } from '../../../schema/locks'
import { child, valueIn } from './elements'

export const LOCKS: Record<string, Lock> = { contentLocked: 'content', sdtContentLocked: 'whole' }

/** Whether a control is one of a form: contents and the like are fields of their own. */
export const isOfForm = (control: XmlElement): boolean =>
  !['docPartObj', 'docPartList', 'bibliography'].some(name => child(child(control, 'sdtPr'), name))

/** Whether one writes in it where the form is closed. */
export const isOpenInForm = (control: XmlElement): boolean =>
  control.local === 'sdt' && isOfForm(control) && !LOCKS[valueIn(child(control, 'sdtPr'), 'lock')]
