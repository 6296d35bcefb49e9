// What a click on an element does in the show.

import { useState } from 'react'
import { sameValue } from '../../../../../common/bothChanges'
import { tr } from '../../../i18n'
import { linkAddress } from '../../../lib/linkAddress'
import { type Choice, Modal, RadioGroup } from '../../../ui'
import { type Asked, changeAsked, type DialogEntry } from '../../commands'
import type { ElementAction } from '../../model'
import { AddressField, chosenSlide, SlideField } from './fields'

/**
 * The values are the kinds stored in the element's action. 'slide' and 'url' need a detail, and
 * the dialog shows a field for it; the others are complete by themselves, and 'none' stands for
 * having no action.
 */
const ACTIONS: Choice<ElementAction['kind']>[] = [
  { value: 'none', label: 'بلا' },
  { value: 'next', label: 'الشريحة التالية' },
  { value: 'prev', label: 'الشريحة السابقة' },
  { value: 'first', label: 'الشريحة الأولى' },
  { value: 'last', label: 'الشريحة الأخيرة' },
  { value: 'back', label: 'آخر شريحة معروضة' },
  { value: 'end', label: 'إنهاء العرض' },
  { value: 'slide', label: 'شريحة...' },
  { value: 'url', label: 'عنوان ويب...' },
]

export const ACTION_DIALOG: DialogEntry<Asked> = {
  family: 'insert',
  // Edits a copy of the element's action in local state and writes it on submit. The kind, the
  // slide and the address are held apart, so switching between kinds keeps what was already chosen
  // or typed. Submitting is disabled while 'slide' has no slide or 'url' no usable address.
  Dialog: function ActionDialog({ controller, data: asked, onClose }) {
    const { el } = asked
    const { slides } = controller
    // An element without an action starts at 'next', so confirming at once gives it that action.
    // Taking an action away needs the choice of 'none'.
    const [kind, setKind] = useState<ElementAction['kind']>(el.action?.kind ?? 'next')
    const [wanted, setWanted] = useState(el.action?.slide)
    const [url, setUrl] = useState(el.action?.url ?? '')
    // The outcome of chosenSlide, not the raw wish, is what the field shows, what enables the
    // button and what is saved.
    const slide = chosenSlide(slides, wanted)

    const submit = () => {
      // Spreading false adds nothing, so just the detail of the chosen kind is kept. 'next' is
      // stored as the kind alone, even if an address was typed before; 'url' is stored with the
      // address that linkAddress returns, not the raw text.
      const target = {
        ...(kind === 'slide' && { slide }),
        ...(kind === 'url' && { url: linkAddress(url) }),
      }
      onClose()
      const action = kind === 'none' ? undefined : { kind, ...target }
      // The action is a new object each time, so it is compared by value and not by identity.
      // Confirming without a change leaves the element alone.
      if (!sameValue(action, el.action)) changeAsked(controller, asked, () => ({ action }))
    }

    return (
      <Modal
        title="إعدادات الإجراء"
        submit="موافق"
        disabled={(kind === 'slide' && !slide) || (kind === 'url' && !linkAddress(url))}
        onSubmit={submit}
        onClose={onClose}
      >
        <p className="hint">{tr('عند النقر على هذا العنصر أثناء عرض الشرائح:')}</p>
        <RadioGroup label="إجراء" value={kind} options={ACTIONS} onChange={setKind} />
        {kind === 'slide' && <SlideField slides={slides} value={slide} onChange={setWanted} />}
        {kind === 'url' && <AddressField value={url} onChange={setUrl} onEnter={submit} />}
      </Modal>
    )
  },
}
