// The dialogs in which a person makes colours or fonts of their own, starting from those in effect.

import { useState } from 'react'
import { tr } from '../../../i18n'
import type { ColorScheme, FontScheme } from '../../../themes'
import { ChoiceBox, ColorInput, FieldRow, Modal } from '../../../ui'
import { DESIGN_FONTS, fontList } from '../../design'

/**
 * The watermark dialog offers this same list, so a change here shows in both places.
 */
export const FONT_CHOICES = DESIGN_FONTS.map(font => ({ value: font, label: font, own: true }))

interface SchemeDialogProps<Scheme> {
  initial: Scheme
  /** Also told is what was in effect when the dialog was opened. */
  onDone: (scheme: Scheme, seen: Scheme) => void
  onClose: () => void
}

/**
 * The state that both dialogs share: the scheme as it was at opening, the copy being edited, and
 * the result ready to hand on. A scheme that is not yet custom gets a new name at once, so the
 * edited copy never starts under the name of the one it came from.
 */
function useCopy<Scheme extends { id: string; name: string }>(initial: Scheme) {
  // Kept without a setter, so it stays the scheme of the first render even if the parent passes a
  // newer `initial` while the dialog is open. The caller needs it to tell what the person changed
  // from what changed in the meantime.
  const [seen] = useState(initial)
  const [copy, setCopy] = useState(() =>
    initial.id === 'custom' ? initial : { ...initial, name: tr('مخصص 1') },
  )
  // Each patch is laid over the latest copy, so two changes before the next render both count.
  const change = (patch: Partial<Scheme>) => setCopy(before => ({ ...before, ...patch }))
  // Trimmed only in the result, so spaces can still be typed in the field: " A " is handed on as
  // "A", and a name of spaces alone becomes the fallback. The id is forced to 'custom' whatever
  // the dialog started from.
  return { seen, copy, change, result: { ...copy, id: 'custom', name: copy.name.trim() || tr('مخصص') } }
}

function NameField({ name, onChange }: { name: string; onChange: (patch: { name: string }) => void }) {
  return (
    <FieldRow label="الاسم">
      <input dir="auto" value={name} onChange={({ target }) => onChange({ name: target.value })} />
    </FieldRow>
  )
}

/**
 * Positions, not colours: each input replaces the accent at its own index. `with` returns a new
 * array, which matters because the copy is shallow and shares its accents with `seen`.
 */
const ACCENTS = [0, 1, 2, 3, 4, 5]

export function ColorsDialog({ initial, onDone, onClose }: SchemeDialogProps<ColorScheme>) {
  const { seen, copy, change, result } = useCopy(initial)
  const { dk2, lt2, accents, hlink } = copy
  // `soft` is left out here, so a scheme made from one that has it is handed on without it.
  const { soft: _soft, ...saved } = result
  const field = (name: 'dk2' | 'lt2' | 'hlink' | 'folHlink', label: string, en?: string) => (
    <ColorInput label={label} en={en} value={copy[name]} onChange={color => change({ [name]: color })} />
  )
  // The sample reads the edited copy, so it follows every change before saving. Its bars differ in
  // height by index: 18, 29, 40, 51, 28 and 39 for the six accents.
  return (
    <Modal
      wide
      title="إنشاء ألوان سمة جديدة"
      submit="حفظ"
      onSubmit={() => onDone(saved, seen)}
      onClose={onClose}
    >
      <div className="scheme-colors">
        <div className="field-grid">
          {field('dk2', 'نص داكن 2')}
          {field('lt2', 'خلفية فاتحة 2')}
          {ACCENTS.map(i => (
            <ColorInput
              key={i}
              label={`تمييز ${i + 1}`}
              value={accents[i]}
              onChange={color => change({ accents: accents.with(i, color) })}
            />
          ))}
          {field('hlink', 'ارتباط')}
          {field('folHlink', 'ارتباط متبع')}
        </div>
        <div className="scheme-sample" style={{ background: lt2, color: '#000000' }}>
          <b style={{ color: dk2 }}>{tr('عنوان')}</b>
          <p>
            {tr('نص الفقرة مع')} <u style={{ color: hlink }}>{tr('ارتباط')}</u>
          </p>
          <div>
            {ACCENTS.map(i => (
              <i key={i} style={{ background: accents[i], height: 18 + ((11 * i) % 34) }} />
            ))}
          </div>
        </div>
      </div>
      <NameField name={copy.name} onChange={change} />
    </Modal>
  )
}

export function FontsDialog({ initial, onDone, onClose }: SchemeDialogProps<FontScheme>) {
  const { seen, copy, change, result } = useCopy(initial)
  const field = (name: 'heading' | 'body', label: string) => {
    const first = initial[name]
    // A font outside the list, such as one from a theme file, is put in front so that the box has
    // an option for its value. It is read from `initial` and not from `copy`, so picking another
    // font does not take it off the list.
    const own = DESIGN_FONTS.includes(first) ? [] : [{ value: first, label: first, own: true }]
    return (
      <ChoiceBox
        label={label}
        options={[...own, ...FONT_CHOICES]}
        value={copy[name]}
        onChange={font => change({ [name]: font })}
      />
    )
  }
  return (
    <Modal title="إنشاء خطوط سمة جديدة" submit="حفظ" onSubmit={() => onDone(result, seen)} onClose={onClose}>
      {field('heading', 'خط العناوين')}
      {field('body', 'خط النص')}
      <div className="design-section">
        <p style={{ fontFamily: fontList(copy.heading), fontSize: 20 }}>{tr('عنوان Heading')}</p>
        <p style={{ fontFamily: fontList(copy.body), fontSize: 13 }}>{tr('نص الفقرة ونموذج Body text')}</p>
      </div>
      <NameField name={copy.name} onChange={change} />
    </Modal>
  )
}
