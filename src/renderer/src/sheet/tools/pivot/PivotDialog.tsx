// The dialog that chooses the source and the fields of a new PivotTable, or of one that exists.

import { useMemo, useState } from 'react'
import { tr } from '../../../i18n'
import { ChoiceBox, IS_GONE } from '../../../ui'
import { type Hosted, type HostedProps, useController } from '../../commands'
import { shiftFields } from '../../model/positions'
import type { PivotValueField } from '../../model/records'
import { type PivotChoice, pivotOf, type StoredPivot, usualSummary } from '../../pivot'
import { OkDialog } from '../parts'
import { RangeBox, useFollowedDraft } from '../picking'
import { type PivotPlace, pivotHere } from './creating'
import { FieldTable, ValueChoices } from './fields'
import { PivotPreview, previewOf } from './PivotPreview'
import { choiceResult, keepFields, type Role, type Roles, toggleRole } from './roles'
import { useSource } from './useSource'

/**
 * Takes a source range and the roles of its fields, previews the summary, and creates a PivotTable
 * or updates the one given as `edit`. The typed source and the roles live in one followed draft;
 * useSource turns the text into a reader, whose header count decides which roles take part. From
 * these come `choice` and then `result`, and the submit button waits for a result. Submitting
 * hands `choice` to pivotHere or to pivotTools.update.
 */
interface PivotArgs {
  source: string
  /** A new PivotTable gets a chart beside it. */
  chart?: boolean
  edit?: StoredPivot
}

/**
 * A new PivotTable starts with three empty lists, so `result` stays undefined until a value field
 * is chosen.
 */
const NO_ROLES: Roles = { rows: [], cols: [], values: [] }

const PLACES: readonly { value: PivotPlace; label: string }[] = [
  { value: 'new', label: 'ورقة جديدة' },
  { value: 'here', label: 'الخلية النشطة في هذه الورقة' },
]

function PivotDialog({ args: { source, chart, edit }, onClose }: HostedProps<PivotArgs>) {
  const ctl = useController()
  // Taken once, at opening, so that the source text and the edited id are still looked up on this
  // sheet when another one is shown later.
  const [sheet] = useState(ctl.sheet)
  const {
    draft: fields,
    setDraft: setFields,
    seen,
  } = useFollowedDraft<PivotChoice>(
    () => ({ source, ...keepFields(edit?.def ?? NO_ROLES, () => true) }),
    shiftFields,
  )
  const { source: text, ...roles } = fields
  // Laid over the latest draft, so the source text stays as it is while the role lists are
  // replaced.
  const setRoles = (next: Roles) => setFields(now => ({ ...now, ...next }))
  const [place, setPlace] = useState<PivotPlace>('new')
  const [isWriting, setWriting] = useState(false)
  const reader = useSource(sheet, text)
  // With 4 headers, fields 0 to 3 pass the test below; without a reader the list is empty and no
  // field number does.
  const headers = reader?.source.headers ?? []

  // Fields beyond the source keep their role for when it is wide enough again.
  const choice = useMemo<PivotChoice>(
    () => ({ source: fields.source, ...keepFields(fields, field => field < headers.length) }),
    [fields, headers.length],
  )
  // The stored definition is spread first, so that settings this dialog does not offer still show
  // in the preview, while the source and the roles chosen here win.
  const result = useMemo(
    () => (reader && choice.values.length ? previewOf(reader, { ...edit?.def, ...choice }) : undefined),
    [reader, choice, edit],
  )

  // Works on `roles` from the whole draft, not on `choice`, so a click does not drop the roles of
  // fields beyond the source.
  const toggle = (field: number, role: Role) =>
    reader && setRoles(toggleRole(roles, field, role, usualSummary(reader.source, ctl.calc, field)))
  // Finds the entry by identity, not by column, because a field may be summarised twice. The
  // objects in `choice.values` therefore have to be those of the draft.
  const changeValue = (old: PivotValueField, next: PivotValueField) =>
    setRoles({ ...roles, values: roles.values.map(value => (value === old ? next : value)) })

  // It stays open when nothing was written, so that the choice is not lost.
  const submit = async () => {
    // Looked up again at submit, since the PivotTable may have been deleted while the dialog was
    // open.
    const now = edit && pivotOf(sheet, edit.id)
    if (edit && !now) {
      onClose()
      return ctl.toast(IS_GONE)
    }
    // Keeps the button disabled until the write ends, so that a second click cannot start another
    // one.
    setWriting(true)
    const writing =
      edit && now
        ? ctl.cmd.pivotTools.update(edit.id, choiceResult(seen, choice, now))
        : pivotHere(ctl, choice, place, chart)
    if (await writing) onClose()
    else setWriting(false)
  }
  return (
    <OkDialog
      title={edit ? 'حقول PivotTable' : 'إنشاء PivotTable'}
      wide
      className="pivot-dialog"
      disabled={!result || isWriting}
      onSubmit={submit}
      onClose={onClose}
    >
      <div className="pivot-choices">
        <RangeBox
          label="الجدول أو النطاق"
          dir="ltr"
          value={text}
          onChange={source => setFields(now => ({ ...now, source }))}
          isFollowed
        />
        {reader ? (
          <>
            <FieldTable headers={headers} roles={roles} onToggle={toggle} />
            {choice.values.map((value, i) => (
              <ValueChoices
                // biome-ignore lint/suspicious/noArrayIndexKey: a field may be summarised twice
                key={i}
                value={value}
                headers={headers}
                onChange={next => changeValue(value, next)}
              />
            ))}
          </>
        ) : (
          <p className="form-error" role="alert">
            {tr('اكتب نطاقًا صحيحًا فيه صف عناوين، مثل A1:D20.')}
          </p>
        )}
        {!edit && <ChoiceBox label="المكان" value={place} options={PLACES} onChange={setPlace} />}
      </div>
      <PivotPreview result={result} />
    </OkDialog>
  )
}

export const PIVOT_DIALOG: Hosted<PivotArgs> = { slot: 'dialog', View: PivotDialog }
