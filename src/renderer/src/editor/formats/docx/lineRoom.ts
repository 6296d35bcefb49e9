// How long a line is in a section of a Word file: whatever reaches to its end asks here, when the file is read and when it
// is written.
import { attribute, type XmlElement } from '../../../office'
import { type DocLayout, pageDimensions } from '../../pageLayout/model'
import { columnWidth, type Section, textWidth } from '../sections'

/** The paper and the margins that a section has by itself. Where it has none, the document's own hold. */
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
  const twips = (element: XmlElement, name: string) => Number(attribute(element, name)) || 0
  const all = (element: XmlElement, names: readonly string[]) =>
    // Below 0, margins hold even against a higher header.
    names.reduce((sum, name) => sum + Math.abs(twips(element, name)), 0)
  const page = pageDimensions(layout)
  const paper = pgSz ? { w: twips(pgSz, 'w'), h: twips(pgSz, 'h') } : { w: page.w * 15, h: page.h * 15 }
  const sides = layout.gutterPos === 'top' ? ['left', 'right'] : ['left', 'right', 'gutter']
  const width = paper.w - (pgMar ? all(pgMar, sides) : (page.w - textWidth(layout)) * 15)
  const heights = pgMar ? all(pgMar, ['top', 'bottom']) : (layout.marginTop + layout.marginBottom) * 15
  const height = paper.h - heights
  return width > 0 && height > 0 ? { width, height } : undefined
}

/** In twips. What stands in columns is as wide as the narrowest of them. */
export function lineRoom({ columns }: Pick<Section, 'columns'>, page: OwnPage, layout: DocLayout): number {
  return (columns.count === 1 && ownText(page, layout)?.width) || columnWidth(columns, layout) * 15
}
