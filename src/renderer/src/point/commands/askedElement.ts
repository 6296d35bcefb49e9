// What a dialog has asked about an element goes to that one, wherever others have moved it. Where they have deleted it meanwhile, its
// user can have it back with his answer.

import { offerOrphan, onBroughtBack } from '../../lib/orphans'
import { IS_GONE, WAS_DELETED } from '../../ui'
import type { ElementPatch, SlideElement } from '../model'
import type { Controller } from './controller'
import { homeOf, isStanding, type Remembered, standAgain } from './standAgain'

/** The element as the dialog has shown it. */
export interface Asked extends Remembered {
  el: SlideElement
}

export function changeAsked(
  controller: Controller,
  asked: Asked,
  answer: (now: SlideElement) => ElementPatch,
): void {
  const { deck, host } = controller
  const { id } = asked.el
  const change = (slideId: string) => {
    const now = deck.element(slideId, id)
    if (now) deck.updateEl(slideId, id, answer(now))
  }
  const stands = () => isStanding(deck, asked)
  if (stands()) {
    change(homeOf(deck, asked))
    return
  }
  const putBack = () => {
    const wasThere = stands()
    const slideId = deck.transact(() => {
      const there = standAgain(deck, asked)
      change(there)
      return there
    })
    if (!wasThere) controller.reveal(slideId, id)
  }
  const whenBack = (onBack: () => void) =>
    onBroughtBack(deck.ydoc, stands, () => setTimeout(() => stands() && onBack()))
  if (!offerOrphan(deck.ydoc, { message: WAS_DELETED, putBack, isQuiet: true, whenBack })) host.toast(IS_GONE)
}
