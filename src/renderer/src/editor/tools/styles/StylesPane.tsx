// The Styles pane: the document's paragraph styles, to apply, change, delete and add to.

import { tr, trWith } from '../../../i18n'
import { Icon, type IconName, IS_GONE, PaneHead, stop } from '../../../ui'
import { type PaneProps, useFollow } from '../../actions'
import { useEditable } from '../../actions/useEditable'
import { applyNamedStyle, currentStyleId, forgetStyle } from '../../styles/apply'
import { BUILT_IN, type NamedStyle, type StyleLook, userStyles } from '../../styles/model/named'
import { splitHistory } from '../../undo/steps'
import { entryOf, styleLook } from '../formatting/selectionLook'
import { clearFormatting } from '../formatting/text'
import { changeStyle, createStyle, layoutOf, matchSelection, saveStyles, storedStyles } from './createStyle'
import { styleForm } from './styleForm'
import './stylesPane.css'

interface Row {
  id: string
  name: string // as shown
  /**
   * True for the user's styles, which alone get a delete button.
   */
  own: boolean
}

/**
 * Built-in styles come first, with their names translated for showing; names of the user's styles
 * are shown as they were typed.
 */
const rowsOf = (styles: readonly NamedStyle[]): Row[] => [
  ...BUILT_IN.map(({ id, name }) => ({ id, name: tr(name), own: false })),
  ...userStyles(styles).map(({ id, name }) => ({ id, name, own: true })),
]

/**
 * The name to store, not to show. A built-in row carries a translated name, and saving that would
 * write the language of the interface into the document.
 */
const nameOf = ({ id, name }: Row) => BUILT_IN.find(style => style.id === id)?.name ?? name

export function StylesPane({ editor, actions, onClose }: PaneProps) {
  const { dialogs, toast } = actions
  const styles = storedStyles(actions)
  const current = useFollow(editor, currentStyleId)
  const locked = !useEditable(editor)

  const update = (row: Row) => {
    // False means that the full list refused the style. The user has been told by then, so no
    // toast follows.
    if (!matchSelection(editor, actions, { id: row.id, name: nameOf(row) })) return
    toast(trWith('تم تحديث {0} ليطابق التحديد', row.name))
  }
  // Shows the form with the present look of the style, then writes only what was changed in it.
  // Whatever is needed after the form closes is read again, because the list may have changed in
  // the meantime.
  const modify = async (row: Row) => {
    const look = styleLook(row.id, layoutOf(actions))
    const answer = await styleForm(dialogs, trWith('تعديل النمط: {0}', row.name), nameOf(row), look, row.id)
    if (!answer) return
    const { changes } = answer
    const stored = storedStyles(actions).find(({ id }) => id === row.id)
    // The user's style was deleted while the form was open, and saving would bring it back. A
    // built-in style may well have no stored entry; its first change adds one.
    if (row.own && !stored) return toast(IS_GONE)
    const known = entryOf(row.id, layoutOf(actions))
    const isRenamed = answer.name && answer.name !== nameOf(row)
    // A name the user left alone gives way to the stored one. If the form opened with "A" and
    // another device has since renamed the style to "B", an answer of "A" keeps "B".
    const name = isRenamed ? answer.name : (stored?.name ?? nameOf(row))
    // Only the changed fields are passed on, so paragraphs keep their own settings in the others.
    const fields = Object.keys(changes) as (keyof StyleLook)[]
    // The order of the spreads matters: the answers override the known look, and id and name come
    // last so that neither can be replaced.
    changeStyle(editor, actions, { ...known, ...changes, id: row.id, name }, fields)
  }
  const remove = async (row: Row) => {
    const isSure = await dialogs.confirm(
      'حذف النمط',
      trWith('حذف النمط «{0}»؟ الفقرات التي تستخدمه ستعود إلى عادي.', row.name),
      { submit: 'حذف', danger: true },
    )
    if (!isSure) return
    forgetStyle(editor, row.id)
    // The list is read after the confirmation, not taken from the render, so a style added while
    // the question stood open is kept.
    saveStyles(
      actions,
      storedStyles(actions).filter(({ id }) => id !== row.id),
    )
  }
  // Clears the letters, gives the paragraphs the style with the id p, then removes their own
  // spacing, indent, shading and alignment. PLAIN_BLOCK is declared further down, which works
  // because it is read only on a click, after the module has loaded.
  const clearAll = () => {
    clearFormatting(editor)
    applyNamedStyle(editor, 'p')
    editor.chain().setBlockAttr(PLAIN_BLOCK).unsetTextAlign().run()
  }

  // Runs twice for a click: in the capture phase before the button's handler, and again as the
  // click bubbles up after it. What the handler changes at once is thus undone apart from the
  // typing before and after it.
  const split = () => splitHistory(editor)
  return (
    <aside className="side-pane" aria-label={tr('الأنماط')} onClickCapture={split} onClick={split}>
      <PaneHead title="الأنماط" icon="styles" onClose={onClose} />
      <div className="pane-body styles-pane">
        <ul>
          {rowsOf(styles).map(row => (
            <li key={row.id} className={row.id === current ? 'current' : undefined}>
              <button
                type="button"
                className="style-name"
                aria-pressed={row.id === current}
                disabled={locked}
                onMouseDown={stop}
                onClick={() => applyNamedStyle(editor, row.id)}
              >
                <span dir="auto" translate="no">
                  {row.name}
                </span>
              </button>
              {!locked && (
                <>
                  <RowButton
                    icon="refresh"
                    label="تحديث ليطابق التحديد"
                    row={row}
                    onClick={() => update(row)}
                  />
                  <RowButton icon="pencil" label="تعديل النمط" row={row} onClick={() => void modify(row)} />
                  {row.own && (
                    <RowButton icon="trash" label="حذف النمط" row={row} onClick={() => void remove(row)} />
                  )}
                </>
              )}
            </li>
          ))}
        </ul>
      </div>
      <footer className="styles-foot">
        <button
          type="button"
          className="btn"
          disabled={locked}
          onMouseDown={stop}
          onClick={() => void createStyle(editor, actions)}
        >
          {tr('نمط جديد')}
        </button>
        <button type="button" className="btn" disabled={locked} onMouseDown={stop} onClick={clearAll}>
          {tr('مسح الكل')}
        </button>
      </footer>
    </aside>
  )
}

/** What "clear all" takes off a paragraph, beside the looks of its letters. */
const PLAIN_BLOCK = { spaceBefore: null, spaceAfter: null, lineHeight: null, indent: null, shading: null }

interface RowButtonProps {
  icon: IconName
  label: string
  row: Row
  onClick: () => void
}

/**
 * The same buttons repeat in the rows, so the spoken label adds the style's name, while the
 * tooltip shows the action alone.
 */
function RowButton({ icon, label, row, onClick }: RowButtonProps) {
  const name = tr(label)
  return (
    <button
      type="button"
      className="icon-btn"
      aria-label={`${name}: ${row.name}`}
      title={name}
      onMouseDown={stop}
      onClick={onClick}
    >
      <Icon name={icon} size={16} />
    </button>
  )
}
