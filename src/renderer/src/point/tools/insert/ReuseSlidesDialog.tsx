// Taking slides from another presentation's file.
// biome-ignore-all lint/suspicious/noArrayIndexKey: a file's slides need not have ids of their own

import { useState } from 'react'
import { tr, trWith } from '../../../i18n'
import { tellDamage } from '../../../lib/openedFile'
import { Modal } from '../../../ui'
import type { Controller, DialogEntry } from '../../commands'
import { leftOutNote, type OpenedDeck, pickPresentation, readPresentationFile } from '../../files'
import { reusedSlides } from '../../insert'
import { backingsOf, colorsOf, groundOf, resolveTheme, sizedDesign, stageWidth } from '../../model'
import { SlideScope, shrinkToFit } from '../../stage/render'
import { boxesBehind } from '../../structure'
import { deckDir } from '../../text/direction'
import { SlideCard, toggled } from './fields'
import { insertSlides } from './newSlides'

/**
 * The picks here are positions in deck.slides, and the theme, backings and width are computed from
 * the file's deck, so the cards show the slides in their own design. On submit the picked slides
 * go to insertSlides together with a record of how each stood in that design, which it uses to
 * refit them to the open deck.
 */
const REUSE_DIALOG: DialogEntry<OpenedDeck & { name: string }> = {
  family: 'insert',
  Dialog: function ReuseSlidesDialog({
    controller,
    data: { name, deck, warnings, differing = [] },
    onClose,
  }) {
    const leftOut = [...warnings, ...differing] // what goes back into its own file does not come along
    // Every slide starts picked. The same array serves the select-all button, so it must go on
    // listing each position once.
    const all = deck.slides.map((_slide, i) => i)
    const [picked, setPicked] = useState(all)
    const theme = resolveTheme(deck.theme, deck.look)
    const backings = backingsOf(deck)
    const stageW = stageWidth(deck.look)
    // The dialog closes before the slides go in, and the design is sized to the file's own look
    // first because boxesBehind measures against it.
    const submit = () => {
      onClose()
      // Filtering the deck instead of walking the picks keeps the file's order: picks of [2, 0]
      // still give slide 0 and then slide 2.
      const slides = deck.slides.filter((_slide, i) => picked.includes(i))
      const design = deck.design && sizedDesign(deck.design, deck.look)
      // insertSlides pairs origins[i] with slides[i], so this list must come from the same
      // filtered slides, in the same order.
      const origins = slides.map(slide => ({
        stageW,
        colors: colorsOf(theme),
        ground: groundOf(slide, theme, backings, deck.master),
        boxes: boxesBehind({ look: deck.look ?? {}, design, stageW, backings }, slide),
      }))
      insertSlides(controller, reusedSlides(slides, deck.design), origins)
    }

    return (
      <Modal
        wide
        title="إعادة استخدام الشرائح"
        submit={trWith('إدراج {0}', picked.length)}
        disabled={!picked.length}
        onSubmit={submit}
        onClose={onClose}
      >
        {leftOut.length > 0 && <p className="hint">{leftOutNote(leftOut)}</p>}
        <div className="dialog-tools">
          <b dir="auto">{name}</b>
          <button type="button" className="btn" onClick={() => setPicked(all)}>
            {tr('تحديد الكل')}
          </button>
          <button type="button" className="btn" onClick={() => setPicked([])}>
            {tr('إلغاء التحديد')}
          </button>
        </div>
        <SlideScope slides={deck.slides} dir={deckDir(deck)} stageW={stageW} backings={backings}>
          <div className="slide-cards">
            {deck.slides.map((slide, i) => (
              <SlideCard
                key={i}
                slide={slide}
                number={i + 1}
                theme={theme}
                picked={picked.includes(i)}
                onToggle={() => setPicked(toggled(picked, i))}
              />
            ))}
          </div>
        </SlideScope>
      </Modal>
    )
  },
}

/**
 * Runs in a fixed order: pick, read, tell of damage, fit the text, then open the dialog. A failure
 * in any of these is logged and answered with one notice, so the caller gets no rejection from
 * them.
 */
export async function reuseSlides(controller: Controller): Promise<void> {
  const { info } = controller.host.dialogs
  try {
    const file = await pickPresentation(info)
    // No file means that nothing was picked, which ends quietly without the notice below.
    if (!file) return
    const opened = await readPresentationFile(file.name, file.data)
    await tellDamage(info, file)
    // Works on the opened deck in place, as its result is not used, so it has to come before the
    // dialog is given that deck.
    shrinkToFit(opened.deck, opened.headroom)
    controller.openDialog(REUSE_DIALOG, { name: file.name, ...opened })
  } catch (error) {
    console.warn('[reuse slides]', error)
    await info('لا يمكن فتح العرض', 'هذا الملف ليس عرضًا تقديميًا نعرف قراءته.')
  }
}
