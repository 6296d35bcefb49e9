// The paper and the margins that a section of an opened Word file has by itself.
import { attribute, type XmlElement } from '../../../office'
import { type PaperSettings, pageDimensions } from './paper'
import type { DocLayout } from './settings'

/** Where it has none, the document's own hold. */
export interface OwnPage {
  pgSz?: XmlElement
  pgMar?: XmlElement
}

/** In twips, between the margins; undefined where both are the document's own. */
export function ownText(
  { pgSz, pgMar }: OwnPage,
  layout: DocLayout,
): { width: number; height: number } | undefined {
  if (!pgSz && !pgMar) return undefined
  const { marginTop, marginBottom, marginLeft, marginRight, gutter, gutterPos } = layout
  const twips = (element: XmlElement, name: string) => Number(attribute(element, name)) || 0
  const all = (element: XmlElement, names: readonly string[]) =>
    // Below 0, margins hold even against a higher header.
    names.reduce((sum, name) => sum + Math.abs(twips(element, name)), 0)
  const { w, h } = pageDimensions(layout)
  const paper = pgSz ? { w: twips(pgSz, 'w'), h: twips(pgSz, 'h') } : { w: w * 15, h: h * 15 }
  const isAtTop = gutterPos === 'top'
  const sides = isAtTop ? ['left', 'right'] : ['left', 'right', 'gutter']
  const beside = pgMar ? all(pgMar, sides) : (marginLeft + marginRight + (isAtTop ? 0 : gutter)) * 15
  const above = pgMar ? all(pgMar, ['top', 'bottom']) : (marginTop + marginBottom) * 15
  const [width, height] = [paper.w - beside, paper.h - above]
  return width > 0 && height > 0 ? { width, height } : undefined
}

export type BandDistances = Pick<DocLayout, 'headerDistance' | 'footerDistance'>

/**
 * How far from the edge a section has its header and footer, in twips, where nobody has moved them: other margins leave a letterhead in
 * its place.
 */
export function unmovedBands(
  pgMar: XmlElement | undefined,
  was: BandDistances,
  now: BandDistances,
): { header?: number; footer?: number } {
  const kept = (['header', 'footer'] as const).flatMap(kind => {
    const distance = Number.parseInt(attribute(pgMar, kind), 10)
    const isMoved = was[`${kind}Distance`] !== now[`${kind}Distance`]
    return isMoved || Number.isNaN(distance) ? [] : [[kind, distance]]
  })
  return Object.fromEntries(kept)
}

/**
 * Pages that lie on their side among others, as for a wide table, go on doing so on paper of another size. Undefined where
 * the document's own paper holds for the section.
 */
export function turnedPaper(
  pgSz: XmlElement | undefined,
  was: PaperSettings,
  now: PaperSettings,
): XmlElement | undefined {
  const [width, height] = ['w', 'h'].map(side => Number(attribute(pgSz, side)))
  const orientation = width > height ? 'landscape' : 'portrait'
  if (!pgSz || now.orientation !== was.orientation || orientation === now.orientation) return undefined
  const { w, h } = pageDimensions({ ...now, orientation })
  const size = {
    'w:w': String(Math.round(w * 15)),
    'w:h': String(Math.round(h * 15)),
    'w:orient': orientation,
  }
  return { ...pgSz, attributes: { ...pgSz.attributes, ...size } }
}
