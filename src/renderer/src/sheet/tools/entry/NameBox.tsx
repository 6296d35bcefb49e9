// The name box: it names the selection, goes to a typed reference or name, and defines a new name.

import { type KeyboardEvent, useId, useLayoutEffect, useRef } from 'react'
import { tr, trWith } from '../../../i18n'
import { clippedRange, isOneCell, type SheetController, useController, useWatch } from '../../commands'
import { absRef, cellName, parseRange, rangeName } from '../../model/address'
import { findTable } from '../../model/lists/tables'
import { findName, namesOf, setNames, validName } from '../../model/names'
import { definedNames } from './assist'

function selectionName({ sheet, sel: { active, range } }: SheetController): string {
  return isOneCell(sheet, range) ? cellName(active.r, active.c) : rangeName(range)
}

function defineName(ctl: SheetController, name: string): void {
  const { book, sheet } = ctl
  const def = { ref: absRef(sheet.name, clippedRange(ctl)) }
  ctl.apply('cells', () => setNames(book, { ...namesOf(book), [name]: def }))
  ctl.toast(trWith('تم تعريف الاسم {0}', name))
}

/** False for a text that is neither a name nor a reference. */
function enter(ctl: SheetController, text: string): boolean {
  if (!validName(text) || parseRange(text)) return ctl.cmd.goToText(text)
  if (findName(ctl.book, text, ctl.sheet.id) || findTable(ctl.book, text)) ctl.cmd.goToText(text)
  else defineName(ctl, text)
  return true
}

/** What is typed then differs from the default. */
function show(box: HTMLInputElement, name: string): void {
  box.defaultValue = name
  box.value = name
}

export function NameBox() {
  const ctl = useController()
  const name = useWatch(selectionName)
  const names = useWatch(({ book }) => definedNames(book))
  const field = useRef<HTMLInputElement>(null)
  const list = useId()
  useLayoutEffect(() => {
    const box = field.current!
    const isIn = box === document.activeElement
    // Rows that others insert or delete rename the cell while the user types where he wants to go.
    if (isIn && box.value !== box.defaultValue) return
    show(box, name)
    if (isIn) box.select()
  }, [name])

  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    const { key, currentTarget: box } = event
    if (event.nativeEvent.isComposing || (key !== 'Enter' && key !== 'Escape')) return
    event.preventDefault()
    const typed = box.value
    if (key === 'Escape' || enter(ctl, typed.trim())) {
      ctl.focusGrid()
      return
    }
    // The question takes the keyboard, but he goes on with what he typed.
    void ctl.dialogs.info('مرجع غير صالح', 'اكتب عنوان خلية مثل B3 أو نطاقًا مثل A1:C10.').then(() => {
      box.value = typed
    })
  }
  return (
    <>
      <input
        ref={field}
        className="name-box"
        dir="ltr"
        list={list}
        spellCheck={false}
        aria-label={tr('مربع الاسم')}
        onFocus={event => event.currentTarget.select()}
        onBlur={event => show(event.currentTarget, selectionName(ctl))}
        onKeyDown={onKeyDown}
      />
      <datalist id={list}>
        {names.map(each => (
          <option key={each} value={each} />
        ))}
      </datalist>
    </>
  )
}
