// Go To Special: which kind of cells to select.

import { useState } from 'react'
import { CheckBox, RadioGroup } from '../../../ui'
import { type Hosted, type HostedProps, useController } from '../../commands'
import type { ValueTypes } from '../../model/goSpecial'
import { OkDialog } from '../parts'
import { SPECIALS } from './specials'

export const SPECIAL_DIALOG: Hosted = { slot: 'editing', View: SpecialDialog }

/**
 * The names are the fields of ValueTypes, and `as const` keeps them exact, so that `types[name]`
 * type-checks.
 */
const TYPES = [
  ['numbers', 'أرقام'],
  ['text', 'نص'],
  ['logical', 'منطقية'],
  ['errors', 'أخطاء'],
] as const

function SpecialDialog({ onClose }: HostedProps<void>) {
  const ctl = useController()
  // Has to be the value of an entry in SPECIALS. This one has types, so the check boxes show from
  // the start.
  const [kind, setKind] = useState('constants')
  // The choice outlives a change of kind: boxes that get hidden keep their values and come back as
  // they were.
  const [types, setTypes] = useState<ValueTypes>({ numbers: true, text: true, logical: true, errors: true })
  // The `!` holds because the kind is either the initial 'constants' or a value picked from these
  // same SPECIALS. Renaming that entry without changing the initial state would break it.
  const special = SPECIALS.find(({ value }) => value === kind)!
  const go = () => {
    // The dialog closes before anything is selected, so a message that nothing was found doesn't
    // appear on top of it. `special` and `types` belong to this render and stay usable after the
    // close.
    onClose()
    // The types are passed whatever the kind; entries without use for them ignore the argument.
    special.select(ctl, types)
  }
  return (
    <OkDialog title="انتقال خاص" onSubmit={go} onClose={onClose}>
      <div className="field two-columns">
        <RadioGroup label="انتقال خاص" options={SPECIALS} value={kind} onChange={setKind} />
      </div>
      {/* Hidden and not left out: the dialog keeps its size under the pointer. */}
      <div className="check-row" style={{ visibility: special.hasTypes ? undefined : 'hidden' }}>
        {TYPES.map(([name, label]) => (
          <CheckBox
            key={name}
            label={label}
            value={types[name]}
            onChange={on => setTypes({ ...types, [name]: on })}
          />
        ))}
      </div>
    </OkDialog>
  )
}
