// The layout and the items of a diagram.

import { SMARTART_LAYOUTS, type SmartArtSpec } from '../drawing'
import { tr } from '../i18n'
import { ChoiceBox, FieldRow, Modal } from '../ui'
import { Columns, type DrawingDialogProps, submitWord, useDraft } from './fields'

/**
 * Edits a diagram's layout and its items, written one per line, beside a preview. The draft is
 * built from the layout and items alone, and items that are not an array start as an empty list.
 * The text area is derived from the items by joining them and splits them again at each change, so
 * an empty line being typed survives as an empty item. Submitting needs some text that is not
 * blank.
 */
export function SmartArtDialog({ spec, isChange, onDone, onClose }: DrawingDialogProps<SmartArtSpec>) {
  const [diagram, change] = useDraft<SmartArtSpec>({
    kind: 'smartart',
    layout: spec.layout,
    items: Array.isArray(spec.items) ? spec.items : [],
  })
  const text = diagram.items.join('\n')
  const layouts = SMARTART_LAYOUTS.map(({ id, label, hint }) => ({
    value: id,
    label: `${tr(label)}: ${tr(hint)}`,
    own: true,
  }))
  return (
    <Modal
      submit={submitWord(isChange)}
      wide
      title="SmartArt"
      disabled={!text.trim()}
      onSubmit={() => onDone(diagram)}
      onClose={onClose}
    >
      <Columns preview={diagram}>
        <ChoiceBox
          label="التخطيط"
          options={layouts}
          value={diagram.layout}
          onChange={layout => change({ layout })}
        />
        <FieldRow label="العناصر (كل عنصر في سطر)">
          <textarea
            rows={7}
            dir="auto"
            value={text}
            onChange={event => change({ items: event.target.value.split('\n') })}
          />
        </FieldRow>
      </Columns>
    </Modal>
  )
}
