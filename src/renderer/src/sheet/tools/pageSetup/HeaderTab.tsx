// The Header/Footer tab of Page Setup: ready-made texts, their previews, and the switches of the variants.

import { useState } from 'react'
import { COMMA, tr } from '../../../i18n'
import { CheckBox, ChoiceBox } from '../../../ui'
import { fillCodes, type HeaderSide, HF_PRESETS, SECTIONS } from '../../model/headerFooter'
import type { HeaderFooterParts } from '../../model/records'
import { CustomHF, HFPreview } from './CustomHF'
import type { TabProps } from './form'

/** A switch is stored only while it differs from its usual state. */
const SWITCHES = [
  { field: 'diffOddEven', label: 'صفحات فردية وزوجية مختلفة', usual: false },
  { field: 'diffFirst', label: 'صفحة أولى مختلفة', usual: false },
  { field: 'scaleWithDoc', label: 'تغيير الحجم مع المستند', usual: true },
  { field: 'alignMargins', label: 'محاذاة مع هوامش الصفحة', usual: true },
] as const

/**
 * A missing section equals an empty one, so { c: '' } matches a preset without any parts.
 */
const samePreset = (a: HeaderFooterParts, b: HeaderFooterParts) =>
  SECTIONS.every(at => (a[at] ?? '') === (b[at] ?? ''))

export function HeaderTab({ form: { hf }, set, ctx }: TabProps) {
  const [editing, setEditing] = useState<HeaderSide | null>(null)
  // Turns parts into one line for the list: sections without text are skipped, so no stray
  // separators appear, and codes show as their filled-in values.
  const textOf = (parts: HeaderFooterParts) =>
    SECTIONS.flatMap(at => (parts[at] ? fillCodes(parts[at], ctx) : [])).join(COMMA)

  const presetSelect = (side: HeaderSide, label: string) => {
    const own = hf[side] ?? {}
    // The form keeps only the parts, not which preset they came from, so the current preset is
    // recognised by comparing texts.
    const current = HF_PRESETS.find(({ parts }) => samePreset(parts, own))
    // Texts that match no preset get an entry of their own at the top; without it the box would
    // have no option for its value. Choosing that entry gives the same parts back. The chosen
    // parts are copied into the form, so the preset's own object is not shared with it.
    const all = current ? HF_PRESETS : [{ id: 'custom', label: '', parts: own }, ...HF_PRESETS]
    return (
      <ChoiceBox
        label={label}
        value={current?.id ?? 'custom'}
        options={all.map(({ id, label, parts }) => ({
          value: id,
          label: textOf(parts) || tr(label),
          own: true,
        }))}
        onChange={chosen => set({ hf: { ...hf, [side]: { ...all.find(({ id }) => id === chosen)?.parts } } })}
      />
    )
  }
  const switchTo = ({ field, usual }: (typeof SWITCHES)[number], on: boolean) => {
    // The field is taken out first and put back only if needed. Turning diffFirst on stores true
    // and turning it off removes it, while scaleWithDoc is stored only as false. An untouched set
    // thus stays free of switches.
    const { [field]: _, ...others } = hf
    set({ hf: on === usual ? others : { ...others, [field]: on } })
  }
  return (
    <>
      <HFPreview parts={hf.header} ctx={ctx} />
      {presetSelect('header', 'الرأس:')}
      <div className="setup-buttons">
        <button type="button" className="btn" onClick={() => setEditing('header')}>
          {tr('رأس مخصص…')}
        </button>
        <button type="button" className="btn" onClick={() => setEditing('footer')}>
          {tr('تذييل مخصص…')}
        </button>
      </div>
      {presetSelect('footer', 'التذييل:')}
      <HFPreview parts={hf.footer} ctx={ctx} />
      <div className="field-pair">
        {SWITCHES.map(row => (
          <CheckBox
            key={row.field}
            label={row.label}
            value={hf[row.field] ?? row.usual}
            onChange={on => switchTo(row, on)}
          />
        ))}
      </div>
      {editing && (
        <CustomHF
          which={editing}
          hf={hf}
          ctx={ctx}
          onClose={() => setEditing(null)}
          onDone={edited => {
            // Closing unmounts the editor, so the next opening starts a new draft from the form's
            // current set.
            setEditing(null)
            // The edited set replaces the whole of hf, which loses nothing because the draft began
            // as a copy of it, switches included. The sheet itself is still unchanged at this
            // point.
            set({ hf: edited })
          }}
        />
      )}
    </>
  )
}
