// What a show hands back reaches the deck only after the user has agreed.

import { trWith } from '../../../i18n'
import type { Controller } from '../../commands'
import { inkEl } from '../../ink'
import type { Deck } from '../../model'
import { hundredths, type ShowResult } from '../../show'
import { tellOverBudget } from '../media/files'

function keepInk(deck: Deck, { ink = {} }: ShowResult): void {
  deck.transact(() => {
    for (const [id, strokes] of Object.entries(ink)) {
      if (!deck.slide(id)) continue
      for (const { pts, color, width, alpha } of strokes)
        deck.addEl(id, inkEl(pts, { line: color, lineW: width, ...(alpha < 1 && { alpha }) }))
    }
  })
}

function keepTimings(deck: Deck, { times = {}, narrations = {}, cameos = {} }: ShowResult): void {
  deck.transact(() => {
    for (const [id, secs] of Object.entries(times)) {
      const transition = deck.slide(id)?.transition ?? { kind: 'none', dur: 0 }
      deck.setSlide(id, { transition: { ...transition, after: hundredths(secs) } })
    }
    for (const [id, narration] of Object.entries(narrations)) deck.setSlide(id, { narration })
    for (const [id, { el, src }] of Object.entries(cameos)) deck.updateEl(id, el, { src })
    deck.setShow({ useTimings: undefined })
  })
}

async function offerInk({ deck, host }: Controller, result: ShowResult): Promise<void> {
  const question = 'هل تريد الاحتفاظ بتعليقات الحبر التي رسمتها أثناء العرض؟'
  if (result.ink && (await host.dialogs.confirm('تعليقات الحبر', question, { submit: 'احتفاظ' })))
    keepInk(deck, result)
}

async function offerTimings({ deck, host }: Controller, result: ShowResult): Promise<void> {
  const times = Object.values(result.times ?? {})
  if (!times.length) return
  const total = Math.round(times.reduce((sum, secs) => sum + secs))
  const question = trWith(
    'الوقت الإجمالي لعرض الشرائح {0}. هل تريد الاحتفاظ بتوقيتات الشرائح الجديدة؟',
    `${Math.floor(total / 60)}:${String(total % 60).padStart(2, '0')}`,
  )
  if (!(await host.dialogs.confirm('تمرين على التوقيتات', question, { submit: 'نعم' }))) return
  keepTimings(deck, result)
  const isNarrated = Object.keys(result.narrations ?? {}).length > 0
  host.toast(
    trWith(isNarrated ? 'حُفظت التوقيتات والسرد لـ {0} شريحة' : 'حُفظت توقيتات {0} شريحة', times.length),
  )
}

export async function offerResult(controller: Controller, result: ShowResult): Promise<void> {
  await offerInk(controller, result)
  await offerTimings(controller, result)
  if (result.overBudget) await tellOverBudget(controller)
}
