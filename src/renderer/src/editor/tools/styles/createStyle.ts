// The document's list of named styles: adding to it, and putting changed styles into it.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { tr } from '../../../i18n'
import { selectedParagraphs } from '../../../lib/selectedParagraphs'
import type { EditorActions } from '../../actions'
import { readLayout } from '../../pageLayout/model'
import { applyNamedStyle, leaveSelectionToStyle, reachParagraphs } from '../../styles/apply'
import {
  BUILT_IN,
  cleanNamedStyles,
  MAX_STYLES,
  type NamedStyle,
  newStyleId,
  type StyleLook,
  userStyles,
} from '../../styles/model/named'
import { asOneStep } from '../../undo/steps'
import { reachOtherLetters } from '../formatting/otherLetters'
import { shownLook, styleFromSelection, styleLook } from '../formatting/selectionLook'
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

/** Gives a style another look, and its text as well, which may have had one of its own in these fields. */
export function changeStyle(
  editor: Editor,
  actions: EditorActions,
  style: NamedStyle,
  fields: readonly (keyof StyleLook)[],
  shown: readonly PmNode[] = [],
): boolean {
  return asOneStep(editor, () => {
    if (!reachOtherLetters(editor, actions, () => putStyle(actions, style))) return false
    reachParagraphs(editor, style.id, fields, shown)
    return true
  })
}

/** What the selection looks like is the look of the style from now on. */
export function matchSelection(
  editor: Editor,
  actions: EditorActions,
  { id, name }: Pick<NamedStyle, 'id' | 'name'>,
): boolean {
  const layout = layoutOf(actions)
  const look = styleFromSelection(editor.state, layout, id)
  const was: StyleLook = styleLook(id, layout)
  const fields = (Object.keys(look) as (keyof StyleLook)[]).filter(field => look[field] !== was[field])
  const shown = selectedParagraphs(editor.state.selection).map(({ node }) => node)
  return asOneStep(editor, () => {
    const isPut = changeStyle(editor, actions, { ...look, id, name }, fields, shown)
    if (isPut) leaveSelectionToStyle(editor, id, look)
    return isPut
  })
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
  applyNamedStyle(editor, style.id, style)
  leaveSelectionToStyle(editor, style.id, style)
}
