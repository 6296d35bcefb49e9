// The properties of a content control: the form that shows them, and what its answer changes.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { COMMA, isolate, tr, trWith } from '../../../i18n'
import { type DialogField, type Dialogs, IS_GONE } from '../../../ui'
import { edit } from '../../actions/edit'
import { CONTROL_NAMES, currentControl, optionsOf, UNLOCK } from '../../developer'
import { askFollowing } from '../../positions'
import { displayValue } from '../../schema'

/**
 * Shows the properties of the control at the selection in a form and writes back the ones that
 * were changed. fieldsOf turns attributes into strings for the form, and READERS turns the answers
 * into attribute values again. The name of a field is also the name of its attribute, which both
 * directions rely on. The control's position is followed while the form is open, because the
 * document may change before the answer comes.
 */
const DATE_FORMAT = 'dd/MM/yyyy'
const LONGEST_NAME = 40
const NO_YES = [
  { value: 'no', label: 'لا' },
  { value: 'yes', label: 'نعم' },
]

/**
 * Splits at Latin and Arabic commas and at line breaks, so "a, b،،c" becomes ["a","b","c"]. Blank
 * input gives "[]", not an empty string.
 */
function itemsOf(typed: string): string {
  const items = typed.split(/[,،\r\n]/).map(item => item.trim())
  return JSON.stringify(items.filter(Boolean))
}

/** How an answer becomes an attribute; those not named here are trimmed. */
const READERS: Record<string, (typed: string) => unknown> = {
  options: itemsOf,
  // A format left blank falls back to the default, the same one that fieldsOf shows when the
  // attribute is empty.
  dateFormat: typed => typed.trim() || DATE_FORMAT,
  lockDelete: typed => typed === 'yes',
  lockContent: typed => typed === 'yes',
}

function fieldsOf({ isInline, attrs }: PmNode): DialogField[] {
  const { kind } = attrs
  // The default value covers null as well as a missing attribute, so the form gets '' and a later
  // comparison with the answer holds.
  const text = (name: string, label: string, value = attrs[name] ?? '') => ({ name, label, value })
  // A flag travels as 'yes' or 'no', the two words that the lock readers compare with.
  const lock = (name: string, label: string) => ({
    name,
    label,
    options: NO_YES,
    value: attrs[name] ? 'yes' : 'no',
  })
  // A condition that fails leaves false in the list, and the filter at the end drops it. An inline
  // date control gets title, tag, placeholder, date format and both locks; a block control gets no
  // content lock.
  return [
    text('title', 'العنوان'),
    text('tag', 'العلامة'),
    isInline && kind !== 'checkbox' && kind !== 'picture' && text('placeholder', 'النص الإرشادي'),
    (kind === 'combo' || kind === 'dropdown') &&
      text('options', 'عناصر القائمة (يفصل بينها فاصلة)', optionsOf(attrs).join(COMMA)),
    kind === 'date' && text('dateFormat', 'تنسيق التاريخ', attrs.dateFormat || DATE_FORMAT),
    lock('lockDelete', 'لا يمكن حذف عنصر التحكم'),
    isInline && lock('lockContent', 'لا يمكن تحرير المحتوى'),
  ].filter(field => field !== false)
}

/** Says which control it is: by its kind, and its title or what it holds. */
function headingOf({ isInline, attrs, textContent }: PmNode): string {
  const kind = tr(CONTROL_NAMES[attrs.kind as keyof typeof CONTROL_NAMES] ?? CONTROL_NAMES.text)
  const words = attrs.title || (isInline && attrs.kind !== 'checkbox' ? displayValue(attrs) : textContent)
  if (!words) return trWith('خصائص عنصر تحكم المحتوى: {0}', kind)
  // Spreading cuts by code points, so the limit of 40 cannot split a surrogate pair.
  return trWith(
    'خصائص عنصر تحكم المحتوى: {0} «{1}»',
    kind,
    isolate([...words].slice(0, LONGEST_NAME).join('')),
  )
}

export async function controlProperties(
  editor: Editor,
  dialogs: Pick<Dialogs, 'form' | 'info'>,
): Promise<void> {
  const control = currentControl(editor)
  if (!control) return dialogs.info('حدّد عنصر تحكم', 'انقر داخل عنصر تحكم أولًا، ثم افتح خصائصه.')
  const fields = fieldsOf(control.node)
  const { answer, find } = await askFollowing(editor, () => dialogs.form(headingOf(control.node), fields))
  // No answer means nothing is to be written, and the editor may have been destroyed during the
  // wait.
  if (!answer || editor.isDestroyed) return
  const pos = find(control.pos)
  if (pos === null) return dialogs.info(headingOf(control.node), IS_GONE)
  // Only what was changed: items from a file may hold commas, and another device may have written the rest meanwhile.
  const changed = fields.filter(({ name, value }) => answer[name] !== value)
  // Taken after the wait, so it starts from the present document. Setting attributes moves
  // nothing, so one position serves for the whole loop.
  const { tr } = editor.state
  // An attribute without a reader is stored trimmed. A false from a lock reader is not nullish, so
  // it is kept and does not fall through to the trimming.
  for (const { name } of changed)
    tr.setNodeAttribute(pos, name, READERS[name]?.(answer[name]) ?? answer[name].trim())
  if (changed.length) edit(editor, () => editor.view.dispatch(tr.setMeta(UNLOCK, true)))
}
