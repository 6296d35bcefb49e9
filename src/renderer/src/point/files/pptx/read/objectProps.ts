// What every object of a slide has: its name, description, link, shadow and outline.

import type { XmlElement } from '../../../../office'
import type { SlideElement } from '../../../model'
import { DEFAULT_NAMES, MASTER_NAME, OWN_OBJECT } from '../names'
import { EMU_PER_POINT, EMU_PER_PX } from '../units'
import { effectsOf } from './colors'
import { fillIn, styleLine } from './fills'
import { actionOf } from './links'
import { attr, child, first, type Node, nearest, num } from './nodes'
import type { SlideScope } from './scope'
import { nonVisual } from './template'

export const identityOf = (object: Node): Node => child(nonVisual(object), 'cNvPr')

/** What this program itself wrote about an object. */
export const ownOf = (object: Node): Node => first(nonVisual(object), OWN_OBJECT)

const GIVEN_NAMES = [...DEFAULT_NAMES, 'PlaceHolder'] // the last is LibreOffice's

/**
 * Nothing for a name that a program gave by the object's place: a slide later, another object may have it. Ours ends with
 * the place, those of others mostly with the number before the object's own.
 */
function ownName(identity: Node): string | undefined {
  const name = attr(identity, 'name')
  const [, word, number] = /^(.*?\S) ?(\d+)$/.exec(name ?? '') ?? []
  const isGiven = GIVEN_NAMES.includes(word) || Number(number) === (num(identity, 'id') ?? 0) - 1
  return isGiven && word !== MASTER_NAME ? undefined : name
}

/** That say how it is painted. */
export const paintOf = (object: XmlElement): Node =>
  object.local === 'graphicFrame' ? first(object, 'tblPr') : child(object, 'spPr')

export const effectsIn = (properties: Node, { look }: SlideScope): Pick<SlideElement, 'shadow' | 'glow'> =>
  effectsOf(first(properties, 'outerShdw'), first(properties, 'glow'), look)

export function objectProps(object: XmlElement, scope: SlideScope): Partial<SlideElement> {
  const identity = identityOf(object)
  return {
    name: ownName(identity),
    alt: attr(identity, 'descr'),
    ...effectsIn(paintOf(object), scope),
    action: actionOf(child(identity, 'hlinkClick'), scope),
  }
}

/** `shapes` are the object and what it takes after. Undefined where none of them says anything. */
export function outlineOf(
  shapes: readonly Node[],
  { look, fit }: SlideScope,
): Pick<SlideElement, 'line' | 'lineW'> | undefined {
  const lines = shapes.map(shape => child(shape, 'spPr', 'ln'))
  const style = styleLine(child(shapes[0], 'style', 'lnRef'), look)
  const fill = nearest(lines, line => fillIn(line, look)) ?? style.fill
  if (!fill?.color) return fill && {}
  const width = nearest([...lines, style.line], line => num(line, 'w')) ?? EMU_PER_POINT
  return { line: fill.color, lineW: Math.max(1, Math.round((width / EMU_PER_PX) * fit.scale)) }
}
