// How long a line is in a section of a Word file: whatever reaches to its end asks here, when the file is read and when it
// is written.
import type { DocLayout } from '../../pageLayout/model'
import { type OwnPage, ownText } from '../../pageLayout/model/ownPage'
import { columnWidth, type Section, textWidth } from '../sections'

/** In twips. What stands in columns is as wide as the narrowest of them. */
export const lineRoom = ({ columns }: Pick<Section, 'columns'>, page: OwnPage, layout: DocLayout): number =>
  columns.count === 1 ? textRoom(page, layout) : columnWidth(columns, layout) * 15

/** In twips, of all columns together. */
export const textRoom = (page: OwnPage, layout: DocLayout): number =>
  ownText(page, layout)?.width ?? textWidth(layout) * 15
