// The Macros dialog: the workbook's macros with their steps in words, to be run or deleted.

import { useState } from 'react'
import { tr, trAs } from '../../../i18n'
import { Icon, Modal } from '../../../ui'
import { type Hosted, type HostedProps, useController, useWatch } from '../../commands'
import { macrosOf, saveMacro, stepText } from '../../model/macros'
import type { SheetMacro } from '../../model/records'
import { ListBox } from '../parts'
import { DAMAGED } from './playback'

/**
 * Shows the workbook's macros in a sorted list beside the steps of the picked one, and runs or
 * deletes that one. The list is watched, so it follows the workbook, while the picked name is
 * local state and may outlive its macro. The picked macro is therefore looked up on each render,
 * and the buttons and the steps depend on that lookup, not on the name.
 */
export const MACROS_DIALOG: Hosted = { slot: 'viewDialog', View: MacrosDialog }

const TITLE = 'وحدات الماكرو'

/** What follows the verb, a formula or a place, keeps its own order. */
function StepWords({ text }: { text: string }) {
  // Splits at the first space only in effect: "a b c" gives "a" and "b c". The second part is
  // isolated so that its direction does not mix with that of the verb.
  const [verb, ...rest] = text.split(' ')
  return (
    <>
      {verb} <bdi>{rest.join(' ')}</bdi>
    </>
  )
}

/**
 * Says first whether references are relative, since the same steps then act on different cells.
 * The description and the notice of damage appear only when the macro has them.
 */
function MacroSteps({ macro: { relative, description, damaged, steps } }: { macro: SheetMacro }) {
  return (
    <>
      <p className="hint">{tr(relative ? 'مراجع نسبية: الخطوات تبدأ من الخلية النشطة' : 'مراجع مطلقة')}</p>
      {description && <p dir="auto">{description}</p>}
      {damaged && <p className="macro-damaged">{tr(DAMAGED)}</p>}
      <ol>
        {steps.map((step, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a step is known by its place
          <li key={index} dir="auto">
            <StepWords text={stepText(step, relative)} />
          </li>
        ))}
      </ol>
    </>
  )
}

/**
 * The name is the entry's value because macros are looked up by name; the shortcut is shown only
 * for a macro with a key.
 */
const entryOf = ({ name, key }: SheetMacro) => ({
  value: name,
  text: (
    <>
      {name}
      {key && ' '}
      {key && <bdi dir="ltr">(Ctrl+Shift+{key})</bdi>}
    </>
  ),
})

function MacrosDialog({ onClose }: HostedProps<void>) {
  const { book, cmd } = useController()
  const macros = useWatch(() => macrosOf(book))
  const names = Object.keys(macros).sort()
  // Read on the first render only: the first name in order, or null when the workbook has no
  // macros.
  const [name, setName] = useState<string | null>(names[0] ?? null)
  // Null when the name is no longer in the workbook, for example after its macro was removed while
  // the dialog was open.
  const picked = name !== null && names.includes(name) ? macros[name] : null

  function run(chosen: string) {
    // The dialog closes before the macro starts, so the steps do not run behind it.
    onClose()
    cmd.view.runMacro(chosen)
  }
  function remove(chosen: string) {
    // Null in place of a macro asks for the one with this name to be removed.
    saveMacro(book, null, chosen)
    // Nothing is picked after a deletion, so pressing the button twice cannot delete the next
    // macro as well.
    setName(null)
  }

  const actions = (
    <>
      <button
        type="button"
        className="btn primary"
        disabled={!picked}
        onClick={() => picked && run(picked.name)}
      >
        <Icon name="play" size={16} />
        {trAs('تشغيل', 'Run')}
      </button>
      <button type="button" className="btn" disabled={!picked} onClick={() => picked && remove(picked.name)}>
        <Icon name="trash" size={16} />
        {tr('حذف')}
      </button>
    </>
  )
  return (
    <Modal title={TITLE} wide actions={actions} onClose={onClose}>
      {names.length ? (
        <div className="sheet-macros">
          <ListBox<string | null>
            label={TITLE}
            entries={names.map(each => entryOf(macros[each]))}
            value={name}
            rows={9}
            onChange={setName}
            onOpen={chosen => chosen !== null && run(chosen)}
          />
          <div className="sheet-macro-steps">{picked && <MacroSteps macro={picked} />}</div>
        </div>
      ) : (
        <p className="hint">
          {tr('لا توجد وحدات ماكرو. اختر «تسجيل ماكرو» ثم نفّذ الخطوات التي تريد تكرارها.')}
        </p>
      )}
    </Modal>
  )
}
