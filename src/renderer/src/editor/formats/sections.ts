// Sections of a document on its way into a file: each with its columns.
import {
  type ColumnSettings,
  cleanColumns,
  columnGeometry,
  type DocLayout,
  pageDimensions,
} from '../pageLayout/model'
import type { NodeJson } from '../schema/json'

export interface Section {
  nodes: NodeJson[]
  columns: ColumnSettings
  /** Of the break before it; the first section has none. */
  kind?: string
  /** The name that its break carries. */
  setup?: unknown
}

export const SECTION_KINDS = ['nextPage', 'continuous', 'evenPage', 'oddPage']

/** A break describes the columns of what stands before it. */
export function sectionsOf(nodes: readonly NodeJson[], layout: DocLayout): Section[] {
  const sections: Section[] = []
  let current: NodeJson[] = []
  let kind: string | undefined
  for (const node of nodes) {
    if (node.type !== 'sectionBreak') {
      current.push(node)
      continue
    }
    sections.push({
      nodes: current,
      columns: cleanColumns(node.attrs?.columns),
      kind,
      setup: node.attrs?.setup,
    })
    current = []
    kind = String(node.attrs?.kind ?? SECTION_KINDS[0])
  }
  return [...sections, { nodes: current, columns: cleanColumns(layout.columns), kind }]
}

/** The width between the margins, less the gutter where it stands at the side; px. */
export function textWidth(layout: DocLayout): number {
  const { marginLeft, marginRight, gutter, gutterPos } = layout
  return pageDimensions(layout).w - marginLeft - marginRight - (gutterPos === 'top' ? 0 : gutter)
}

/** px */
export const columnWidth = (columns: ColumnSettings, layout: DocLayout): number =>
  Math.min(...columnGeometry(columns, textWidth(layout), false).map(({ w }) => w))
