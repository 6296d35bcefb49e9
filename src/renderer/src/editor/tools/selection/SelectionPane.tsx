// The selection pane: every picture, drawing and text box, to select, name, hide and stack.

import { useMemo } from 'react'
import { tr, trWith } from '../../../i18n'
import { IconButton, PaneHead, stop } from '../../../ui'
import { type EditorContext, type PaneProps, useFollow } from '../../actions'
import { askAbout } from '../../actions/askAbout'
import { edit } from '../../actions/edit'
import { useEditable } from '../../actions/useEditable'
import {
  bringForward,
  listObjects,
  type ObjectEntry,
  selectObject,
  sendBackward,
  setAllHidden,
  setObjectAttrs,
} from '../../pageLayout'
import { firstUnits } from '../../references/model/texts'

/**
 * Applied after trimming, just before a name is stored.
 */
const LONGEST_NAME = 80

/**
 * The {0} in a name is filled with the name of the object, so that each button is announced with
 * what it moves.
 */
const STEPS = [
  { icon: 'up', name: 'رفع {0}', title: 'إلى الأمام', move: bringForward },
  { icon: 'down', name: 'خفض {0}', title: 'إلى الخلف', move: sendBackward },
] as const

/**
 * Asks for a name and stores it on the object. The write uses the position that askAbout returns
 * with the answer, not the one the row was drawn with, because the document can change while the
 * form is open.
 */
async function renameObject(context: EditorContext, object: ObjectEntry): Promise<void> {
  const { editor, actions } = context
  const field = { name: 'name', label: 'الاسم', value: object.name }
  const ask = () => actions.dialogs.form('تسمية الكائن', [field], 'حفظ')
  const asked = await askAbout(context, object.pos, ask)
  // A cancelled form or an unchanged name makes no edit.
  if (!asked || asked.answer.name === object.name) return
  // A name of nothing but spaces is trimmed to an empty string and stored as null, which takes the
  // object's own name away.
  const name = firstUnits(asked.answer.name.trim(), LONGEST_NAME) || null
  edit(editor, () => setObjectAttrs(editor, asked.pos, { name }))
}

export function SelectionPane({ editor, actions, onClose }: PaneProps) {
  // An edit makes a new doc object, while moving the selection keeps the old one. Following both
  // lets the current row change without listing the objects again, since the memo below depends on
  // doc alone.
  const { doc, selected } = useFollow(editor, ({ state }) => ({
    doc: state.doc,
    selected: state.selection.from,
  }))
  // biome-ignore lint/correctness/useExhaustiveDependencies: the objects are those of this state of the document
  const objects = useMemo(() => listObjects(editor.state), [editor, doc])
  // Locks whatever would change the document; selecting an object from its row still works.
  const locked = !useEditable(editor)
  const hideAll = (label: string, hidden: boolean) => (
    <button
      type="button"
      className="btn"
      disabled={locked}
      onClick={() => edit(editor, () => setAllHidden(editor, hidden))}
    >
      {tr(label)}
    </button>
  )

  // Rows are keyed by their place in the list, because pos shifts with edits earlier in the text.
  // A double click also fires the click handler, so the object is selected before its form opens.
  // The stacking buttons appear only for positioned objects.
  const row = (object: ObjectEntry, index: number) => {
    const { pos, name, hidden, positioned } = object
    // Names what a press will do, whereas the icon and aria-pressed show how the object is now.
    const toggle = tr(hidden ? 'إظهار' : 'إخفاء')
    return (
      <div key={index} className="pane-line" translate="no">
        <button
          type="button"
          className="pane-row"
          title={tr('انقر مرتين لتغيير الاسم')}
          aria-current={pos === selected}
          onMouseDown={stop}
          onClick={() => selectObject(editor, pos)}
          onDoubleClick={() => locked || renameObject({ editor, actions }, object)}
        >
          <bdi>{name}</bdi>
        </button>
        {positioned &&
          STEPS.map(step => (
            <IconButton
              key={step.icon}
              icon={step.icon}
              name={trWith(step.name, name)}
              title={tr(step.title)}
              disabled={locked}
              onClick={() => {
                // The move commands receive only the editor, not a position, so this object must
                // be selected first. Without this line the button would act on whatever was
                // selected before.
                selectObject(editor, pos)
                edit(editor, () => step.move(editor))
              }}
            />
          ))}
        <IconButton
          icon={hidden ? 'eye-off' : 'eye'}
          name={`${toggle} ${name}`}
          title={toggle}
          aria-pressed={hidden}
          disabled={locked}
          onClick={() => edit(editor, () => setObjectAttrs(editor, pos, { hidden: !hidden }))}
        />
      </div>
    )
  }

  return (
    <aside className="side-pane" aria-label={tr('جزء التحديد')}>
      <PaneHead title="التحديد" icon="selection-pane" closeLabel="إغلاق جزء التحديد" onClose={onClose} />
      <div className="pane-body">
        <div className="pane-buttons">
          {hideAll('إظهار الكل', false)}
          {hideAll('إخفاء الكل', true)}
        </div>
        {!objects.length && <p className="hint">{tr('لا توجد صور أو أشكال أو مربعات نص في هذا المستند.')}</p>}
        {objects.map(row)}
      </div>
    </aside>
  )
}
