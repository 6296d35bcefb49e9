// Zooms: pictures of other slides that lead to them in the show.

import { useState } from 'react'
import { tr, trWith } from '../../../i18n'
import { Modal } from '../../../ui'
import type { Controller, DialogEntry } from '../../commands'
import { summarySlide, type ZoomMode, zoomEls } from '../../insert'
import type { SlideData } from '../../model'
import { UNTITLED_SECTION } from '../../structure'
import { SlideCard, toggled } from './fields'
import { insertSlides } from './newSlides'

/**
 * The Insert tab builds its zoom menu from these entries, so their order here is the order of that
 * menu, and each text names both a menu item and its dialog.
 */
export const ZOOM_TITLES: Record<ZoomMode, string> = {
  summary: 'تكبير/تصغير الملخص',
  section: 'تكبير/تصغير المقطع',
  slide: 'تكبير/تصغير الشريحة',
}

/**
 * A section with an empty name still counts as a start, as only undefined means none. Its card
 * then falls back to the untitled caption.
 */
const startsSection = (slide: SlideData) => slide.section !== undefined

/**
 * A summary becomes a slide of its own, while the other two modes put their pictures on the
 * current slide. The ids come in the order of picking, not of the deck.
 */
function insertZooms(controller: Controller, mode: ZoomMode, ids: readonly string[]): void {
  const { deck, slide, dir } = controller
  if (!slide) return
  if (mode === 'summary') {
    // The new slide takes the index of the first picked one, and so lands right before it: if the
    // slide at index 3 was picked first and then the one at index 1, the summary goes in at 3.
    // With no origins given, insertSlides treats it as made here and adds the fields of a new
    // slide.
    insertSlides(controller, [summarySlide(ids, deck.stageW, dir)], [], deck.ids().indexOf(ids[0]))
    return
  }
  // One transaction covers all the pictures, and it hands back what the callback returns, so the
  // new elements end up selected together.
  controller.select(deck.transact(() => zoomEls(ids, deck.stageW, dir).map(el => deck.addEl(slide.id, el))))
}

export const ZOOM_DIALOG: DialogEntry<ZoomMode> = {
  family: 'insert',
  Dialog: function ZoomDialog({ controller, data: mode, onClose }) {
    const { slides, theme } = controller
    // Only a summary starts with picks, namely the slides that begin a section. The other modes
    // start empty, which keeps the submit button disabled.
    const [picked, setPicked] = useState(
      mode === 'summary' ? slides.filter(startsSection).map(({ id }) => id) : [],
    )
    // A summary still lists every slide, so slides inside a section can be added to the picks made
    // above.
    const listed = mode === 'section' ? slides.filter(startsSection) : slides
    const submit = () => {
      onClose()
      insertZooms(controller, mode, picked)
    }

    return (
      <Modal
        wide
        title={ZOOM_TITLES[mode]}
        submit={trWith('إدراج {0}', picked.length)}
        disabled={!picked.length}
        onSubmit={submit}
        onClose={onClose}
      >
        {!listed.length && (
          <p className="hint">{tr('لا توجد مقاطع في هذا العرض. أضف مقطعًا من «مقطع» في الصفحة الرئيسية.')}</p>
        )}
        <div className="slide-cards">
          {listed.map(slide => (
            <SlideCard
              key={slide.id}
              slide={slide}
              number={slides.indexOf(slide) + 1}
              theme={theme}
              caption={mode === 'section' ? slide.section || tr(UNTITLED_SECTION) : undefined}
              picked={picked.includes(slide.id)}
              onToggle={() => setPicked(toggled(picked, slide.id))}
            />
          ))}
        </div>
        {mode === 'summary' && (
          <p className="hint">
            {tr('تُنشأ شريحة ملخص جديدة فيها صورة لكل شريحة تختارها، تنقلك إليها في العرض.')}
          </p>
        )}
      </Modal>
    )
  },
}
