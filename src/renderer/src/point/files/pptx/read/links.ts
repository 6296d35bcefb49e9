// Where a click on an object or on words leads. Only the web, e-mail and the deck's own slides come in.

import { type ElementAction, SLIDE_LINK } from '../../../model'
import { attr, lookUp, type Node, prefixed } from './nodes'
import type { SlideScope } from './scope'

const JUMPS: Record<string, ElementAction['kind']> = {
  nextslide: 'next',
  previousslide: 'prev',
  firstslide: 'first',
  lastslide: 'last',
  endshow: 'end',
}

export function actionOf(link: Node, { part, idByPart }: SlideScope): ElementAction | undefined {
  if (!link) return undefined
  const action = attr(link, 'action') ?? ''
  const jump = lookUp(JUMPS, /^ppaction:\/\/hlinkshowjump\?jump=(\w+)/.exec(action)?.[1])
  if (jump) return { kind: jump }
  const target = part.related.get(prefixed(link, 'id') ?? '')?.target ?? ''
  const slide = idByPart.get(target)
  if (slide) return { kind: 'slide', slide }
  return !action && /^(https?:|mailto:)/i.test(target) ? { kind: 'url', url: target } : undefined
}

/** Words can only name an address or one certain slide. */
export function hrefOf(link: Node, scope: SlideScope): string | undefined {
  const action = actionOf(link, scope)
  if (!action || action.kind === 'url') return action?.url
  const { slideIds, place } = scope
  const places: Record<string, number> = {
    next: place + 1,
    prev: place - 1,
    first: 0,
    last: slideIds.length - 1,
  }
  const slide = action.slide ?? slideIds[places[action.kind]]
  return slide && SLIDE_LINK + slide
}
