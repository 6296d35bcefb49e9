// The colours, size and text of a shape.

import { SHAPES, type ShapeSpec, themeColorNow } from '../drawing'
import { Modal, NumberBox } from '../ui'
import { ColorField, Columns, type DrawingDialogProps, TextField, useDraft } from './fields'

/** A colour that follows the theme shows as what it stands for now. */
const shown = (value: string, kind: 'fill' | 'stroke') =>
  /^#[0-9a-f]{6}$/i.test(value) ? value : themeColorNow(kind)

/**
 * Each name is a key of the shape, through which its number box reads and writes the draft; the
 * rest of the entry goes to the box as props. The const assertion keeps the names literal, so that
 * shape[name] is typed.
 */
const MEASURES = [
  { name: 'strokeWidth', label: 'سماكة الحد', min: 0, max: 20 },
  { name: 'w', label: 'العرض (بكسل)', min: 10, max: 700 },
  { name: 'h', label: 'الارتفاع (بكسل)', min: 10, max: 900 },
] as const

/**
 * Edits a draft of the shape, which the preview follows and which is handed over on submit. The
 * resolved fill and outline colours are for display only: a colour that follows the theme stays so
 * in the draft until another is picked. The text colour is shown as it is stored.
 */
export function ShapeDialog({ spec, onDone, onClose }: DrawingDialogProps<ShapeSpec>) {
  const [shape, change] = useDraft(spec)
  // Only closed shapes offer a fill and a text. An id that is not in SHAPES counts as closed too,
  // because the missing entry has no open flag.
  const closed = !SHAPES.find(({ id }) => id === shape.shape)?.open
  return (
    <Modal wide title="تنسيق الشكل" submit="تطبيق" onSubmit={() => onDone(shape)} onClose={onClose}>
      <Columns preview={shape}>
        <div className="field-row">
          {closed && (
            <ColorField
              label="لون التعبئة"
              value={shown(shape.fill, 'fill')}
              onChange={fill => change({ fill })}
            />
          )}
          <ColorField
            label="لون الحد"
            value={shown(shape.stroke, 'stroke')}
            onChange={stroke => change({ stroke })}
          />
        </div>
        <div className="field-row">
          {MEASURES.map(({ name, ...box }) => (
            <NumberBox
              key={name}
              {...box}
              value={shape[name]}
              onChange={value => change({ [name]: value })}
            />
          ))}
        </div>
        {closed && (
          <>
            <TextField
              autoFocus
              label="نص داخل الشكل"
              value={shape.text}
              onChange={text => change({ text })}
            />
            <ColorField
              label="لون النص"
              value={shape.textColor}
              onChange={textColor => change({ textColor })}
            />
          </>
        )}
      </Columns>
    </Modal>
  )
}
