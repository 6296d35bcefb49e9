// The list of macros: to run one, to take steps out of it, or to delete it.

import { useEffect, useReducer, useState } from 'react'
import type * as Y from 'yjs'
import { tr, trAs, trWith } from '../i18n'
import { Icon, Modal } from '../ui'
import { describeStep, type MacroStep, type RecordedMacro } from './records'
import { scopeWords } from './scopes'
import { macrosMap, readMacros, removeMacro, saveMacro } from './storage'
import { useMacroWrite } from './useMacroWrite'
import './macros.css'

/**
 * The hint under the list when the caller gives no `note`. It stays Arabic here and goes through
 * `tr` when it is drawn.
 */
const NOTE =
  'وحدات الماكرو هنا تسجّل الكتابة والمفاتيح وأزرار الشريط وتعيدها. ليست VBA مثل Word، ولا تعمل وحدات الماكرو الموجودة في ملفات Word هنا.'

interface MacrosProps {
  ydoc: Y.Doc
  /**
   * Goes unchanged to reading, saving and removing, so that all three meet the same list. Without
   * it they fall back to the default key of the storage, and `scopeWords` speaks of documents.
   */
  storageKey?: string
  note?: string
  onRun: (macro: RecordedMacro) => void
  onClose: () => void
}

/**
 * Only ids are held in state. The macros themselves are read again at each render, so a deleted or
 * changed one cannot linger here as an old copy.
 */
export function MacrosDialog({ ydoc, storageKey, note = NOTE, onRun, onClose }: MacrosProps) {
  // The count itself is never read. A new number makes React render again, and with that
  // `readMacros` runs again.
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  const [chosenId, setChosenId] = useState<string | null>(null)
  const [editedId, setEditedId] = useState<string | null>(null)
  const write = useMacroWrite()
  useEffect(() => {
    // This hears of changes to the document's map, also those that arrive from another device. It
    // hears nothing of the list kept on this computer.
    const map = macrosMap(ydoc)
    const onChange = () => redraw()
    map.observe(onChange)
    return () => map.unobserve(onChange)
  }, [ydoc])

  const macros = readMacros(ydoc, storageKey)
  // The first macro stands in while none is chosen, and after the chosen one is deleted. With an
  // empty list this is undefined, and the message is drawn.
  const chosen = macros.find(({ id }) => id === chosenId) ?? macros.at(0)
  // False also for an empty list, since undefined is not null. When the edited macro is deleted,
  // the one that takes its place has another id, so its steps stay folded.
  const isEdited = chosen?.id === editedId
  // A failed write is caught and told inside `write`, so the redraw follows either way and shows
  // what is really stored. It is needed after a change to this computer's list, which the observer
  // above does not report.
  const change = (work: () => void) => {
    write(work)
    redraw()
  }

  return (
    <Modal title="وحدات الماكرو" wide onClose={onClose}>
      {!chosen ? (
        <p className="modal-message">
          {tr('لا توجد وحدات ماكرو بعد. سجّل واحدًا من «وحدات الماكرو، تسجيل ماكرو».')}
        </p>
      ) : (
        <div className="macros">
          <div className="macro-list" role="listbox" aria-label={tr('وحدات الماكرو')}>
            {macros.map(({ id, name, scope, shortcut }) => (
              <button
                key={scope + id}
                type="button"
                role="option"
                aria-selected={id === chosen.id}
                onClick={() => {
                  setChosenId(id)
                  // Without this, coming back to a macro edited earlier would unfold its steps
                  // again.
                  setEditedId(null)
                }}
              >
                <b>
                  <bdi dir="auto">{name}</bdi>
                </b>
                <small>
                  {tr(scopeWords(storageKey)[scope].name)}
                  {shortcut && ' · '}
                  <bdi dir="ltr">{shortcut}</bdi>
                </small>
              </button>
            ))}
          </div>
          <div className="macro-details">
            <p>
              {chosen.description ? <bdi dir="auto">{chosen.description}</bdi> : tr('بلا وصف.')}
              <br />
              {trWith('{0} خطوة.', chosen.steps.length)}
            </p>
            <div className="macro-buttons">
              <button type="button" className="btn primary" onClick={() => onRun(chosen)}>
                {trAs('تشغيل', 'Run')}
              </button>
              <button
                type="button"
                className="btn"
                aria-expanded={isEdited}
                onClick={() => setEditedId(isEdited ? null : chosen.id)}
              >
                {trAs('تحرير', 'Edit')}
              </button>
              <button
                type="button"
                className="btn"
                onClick={() => change(() => removeMacro(ydoc, chosen.id, storageKey))}
              >
                {tr('حذف')}
              </button>
            </div>
            {isEdited && (
              <Steps
                steps={chosen.steps}
                onChange={steps => change(() => saveMacro(ydoc, { ...chosen, steps }, storageKey))}
              />
            )}
          </div>
        </div>
      )}
      <p className="hint">{tr(note)}</p>
    </Modal>
  )
}

/**
 * Keeps no state: a press hands the parent a new array without that step, and the numbers close up
 * after the save. Of three steps, removing index 1 leaves indexes 0 and 2, then shown as 1 and 2.
 * Steps are told apart by index because two of them can be equal.
 */
function Steps({ steps, onChange }: { steps: readonly MacroStep[]; onChange: (steps: MacroStep[]) => void }) {
  return (
    <ol className="macro-steps">
      {steps.map((step, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a step has nothing but its number
        <li key={index}>
          <span className="figures">{index + 1}</span>
          <bdi dir="auto">{describeStep(step)}</bdi>
          <button
            type="button"
            className="icon-btn"
            aria-label={trWith('حذف الخطوة {0}', index + 1)}
            title={trWith('حذف الخطوة {0}', index + 1)}
            onClick={() => onChange(steps.filter((_step, other) => other !== index))}
          >
            <Icon name="close" size={14} />
          </button>
        </li>
      ))}
    </ol>
  )
}
