// The document's list of named styles: adding to it, and putting changed styles into it.

import type { Editor } from '@tiptap/core'
import { tr } from '../../../i18n'
import type { EditorActions } from '../../actions'
import { readLayout } from '../../pageLayout/model'
import { applyNamedStyle, leaveSelectionToStyle } from '../../styles/apply'
import {
  BUILT_IN,
  cleanNamedStyles,
  MAX_STYLES,
  type NamedStyle,
  newStyleId,
  userStyles,
} from '../../styles/model/named'
import { shownLook, styleFromSelection } from '../formatting/selectionLook'
import { styleForm } from './styleForm'

/** That of this moment: another device may have added a style while a form was open. */
export const layoutOf = ({ ydoc }: EditorActions) => readLayout(ydoc)

export const storedStyles = (actions: EditorActions): NamedStyle[] =>
  cleanNamedStyles(layoutOf(actions).namedStyles)

export const saveStyles = (actions: EditorActions, styles: readonly NamedStyle[]): void =>
  actions.setLayout({ namedStyles: cleanNamedStyles(styles) })

/** Replaces the style of that id, or adds it. False, after telling the user, when the list is full. */
export function putStyle(actions: EditorActions, style: NamedStyle): boolean {
  const styles = storedStyles(actions)
  const isThere = styles.some(({ id }) => id === style.id)
  if (!isThere && styles.length >= MAX_STYLES) {
    void actions.dialogs.info(
      'لا مكان لنمط آخر',
      `في المستند ${MAX_STYLES} نمط، وهو أقصى عدد. احذف نمطًا لا تحتاجه ثم أعد المحاولة.`,
    )
    return false
  }
  saveStyles(actions, isThere ? styles.map(old => (old.id === style.id ? style : old)) : [...styles, style])
  return true
}

/** Asks for a new style that starts from the selection, and gives it to the selection. */
export async function createStyle(editor: Editor, actions: EditorActions): Promise<void> {
  const { dialogs } = actions
  const styles = storedStyles(actions)
  const look = styleFromSelection(editor.state, layoutOf(actions))
  const shown = shownLook(editor.state, layoutOf(actions))
  const suggested = tr(`نمط ${userStyles(styles).length + 1}`)
  const answer = await styleForm(dialogs, 'إنشاء نمط جديد', suggested, shown)
  if (!answer?.name) return
  const { name, changes } = answer
  const isTaken =
    styles.some(style => style.name === name) ||
    BUILT_IN.some(style => style.name === name || tr(style.name) === name)
  if (isTaken) {
    await dialogs.info('اسم مستخدم', 'يوجد نمط بهذا الاسم. اختر اسمًا آخر.')
    return
  }
  const style = { ...look, ...changes, name, id: newStyleId() }
  if (!putStyle(actions, style)) return
  applyNamedStyle(editor, style.id)
  leaveSelectionToStyle(editor, style.id, style)
}
