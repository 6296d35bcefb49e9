// The dialog of a link: to the web, to a mail address, or to a slide.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { linkAddress } from '../../../lib/linkAddress'
import { FieldRow, Modal } from '../../../ui'
import { SLIDE_LINK, type SlideData } from '../../model'
import { AddressField, chosenSlide, SlideField } from './fields'

interface LinkDialogProps {
  /**
   * Empty when there is no link yet, in which case the button to remove it is not shown.
   */
  href: string
  text?: string // given when the words to show are asked for too
  slides: readonly SlideData[]
  /** Null removes the link. */
  onDone: (address: string | null, text?: string) => void
  /**
   * Handed to the dialog for dismissing it. Submitting and removing call onDone alone, so closing
   * after those is up to the caller.
   */
  onClose: () => void
}

/**
 * One string holds both sorts of link: an address that begins with SLIDE_LINK points to a slide,
 * and the rest of it is the slide's id. The dialog splits it into separate states at the start and
 * joins it again on submit. Since the typed address and the wanted slide are held apart, switching
 * between the two sorts loses neither.
 */
export function LinkDialog({ href, text: firstText, slides, onDone, onClose }: LinkDialogProps) {
  const wasToSlide = href.startsWith(SLIDE_LINK)
  const [toSlide, setToSlide] = useState(wasToSlide)
  // Starts blank for a link to a slide, so that the internal address does not turn up in the field
  // for the web.
  const [typed, setTyped] = useState(wasToSlide ? '' : href)
  // Cuts the prefix off: SLIDE_LINK followed by 's7' gives 's7'.
  const [wanted, setWanted] = useState(wasToSlide ? href.slice(SLIDE_LINK.length) : '')
  const [text, setText] = useState(firstText)
  const slideId = chosenSlide(slides, wanted)
  // Puts the prefix back for a slide, and passes anything else through linkAddress. The text stays
  // undefined if the caller did not give one, and then no field for it is shown either.
  const submit = () => onDone(toSlide ? SLIDE_LINK + slideId : linkAddress(typed), text)

  // Draws one of the two switching buttons. Each compares toSlide with its own isSlide, so exactly
  // one of them is shown as pressed.
  const kind = (label: string, isSlide: boolean) => (
    <button
      type="button"
      className={toSlide === isSlide ? 'btn primary' : 'btn'}
      aria-pressed={toSlide === isSlide}
      onClick={() => setToSlide(isSlide)}
    >
      {tr(label)}
    </button>
  )
  const remove = href && (
    <button type="button" className="btn" onClick={() => onDone(null)}>
      {tr('إزالة الارتباط')}
    </button>
  )

  return (
    <Modal
      title="ارتباط"
      submit="موافق"
      disabled={toSlide ? !slideId : !linkAddress(typed)}
      actions={remove}
      onSubmit={submit}
      onClose={onClose}
    >
      <div className="dialog-tools">
        {kind('صفحة ويب أو بريد', false)}
        {kind('شريحة في هذا العرض', true)}
      </div>
      {text !== undefined && (
        <FieldRow label="النص المعروض">
          <input dir="auto" value={text} onChange={event => setText(event.target.value)} />
        </FieldRow>
      )}
      {toSlide ? (
        <SlideField slides={slides} value={slideId} onChange={setWanted} />
      ) : (
        <AddressField value={typed} onChange={setTyped} onEnter={submit} />
      )}
    </Modal>
  )
}
