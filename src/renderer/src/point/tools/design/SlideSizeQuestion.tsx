// What becomes of the content when the slides get narrower.

import { tr } from '../../../i18n'
import { Modal } from '../../../ui'
import type { DialogEntry } from '../../commands'
import type { Resizing } from '../../model'
import { resizeSlides } from '../../structure'

/**
 * Asked by `slideSize` before a change that would narrow the slides. Closing it without an answer
 * leaves the deck as it was.
 */
export const SLIDE_SIZE_QUESTION: DialogEntry = {
  family: 'question',
  Dialog({ controller, onClose }) {
    // Both answers come through here and differ only in `how`: 'max' keeps the content's size,
    // 'fit' shrinks it. The dialog closes first, then the slides change.
    const resize = (how: Resizing) => {
      onClose()
      resizeSlides(controller.deck, '4:3', how)
    }
    const maximize = (
      <button type="button" className="btn" onClick={() => resize('max')}>
        {tr('تكبير لأقصى حد')}
      </button>
    )
    return (
      <Modal
        title="حجم الشريحة"
        submit="ضمان الملاءمة"
        actions={maximize}
        onSubmit={() => resize('fit')}
        onClose={onClose}
      >
        <p>
          {tr(
            'الشريحة الجديدة أضيق. هل تريد أن يبقى المحتوى بحجمه (وقد يخرج طرفاه عن الشريحة)، أم أن يصغر ليتسع كله؟',
          )}
        </p>
      </Modal>
    )
  },
}
