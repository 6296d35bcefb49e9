// Consolidate: a function, and the ranges that it combines from the active cell on.

import { useState } from 'react'
import { isolate, tr, trAs, trWith } from '../../../i18n'
import { CheckBox, ChoiceBox, IconButton } from '../../../ui'
import { type Hosted, type HostedProps, tellingLosses, useController } from '../../commands'
import { CONSOLIDATE_FNS, consolidate } from '../../dataTools'
import { FieldBox, OkDialog } from '../parts'
import { followedText, RangeBox, useShifts } from '../picking'

/**
 * Gathers references and a function, and writes the combined result from the active cell on.
 * References are typed or picked in one box and moved to a list by the add button. On submit,
 * `consolidate` runs inside `ctl.apply` and `tellingLosses`; a string coming back names a bad
 * reference and keeps the dialog open.
 */
export const CONSOLIDATE_DIALOG: Hosted<{ selection: string }> = {
  slot: 'dataDialog',
  View: ConsolidateDialog,
}

function ConsolidateDialog({ args, onClose }: HostedProps<{ selection: string }>) {
  const ctl = useController()
  const [fn, setFn] = useState('sum')
  const [typed, setTyped] = useState(args.selection)
  const [listed, setListed] = useState<readonly string[]>([])
  // The listed references are plain text, so each is rewritten when cells shift. The updater form
  // works on the latest list even if several shifts come in a row.
  useShifts((...shifted) => setListed(now => now.map(text => followedText(text, ...shifted))))
  const [top, setTop] = useState(true)
  const [left, setLeft] = useState(true)
  const title = trAs('دمج', 'Consolidate')

  const add = () => {
    const text = typed.trim()
    // The text is also the React key and what removal goes by, so it must be unique in the list.
    // The comparison is exact: `A1:B2` and `a1:b2` are two entries.
    if (!text || listed.includes(text)) return
    setListed([...listed, text])
    setTyped('')
  }
  const apply = () => {
    // The box counts only while the list is empty. With two references listed and a third still in
    // the box, just the two are combined.
    const options = { refs: listed.length ? listed : [typed], fn, top, left }
    const result = ctl.apply('cells', () =>
      tellingLosses(ctl, ctl.sheet, ctl.sel.range, () =>
        consolidate(ctl.book, ctl.calc, ctl.sheet, options, ctl.sel.active, ctl.filteredOf()),
      ),
    )
    // Only a string means failure here; every other result closes the dialog.
    if (typeof result !== 'string') onClose()
    else void ctl.dialogs.info(title, trWith('المرجع غير صالح: {0}', isolate(result)))
  }

  return (
    <OkDialog title={title} disabled={!listed.length && !typed} onSubmit={apply} onClose={onClose}>
      <ChoiceBox label="الدالة" options={CONSOLIDATE_FNS} value={fn} onChange={setFn} />
      <div className="consolidate-entry">
        <RangeBox label="المرجع" dir="ltr" autoFocus value={typed} onChange={setTyped} />
        <button type="button" className="btn" onClick={add}>
          {tr('إضافة')}
        </button>
      </div>
      <FieldBox title="جميع المراجع">
        <ul className="consolidate-references" dir="ltr">
          {listed.map(text => (
            <li key={text}>
              <span translate="no">{text}</span>
              <IconButton
                icon="trash"
                name={tr('حذف')}
                onClick={() => setListed(listed.filter(other => other !== text))}
              />
            </li>
          ))}
        </ul>
      </FieldBox>
      <FieldBox title="استخدام التسميات في">
        <div className="check-row">
          <CheckBox label="الصف العلوي" value={top} onChange={setTop} />
          <CheckBox
            // The first column of the ranges.
            label={ctl.sheet.field('rtl') ? 'العمود الأيمن' : 'العمود الأيسر'}
            value={left}
            onChange={setLeft}
          />
        </div>
      </FieldBox>
    </OkDialog>
  )
}
