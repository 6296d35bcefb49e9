// The table on screen: the framework's table view with the table's look and options on its element.
import { TableView } from '@tiptap/extension-table'
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import { ownWidths } from '../pageLayout/model/fitted'
import { PADDING } from '../schema/tables'

/** What the style sheet, and the header rows repeated on later pages, find on the table element. */
function lookOf(attrs: Record<string, any>): Record<string, string | null> {
  const flag = (on: boolean) => (on ? '1' : null)
  return {
    dir: attrs.dir || null,
    'data-tstyle': attrs.tableStyle || null,
    'data-head': flag(attrs.headerRow !== false),
    'data-total': flag(attrs.totalRow === true),
    'data-firstc': flag(attrs.firstColumn === true),
    'data-lastc': flag(attrs.lastColumn === true),
    'data-brows': flag(attrs.bandedRows !== false),
    'data-bcols': flag(attrs.bandedColumns === true),
    'data-fit': attrs.fit || null,
  }
}

const columnWidths = (table: PmNode) =>
  table.firstChild?.children.map(({ attrs }) => attrs.colwidth).join('|')

export class RichTableView extends TableView {
  constructor(node: PmNode, cellMinWidth: number, view?: EditorView, HTMLAttributes?: Record<string, any>) {
    super(node, cellMinWidth, view, HTMLAttributes)
    this.dress()
  }

  /** Attributes change in place: drawing a long table anew for each would move the page under the reader. */
  override update(node: PmNode): boolean {
    if (node.type !== this.node.type) return false
    // The framework writes a column's width but never takes one away again, as undo does.
    if (columnWidths(node) !== columnWidths(this.node)) this.colgroup.replaceChildren()
    this.node = node
    super.update(node)
    this.dress()
    return true
  }

  private dress(): void {
    const { attrs } = this.node
    this.sizeColumns()
    for (const [name, value] of Object.entries(lookOf(attrs))) setOrRemove(this.table, name, value)
    // The widths that the framework writes on the element are those of a table with fixed columns.
    if (attrs.fit === 'contents' || attrs.fit === 'window') {
      this.table.style.width = ''
      this.table.style.minWidth = ''
    }
    setOrRemove(this.dom, 'data-talign', attrs.tableAlign || null)
    this.table.style.marginInlineStart = attrs.tableIndent ? `${attrs.tableIndent}px` : ''
    this.table.style.maxWidth = attrs.tableIndent ? `calc(100% - ${attrs.tableIndent}px)` : ''
    setOrRemove(this.dom, 'data-labels', attrs.labelSheet ? '1' : null)
    for (const [side, variable] of Object.entries(PADDING)) {
      const space = attrs.cellPad?.[side]
      if (typeof space === 'number') this.table.style.setProperty(variable, `${space}px`)
      else this.table.style.removeProperty(variable)
    }
  }

  /**
   * The framework makes none narrower than a pointer needs; forms of other programs have such, and would grow with them.
   * In a column of its page that is narrower than the table, the style sheet gives each its share of that.
   */
  private sizeColumns(): void {
    const widths = ownWidths(this.node)
    ;([...this.colgroup.children] as HTMLElement[]).forEach(({ style }, i) => {
      const width = widths[i]
      if (!width) return
      style.width = `var(--share, ${width}px)`
      style.setProperty('--own-width', String(width))
    })
    const least = widths.reduce((sum, width) => sum + (width || this.cellMinWidth), 0)
    const isSized = widths.every(Boolean)
    this.table.style.setProperty(
      '--whole-width',
      isSized ? `${least}` : `max(${least}, var(--text-width, 0))`,
    )
  }
}

function setOrRemove(element: HTMLElement, name: string, value: string | null): void {
  if (value === null) element.removeAttribute(name)
  else if (element.getAttribute(name) !== value) element.setAttribute(name, value)
}
