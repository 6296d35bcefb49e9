// The dialog before a recording: the new macro's name, shortcut and place.

import { type KeyboardEvent, useState } from 'react'
import type * as Y from 'yjs'
import { tr, trWith } from '../i18n'
import { ChoiceBox, FieldRow, Modal, selectOnce } from '../ui'
import { shortcutOf } from './keys'
import { type MacroDraft, validMacroName } from './records'
import { scopeWords } from './scopes'
import { readMacros } from './storage'
import './macros.css'

interface RecordMacroProps {
  ydoc: Y.Doc
  storageKey?: string
  /**
   * Gets everything but the steps, with a fresh id; those are still to be recorded.
   */
  onStart: (draft: MacroDraft) => void
  onClose: () => void
}

/**
 * Takes the lowest free number: with 1 and 2 taken it gives 3. The loop needs no bound, because
 * the set of taken names is finite.
 */
function freeName(taken: ReadonlySet<string>): string {
  for (let number = 1; ; number++) {
    const name = trWith('ماكرو{0}', number)
    if (!taken.has(name)) return name
  }
}

export function RecordMacroDialog({ ydoc, storageKey, onStart, onClose }: RecordMacroProps) {
  // Names from both places count together, so a name used in this document is also refused for a
  // macro of all documents.
  const taken = new Set(readMacros(ydoc, storageKey).map(({ name }) => name))
  // As a function it is used for the first render only; later renders keep what the user typed.
  const [name, setName] = useState(() => freeName(taken))
  const [shortcut, setShortcut] = useState('')
  const [scope, setScope] = useState<MacroDraft['scope']>('all')
  const [description, setDescription] = useState('')
  const isValid = validMacroName(name) && !taken.has(name)
  const words = scopeWords(storageKey)

  // The field is read-only, so its value comes from here alone.
  const takeShortcut = (event: KeyboardEvent) => {
    const isChord = event.ctrlKey || event.altKey
    if (!isChord && (event.key === 'Tab' || event.key === 'Escape')) return // the keyboard's ways out of the field
    // Plain letters end here without effect, and a chord does not also set off what the browser
    // does with it.
    event.preventDefault()
    // Both keys clear the field even with Ctrl or Alt held, so neither can be part of a shortcut.
    // In the other branch a modifier alone gives '', which keeps the former shortcut: Ctrl and
    // then M passes through '' to "Ctrl+M".
    if (event.key === 'Backspace' || event.key === 'Delete') setShortcut('')
    else if (isChord) setShortcut(shortcutOf(event.nativeEvent) || shortcut)
  }

  return (
    <Modal
      title="تسجيل ماكرو"
      submit="موافق"
      disabled={!isValid}
      onClose={onClose}
      onSubmit={() => onStart({ id: crypto.randomUUID(), name, description, scope, shortcut })}
    >
      <FieldRow label="اسم الماكرو">
        <input
          dir="auto"
          autoFocus
          ref={selectOnce}
          value={name}
          onChange={({ target }) => setName(target.value.trim())}
        />
      </FieldRow>
      {!isValid && (
        <p className="form-error" role="alert">
          {tr('يبدأ الاسم بحرف، وبعده حروف وأرقام وشرطة سفلية فقط، ولا يتكرر.')}
        </p>
      )}
      <FieldRow label="اختصار لوحة المفاتيح (اضغطه هنا)">
        <input
          readOnly
          aria-label={tr('اختصار لوحة المفاتيح')}
          placeholder={tr('مثلًا Alt+Shift+1')}
          value={shortcut}
          onKeyDown={takeShortcut}
        />
      </FieldRow>
      <ChoiceBox<MacroDraft['scope']>
        label="تخزين الماكرو في"
        value={scope}
        options={[
          { value: 'all', label: words.all.choice },
          { value: 'doc', label: words.doc.choice },
        ]}
        onChange={setScope}
      />
      <FieldRow label="الوصف">
        <input dir="auto" value={description} onChange={({ target }) => setDescription(target.value)} />
      </FieldRow>
    </Modal>
  )
}
