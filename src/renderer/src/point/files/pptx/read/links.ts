// Where a click on an object or on words leads. Only the web, e-mail and the deck's own slides come in.

import { type ElementAction, SLIDE_LINK } from '../../../model'
import { attr, child, children, lookUp, type Node, prefixed } from './nodes'
import type { SlideScope } from './scope'

const JUMPS: Record<string, ElementAction['kind']> = {
  nextslide: 'next',
  previousslide: 'prev',
  firstslide: 'first',
  lastslide: 'last',
  lastslideviewed: 'back',
  endshow: 'end',
}

/** Of films and sounds, which have their own controls. */
const PLAYS = 'ppaction://media'

export function actionOf(link: Node, { part, idByPart }: SlideScope): ElementAction | undefined {
  if (!link) return undefined
  const action = attr(link, 'action') ?? ''
  const jump = lookUp(JUMPS, /^ppaction:\/\/hlinkshowjump\?jump=(\w+)/.exec(action)?.[1])
  if (jump) return { kind: jump }
  const target = part.related.get(prefixed(link, 'id') ?? '')?.target ?? ''
  const slide = idByPart.get(target)
  if (slide) return { kind: 'slide', slide }
  if (!action) return /^(https?:|mailto:)/i.test(target) ? { kind: 'url', url: target } : undefined
  // A file, a program, a sound: a click on it is meant for that, and never turns the slide.
  return action === PLAYS ? undefined : { kind: 'none' }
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

/** Whether linked words have the colour that they name, and not the theme's for links. */
export const keepsColor = (link: Node): boolean =>
  children(child(link, 'extLst')).some(each => attr(child(each, 'hlinkClr'), 'val') === 'tx')
