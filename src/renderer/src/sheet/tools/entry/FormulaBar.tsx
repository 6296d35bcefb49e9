// The formula bar: the name box, Insert Function, and the active cell's entry.

import { useCallback, useLayoutEffect } from 'react'
import { tr } from '../../../i18n'
import { Icon, stop } from '../../../ui'
import { copyFromField, type SheetController, useController, useWatch, writeField } from '../../commands'
import { hidesFormula } from '../../model/protection'
import { isFilled } from '../../model/regions'
import { entryAt } from '../../model/text/entry'
import { AssistBox } from './AssistBox'
import { directionOf } from './CellEditor'
import { onPasteIntoEntry } from './commands'
import { onCaret, onKey, onTyped } from './keyboard'
import { NameBox } from './NameBox'

/**
 * What the bar shows. It is watched as a whole, so a change in one of its fields is enough to
 * render the bar again.
 */
interface BarContent {
  text: string
  /** The formula is that of the cell whose result reaches this one. */
  spilled?: boolean
  /**
   * BarEditor does not read it. As part of the watched content, a new value renders the bar even
   * where the text is the same, and the effect there then writes the field again.
   */
  ended: number
}

/**
 * An open edit wins, wherever it is typed, so that the bar follows the cell editor letter by
 * letter. Otherwise it is the active cell's entry, or that of the cell whose result spills into
 * it: with a formula in B2 that spills down to B5, an active B4 gives B2's entry and `spilled`
 * true.
 */
function barContent({ editing, sheet, calc, sel }: SheetController): BarContent {
  const { edit, ended } = editing
  if (edit) return { text: edit.text, ended }
  const { r, c } = sel.active
  const owner = isFilled(sheet.cell(r, c)) ? null : calc.spillAt(sheet, r, c)
  const at = owner ?? { r, c }
  const cell = sheet.cell(at.r, at.c)
  // `cell` is the owner here, so a formula that is hidden in its own cell stays hidden from the
  // cells its result reaches.
  if (hidesFormula(sheet, cell)) return { text: '', ended }
  return { text: entryAt(sheet, at.r, at.c), spilled: !!owner, ended }
}

export function FormulaBar() {
  const { cmd } = useController()
  // A bar that is switched off still appears while `covered` or `away` is set.
  if (!useWatch(ctl => ctl.state.formulaBar || ctl.covered || ctl.editing.away)) return null
  return (
    <div className="formula-bar">
      <NameBox />
      <button
        type="button"
        className="icon-btn"
        aria-label={tr('إدراج دالة')}
        title={tr('إدراج دالة')}
        onMouseDown={stop}
        onClick={() => cmd.openFunctionDialog()}
      >
        <Icon name="function" size={18} />
      </button>
      <BarEditor />
    </div>
  )
}

function BarEditor() {
  const ctl = useController()
  const { text, spilled } = useWatch(barContent)
  const active = useWatch(({ editing }) => editing.edit?.source === 'bar' || editing.away)
  const register = useCallback(
    (field: HTMLTextAreaElement | null) => {
      ctl.focus.bar = field
    },
    [ctl],
  )
  // An open edit writes the field itself.
  useLayoutEffect(() => {
    // The textarea has no value prop, so this runs after each render, without a dependency list.
    const { bar } = ctl.focus
    if (bar && !ctl.editing.edit) writeField(bar, text)
  })

  const onFocus = () => {
    // Focus joins an edit begun in the cell and does not start a second one. `point` is kept only
    // if the edit was already the bar's. Where no edit may start, the keyboard goes back to the
    // grid.
    const { editing } = ctl
    if (editing.edit)
      editing.change({ source: 'bar', point: editing.edit.source === 'bar' ? editing.edit.point : null })
    else if (!editing.start(null, 'edit', 'bar')) ctl.focusGrid()
  }
  return (
    <div className="bar-editor">
      <textarea
        ref={register}
        className={spilled ? 'spilled' : undefined}
        dir={directionOf(text)}
        rows={1}
        spellCheck={false}
        aria-label={tr('شريط الصيغة')}
        onFocus={onFocus}
        onKeyDown={event => onKey(ctl, event.currentTarget, event.nativeEvent)}
        onInput={event => onTyped(ctl, event.currentTarget, event.nativeEvent as InputEvent)}
        onSelect={event => onCaret(ctl, event.currentTarget)}
        onCopy={event => copyFromField(event.currentTarget, event.nativeEvent)}
        onPaste={event => onPasteIntoEntry(ctl, event.nativeEvent)}
        onCut={event => copyFromField(event.currentTarget, event.nativeEvent)}
      />
      {active && <AssistBox />}
    </div>
  )
}
