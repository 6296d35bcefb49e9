// What a dialog has asked about an element goes to that one, wherever others have moved it on its slide.

import { IS_GONE } from '../../ui'
import { type ElementPatch, MASTER_ID } from '../model'
import type { Controller } from './controller'

/** Where others have deleted it meanwhile, the user is told. */
export function changeAsked(
  { deck, host }: Pick<Controller, 'deck' | 'host'>,
  slideId: string,
  id: string,
  patch: ElementPatch,
): void {
  const slide = slideId === MASTER_ID ? deck.master() : deck.slide(slideId)
  if (slide?.els.some(el => el.id === id)) deck.updateEl(slideId, id, patch)
  else host.toast(IS_GONE)
}
