// What fills an area or a line, as the one colour that a deck can hold.

import type { XmlElement } from '../../../../office'
import { mix, WHITE } from '../../../model'
import { colorIn, opaque, type Palette } from './colors'
import { all, child, children, first, lookUp, type Node, num } from './nodes'

export interface Look extends Palette {
  styles: Node // the theme's lists of fills and lines
}

export interface Fill {
  color?: string // none for no fill, and for a picture
  picture?: boolean
  /** The file shows more than this colour. */
  rough?: boolean
}

const FIRST_BACKGROUND = 1001 // styles from here on stand in the list of backgrounds

const FILLS: Record<string, (node: XmlElement, look: Look, given?: string) => Fill> = {
  noFill: () => ({}),
  solidFill: (node, look, given) => ({ color: colorIn(node, look, given) }),
  gradFill: (node, look, given) => {
    const [first, ...others] = all(node, 'gs').flatMap(stop => colorIn(stop, look, given) ?? [])
    const mean = others.reduce((color, other, i) => mix(color, other, 1 / (i + 2)), opaque(first ?? WHITE))
    return { color: first && mean + first.slice(7), rough: true }
  },
  pattFill: (node, look, given) => {
    const [back, fore] = ['bgClr', 'fgClr'].map(name => colorIn(child(node, name), look, given) ?? WHITE)
    return { color: mix(back, fore, 0.3), rough: true }
  },
  blipFill: () => ({ picture: true, rough: true }),
}

/** Undefined where the properties say nothing about it. */
export function fillIn(properties: Node, look: Look, given?: string): Fill | undefined {
  // A gradient without colours leaves it to the shape's style.
  const says = (node: XmlElement) =>
    lookUp(FILLS, node.local) && (node.local !== 'gradFill' || first(node, 'gs'))
  const node = children(properties).find(says)
  return node && FILLS[node.local](node, look, given)
}

export function styleNode(reference: Node, { styles }: Look): Node {
  const index = num(reference, 'idx') ?? 0
  return index >= FIRST_BACKGROUND
    ? children(child(styles, 'bgFillStyleLst'))[index - FIRST_BACKGROUND]
    : children(child(styles, 'fillStyleLst'))[index - 1]
}

/** The theme's fill that a shape's style or a background refers to, in the colour that it gives. */
export function styleFill(reference: Node, look: Look): Fill | undefined {
  if (!num(reference, 'idx')) return undefined
  const given = colorIn(reference, look)
  const node = styleNode(reference, look)
  const fill = node && lookUp(FILLS, node.local)?.(node, look, given)
  return !fill || fill.picture ? { ...fill, color: given } : fill
}

/** The theme's line that a shape's style refers to. */
export function styleLine(reference: Node, look: Look): { line: Node; fill?: Fill } {
  const index = num(reference, 'idx')
  if (!index) return { line: undefined }
  const line = children(child(look.styles, 'lnStyleLst'))[index - 1]
  const given = colorIn(reference, look)
  return { line, fill: fillIn(line, look, given) ?? { color: given } }
}
