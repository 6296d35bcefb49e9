// Solver's conditions: their list, and the line that adds one.

import { type KeyboardEvent, useRef, useState } from 'react'
import { tr } from '../../../i18n'
import { type Choice, ChoiceInput, IconButton } from '../../../ui'
import type { SolverCondition } from '../../solver'
import { FieldBox } from '../parts'
import { followedText, useShifts } from '../picking'

/**
 * The first three compare the left side with the right one; `int` and `bin` concern the left side
 * alone.
 */
const OPS: readonly Choice<SolverCondition['op']>[] = [
  { value: '<=', label: '<=' },
  { value: '>=', label: '>=' },
  { value: '=', label: '=' },
  { value: 'int', label: 'عدد صحيح' },
  { value: 'bin', label: 'ثنائي' },
]

/**
 * Both sides go through `followedText` with the same shift and `op` stays. The draft here and the
 * dialog's list of added conditions both use it.
 */
export const followedCondition = (
  { left, op, right }: SolverCondition,
  ...shifted: Parameters<Parameters<typeof useShifts>[0]>
): SolverCondition => ({ left: followedText(left, ...shifted), op, right: followedText(right, ...shifted) })

interface ConditionsProps {
  value: readonly SolverCondition[]
  onChange: (list: SolverCondition[]) => void
}

/**
 * The list belongs to the parent and changes only through `onChange`, which gets a new array each
 * time. The draft is local: until it is added, the parent knows nothing of it.
 */
export function Conditions({ value: list, onChange }: ConditionsProps) {
  const [draft, setDraft] = useState<SolverCondition>({ left: '', op: '<=', right: '' })
  // Covers the draft alone; the parent follows the list it holds.
  useShifts((...shifted) => setDraft(now => followedCondition(now, ...shifted)))
  const leftBox = useRef<HTMLInputElement>(null)
  const needsRight = draft.op !== 'int' && draft.op !== 'bin'
  // Shared by the button and the Enter key. A blank left side, or a blank right side where one is
  // needed, leaves the draft as it is: `A1 <=` is not added, while `A1 int` is.
  const add = () => {
    const [left, right] = [draft.left.trim(), draft.right.trim()]
    if (!left || (needsRight && !right)) return
    onChange([...list, { left, op: draft.op, right }])
    // The relation is kept, so several conditions of one kind can be typed in a row.
    setDraft({ left: '', op: draft.op, right: '' })
    leftBox.current?.focus()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // Enter on the button already clicks it, so only keys from input elements are handled here;
    // otherwise one press would call `add` twice.
    if (event.key !== 'Enter' || !(event.target instanceof HTMLInputElement)) return
    // Keeps Enter from submitting a form around these boxes.
    event.preventDefault()
    add()
  }
  const box = (side: 'left' | 'right', hint: string) => ({
    placeholder: tr(hint),
    'aria-label': tr(hint),
    spellCheck: false,
    value: draft[side],
    onChange: ({ target }: { target: HTMLInputElement }) => setDraft({ ...draft, [side]: target.value }),
  })
  return (
    <FieldBox title="الشروط">
      <ul className="solver-conditions" dir="ltr">
        {list.map(({ left, op, right }, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two conditions may be the same
          <li key={i}>
            <span translate="no">
              <bdi dir="ltr">{left}</bdi> {op} <bdi dir="ltr">{right}</bdi>
            </span>
            <IconButton icon="close" name={tr('حذف الشرط')} onClick={() => onChange(list.toSpliced(i, 1))} />
          </li>
        ))}
      </ul>
      {/* Left to right, like the conditions above it: otherwise the signs would be mirrored. */}
      <div className="solver-adding" dir="ltr" onKeyDown={onKeyDown}>
        <input ref={leftBox} {...box('left', 'مرجع الخلية')} />
        <ChoiceInput
          label="الشرط"
          en="Relation"
          options={OPS}
          value={draft.op}
          onChange={op => setDraft({ ...draft, op })}
        />
        <input disabled={!needsRight} {...box('right', 'القيمة')} />
        <button type="button" className="btn" onClick={add}>
          {tr('إضافة')}
        </button>
      </div>
    </FieldBox>
  )
}
