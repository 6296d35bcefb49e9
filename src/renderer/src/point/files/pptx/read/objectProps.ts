// What every object of a slide has: its name, description, link, shadow and outline.

import type { XmlElement } from '../../../../office'
import type { SlideElement } from '../../../model'
import { EMU_PER_POINT, EMU_PER_PX } from '../units'
import { fillIn, styleLine } from './fills'
import { actionOf } from './links'
import { attr, child, first, type Node, nearest, num } from './nodes'
import type { SlideScope } from './scope'
import { nonVisual } from './template'

export const identityOf = (object: Node): Node => child(nonVisual(object), 'cNvPr')

export function objectProps(object: XmlElement, scope: SlideScope): Partial<SlideElement> {
  const identity = identityOf(object)
  return {
    name: attr(identity, 'name'),
    alt: attr(identity, 'descr'),
    shadow: !!first(child(object, 'spPr'), 'outerShdw') || undefined,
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
