// What a show hands back reaches the deck only after the user has agreed.

import { trWith } from '../../../i18n'
import type { Controller } from '../../commands'
import { inkEl } from '../../ink'
import type { Deck } from '../../model'
import { hundredths, type ShowResult } from '../../show'
import { tellOverBudget } from '../media/files'

/**
 * Turns the strokes of each slide into ink elements, all in one transaction. Opacity is written
 * only when it is below 1, so an opaque stroke carries no `alpha`.
 */
function keepInk(deck: Deck, { ink = {} }: ShowResult): void {
  deck.transact(() => {
    for (const [id, strokes] of Object.entries(ink)) {
      // The ink is keyed by slide id, and an id that the deck does not know is passed over.
      if (!deck.slide(id)) continue
      for (const { pts, color, width, alpha } of strokes)
        deck.addEl(id, inkEl(pts, { line: color, lineW: width, ...(alpha < 1 && { alpha }) }))
    }
  })
}

/**
 * Each measured time becomes the automatic advance of its slide, and the rest of an existing
 * transition is kept.
 */
function keepTimings(deck: Deck, { times = {} }: ShowResult): void {
  deck.transact(() => {
    for (const [id, secs] of Object.entries(times)) {
      // A slide without a transition gets an empty one, of kind 'none' and no duration, merely to
      // carry the timing. `dropTiming` recognises that shape and removes it again.
      const transition = deck.slide(id)?.transition ?? { kind: 'none', dur: 0 }
      deck.setSlide(id, { transition: { ...transition, after: hundredths(secs) } })
    }
    // Timings that had been switched off would make the new ones useless. `undefined` restores the
    // default, which is on.
    deck.setShow({ useTimings: undefined })
  })
}

/** Unasked: what was spoken cannot be said again, and one step of undo takes it back. Answers on how many slides. */
function keepRecordings(deck: Deck, { narrations = {}, cameos = {} }: ShowResult): number {
  // A slide with both a voice and a camera recording counts once: narrations for a and b with
  // cameos for b and c give 3.
  const slides = new Set([...Object.keys(narrations), ...Object.keys(cameos)])
  // Without recordings no transaction is opened at all, and the answer is 0, which `offerTimings`
  // uses to choose its wording.
  if (slides.size)
    deck.transact(() => {
      for (const [id, narration] of Object.entries(narrations)) {
        deck.setSlide(id, { narration })
        // An earlier timing would cut the new voice off.
        const { transition } = deck.slide(id) ?? {}
        // An advance after 4 seconds with a narration of 6.5 is raised to 6.5, while a narration
        // of 3 leaves the 4 alone. A slide with no automatic advance gets none here.
        if (transition?.after !== undefined && transition.after < narration.dur)
          deck.setSlide(id, { transition: { ...transition, after: narration.dur } })
      }
      for (const [id, { el, src }] of Object.entries(cameos)) deck.updateEl(id, el, { src })
    })
  return slides.size
}

async function offerInk({ deck, host }: Controller, result: ShowResult): Promise<void> {
  const question = 'هل تريد الاحتفاظ بتعليقات الحبر التي رسمتها أثناء العرض؟'
  if (
    result.ink &&
    (await host.dialogs.confirm('تعليقات الحبر', question, { submit: 'احتفاظ', refuse: 'لا' }))
  )
    keepInk(deck, result)
}

/**
 * Recordings are stored before the question is put, so refusing the timings does not lose them.
 * The answer decides only about the timings.
 */
async function offerTimings({ deck, host }: Controller, result: ShowResult): Promise<void> {
  const times = Object.values(result.times ?? {})
  if (!times.length) return
  const recorded = keepRecordings(deck, result)
  // `reduce` has no initial value and would throw on an empty list; the early return above rules
  // that out.
  const total = Math.round(times.reduce((sum, secs) => sum + secs))
  // The total is shown as minutes and seconds: 125.4 seconds is rounded to 125 and reads 2:05.
  const question = trWith(
    recorded
      ? 'السرد محفوظ. الوقت الإجمالي لعرض الشرائح {0}. هل تريد الاحتفاظ أيضًا بتوقيتات الشرائح الجديدة؟'
      : 'الوقت الإجمالي لعرض الشرائح {0}. هل تريد الاحتفاظ بتوقيتات الشرائح الجديدة؟',
    `${Math.floor(total / 60)}:${String(total % 60).padStart(2, '0')}`,
  )
  const title = recorded ? 'تسجيل' : 'تمرين على التوقيتات'
  const wanted = await host.dialogs.confirm(title, question, { submit: 'نعم', refuse: 'لا' })
  if (wanted) keepTimings(deck, result)
  // Refusing after a recording still confirms that the narration was saved. Refusing after a
  // rehearsal changes nothing, so there is no message.
  if (recorded && !wanted) host.toast(trWith('حُفظ السرد لـ {0} شريحة', recorded))
  else if (wanted)
    host.toast(
      trWith(recorded ? 'حُفظت التوقيتات والسرد لـ {0} شريحة' : 'حُفظت توقيتات {0} شريحة', times.length),
    )
}

/**
 * The questions come one after another, never two at once. The returned promise settles after the
 * last, and leaving the editor waits for that.
 */
export async function offerResult(controller: Controller, result: ShowResult): Promise<void> {
  await offerInk(controller, result)
  await offerTimings(controller, result)
  if (result.overBudget) await tellOverBudget(controller)
}
