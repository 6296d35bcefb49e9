// The spelling dialog: the words that are not in the dictionary one by one, from the current slide round the deck.

import { tr } from '../../../i18n'
import { type Misspelt, Spelling } from '../../../proofing'
import type { Controller, DialogEntry } from '../../commands'
import { NOTES, type Place, placesOf, SpellCheck } from '../../review'

/**
 * Connects the shared `Spelling` dialog to the deck. `startCheck` looks up the words of all places
 * in one call and builds a `SpellCheck` from the answer; `showPlace` then brings each place that
 * the dialog reports into view.
 */
const NOTICES = {
  failed: 'تعذّر التدقيق الإملائي. لم يتغير شيء في العرض التقديمي.',
  complete: 'اكتمل التدقيق الإملائي للعرض التقديمي كله.',
}

async function startCheck({ deck, slides, index }: Controller, misspelt: Misspelt): Promise<SpellCheck> {
  // Taken once, from the slide that is current at the start. Revealing other slides later does not
  // change the round.
  const places = placesOf(slides, index)
  return new SpellCheck(deck, places, await misspelt(places.map(({ word }) => word)))
}

/**
 * `NOTES` stands where an element's id would, so it is not passed to `reveal`. Without a canvas
 * the view is set to normal before the notes are opened.
 */
function showPlace(controller: Controller, { slide, el }: Place): void {
  controller.reveal(slide, el === NOTES ? undefined : el)
  if (el !== NOTES) return
  if (!controller.hasCanvas) controller.cmd.setView('normal')
  controller.set({ notesOpen: true })
}

export const SPELLING_DIALOG: DialogEntry = {
  family: 'review',
  Dialog: ({ controller, onClose }) => (
    <Spelling<Place>
      start={misspelt => startCheck(controller, misspelt)}
      notices={NOTICES}
      heading={({ el }) => tr(el === NOTES ? 'ليست في القاموس (الملاحظات)' : 'ليست في القاموس')}
      onPlace={place => showPlace(controller, place)}
      toast={text => controller.host.toast(text)}
      onClose={onClose}
    />
  ),
}
