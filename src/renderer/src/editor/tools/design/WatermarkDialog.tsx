// The dialog of a custom watermark: none, a picture or a text.

import { useId, useState } from 'react'
import { tr } from '../../../i18n'
import { CheckBox, ChoiceBox, ColorInput, FieldRow, Modal, RadioGroup } from '../../../ui'
import type { PictureWatermark, TextWatermark, Watermark } from '../../design'
import { PictureButton } from './PictureButton'
import { FONT_CHOICES } from './SchemeDialogs'

/** They go into the document as they stand, in either language. */
export const TEXT_MARKS = [
  ...['سري', 'لا تنسخ', 'مسودة', 'نموذج', 'عاجل'],
  ...['CONFIDENTIAL', 'DO NOT COPY', 'DRAFT', 'SAMPLE', 'URGENT', 'ASAP', 'PERSONAL'],
]

/**
 * `as const` keeps the values as literals, so what the box hands back fits the `layout` of a text
 * watermark.
 */
export const MARK_LAYOUTS = [
  { value: 'diagonal', label: 'قطري' },
  { value: 'horizontal', label: 'أفقي' },
] as const

/**
 * Builds a complete text watermark in which only the words and the layout vary; all else has a
 * fixed starting look. Size 0 is the automatic choice, the same 0 as in SIZES.
 */
export const textMark = (text: string, layout: TextWatermark['layout']): TextWatermark => ({
  kind: 'text',
  text,
  font: 'Calibri',
  size: 0,
  color: '#C0C0C0',
  semitransparent: true,
  layout,
})

/**
 * The picture side before anything is picked. Having no `src` is what keeps the dialog from being
 * submitted, and scale 0 means automatic.
 */
const NO_PICTURE: PictureWatermark = { kind: 'picture', src: '', scale: 0, washout: true }

const KINDS = [
  { value: 'none', label: 'بلا علامة مائية' },
  { value: 'picture', label: 'علامة مائية صورة' },
  { value: 'text', label: 'علامة مائية نص' },
] as const

/**
 * 0 stands for automatic in both lists below and is stored as it is, so whatever reads a scale or
 * a size must not take 0 as a measure.
 */
const AUTOMATIC = { value: 0, label: 'تلقائي' }
const SCALES = [AUTOMATIC, ...[50, 100, 150, 200].map(value => ({ value, label: `${value}%` }))]
const SIZES = [AUTOMATIC, ...[36, 48, 60, 72, 96, 120, 144].map(value => ({ value, label: String(value) }))]

interface FieldsProps<Mark> {
  mark: Mark
  change: (patch: Partial<Mark>) => void
}

/**
 * Each control hands up a patch with its own field only, and the dialog lays it over the rest.
 * `notify` is just passed on to the picture button, and the image appears once there is a `src`.
 */
function PictureFields({
  mark,
  change,
  notify,
}: FieldsProps<PictureWatermark> & Pick<DialogProps, 'notify'>) {
  return (
    <div className="design-section field-grid">
      <div className="whole-row chosen-picture">
        <PictureButton notify={notify} onPick={src => change({ src })} />
        {mark.src && <img src={mark.src} alt={tr('الصورة المختارة')} />}
      </div>
      <ChoiceBox label="المقياس" options={SCALES} value={mark.scale} onChange={scale => change({ scale })} />
      <CheckBox label="باهتة" value={mark.washout} onChange={washout => change({ washout })} />
    </div>
  )
}

function TextFields({ mark, change }: FieldsProps<TextWatermark>) {
  // Ties the input to its datalist by an id unique on the page. The list only suggests: any other
  // text can be typed as well.
  const list = useId()
  return (
    <div className="design-section field-grid">
      <div className="whole-row">
        <FieldRow label="النص">
          <input
            dir="auto"
            list={list}
            value={mark.text}
            onChange={({ target }) => change({ text: target.value })}
          />
        </FieldRow>
        <datalist id={list}>
          {TEXT_MARKS.map(text => (
            <option key={text} value={text} />
          ))}
        </datalist>
      </div>
      <ChoiceBox label="الخط" options={FONT_CHOICES} value={mark.font} onChange={font => change({ font })} />
      <ChoiceBox label="الحجم" options={SIZES} value={mark.size} onChange={size => change({ size })} />
      <ColorInput label="اللون" value={mark.color} onChange={color => change({ color })} />
      <CheckBox
        label="شبه شفاف"
        value={mark.semitransparent}
        onChange={semitransparent => change({ semitransparent })}
      />
      <ChoiceBox
        label="التخطيط"
        options={MARK_LAYOUTS}
        value={mark.layout}
        onChange={layout => change({ layout })}
      />
    </div>
  )
}

interface DialogProps {
  initial: Watermark | null
  onDone: (watermark: Watermark | null) => void
  onClose: () => void
  notify: (message: string) => unknown
}

export function WatermarkDialog({ initial, onDone, onClose, notify }: DialogProps) {
  // With no watermark in the document the dialog opens on text, not on none, so a new mark can be
  // applied right away.
  const [kind, setKind] = useState<(typeof KINDS)[number]['value']>(initial?.kind ?? 'text')
  // Text and picture are kept side by side, so switching the kind back and forth loses nothing
  // typed or picked. The side that the document doesn't have starts from its defaults.
  const [text, setText] = useState(initial?.kind === 'text' ? initial : textMark(TEXT_MARKS[0], 'diagonal'))
  const [picture, setPicture] = useState(initial?.kind === 'picture' ? initial : NO_PICTURE)
  // Looked up by the chosen kind, so an unfinished picture does not block a text. None is never
  // empty, because submitting it is how a watermark is removed; a text of spaces alone counts as
  // empty.
  const isEmpty = { none: false, text: !text.text.trim(), picture: !picture.src }[kind]
  // Only the chosen side is handed on, and null for none. The text goes as typed, without
  // trimming.
  const submit = () => onDone({ none: null, text, picture }[kind])
  // A patch for the picture is laid over the state of that moment, so a picked file that arrives
  // late keeps a scale or washout changed in the meantime.
  return (
    <Modal title="علامة مائية مطبوعة" submit="تطبيق" disabled={isEmpty} onSubmit={submit} onClose={onClose}>
      <RadioGroup label="علامة مائية" options={KINDS} value={kind} onChange={setKind} />
      {kind === 'picture' && (
        <PictureFields
          mark={picture}
          change={patch => setPicture(mark => ({ ...mark, ...patch }))}
          notify={notify}
        />
      )}
      {kind === 'text' && <TextFields mark={text} change={patch => setText({ ...text, ...patch })} />}
    </Modal>
  )
}
