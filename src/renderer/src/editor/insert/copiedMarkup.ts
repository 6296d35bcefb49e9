// Copied content for other programs: what fields and notes show here stands in them as text, and cells say their widths
// and borders in the words that word processors read. This program reads none of it back.
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import { borderCss, type CellBorders, isDeleted } from '../schema'
import { LineNumbers } from '../schema/lineNumbers'
import { isSide, ownSide } from '../schema/sides'
import { LINE_NUMBER, TOLD_SIDE, writeStyle } from '../webMarkup'

/** By their class: nodes whose text the screen works out. In markup they are empty. */
const SHOWN: Record<string, string> = {
  docField: 'doc-field',
  crossRef: 'cross-ref',
  seqField: 'seq-field',
  citation: 'citation',
  noteRef: 'note-ref',
  tableOfContents: 'toc',
}

/** A document on the screen: in an editor, or on a page that only shows it. */
export type ShownDocument = Pick<EditorView, 'state' | 'nodeDOM'>

export function writeForOthers(view: ShownDocument, copied: HTMLElement): void {
  for (const [type, name] of Object.entries(SHOWN)) {
    const empty = [...copied.querySelectorAll<HTMLElement>(`.${name}`)]
    const shown = empty.length ? shownOf(view, type) : []
    if (shown.length !== empty.length) continue
    for (const [i, element] of empty.entries()) write(element, shown[i])
  }
  writeSides(copied)
  writeNumbers(view, copied)
  for (const table of copied.querySelectorAll('table')) {
    const width = Number.parseInt(table.style.width, 10)
    if (width > 0) table.setAttribute('width', String(width))
  }
  for (const cell of copied.querySelectorAll<HTMLElement>('td, th')) writeCell(cell)
}

/** Word processors don't go by letters: Arabic would have its full stops at the wrong end, and tables their first column. */
function writeSides(copied: HTMLElement): void {
  for (const element of copied.querySelectorAll<HTMLElement>('[dir="auto"], table:not([dir])')) {
    const list = element.matches('li > :is(ul, ol)') ? element.parentElement!.parentElement : null
    const side = list?.dir ?? ownSide(null, element.textContent)
    if (!isSide(side)) continue
    element.dir = side
    element.setAttribute(TOLD_SIDE, '')
    const isLine = element.matches('p, h1, h2, h3, h4, h5, h6')
    if (isLine && side === 'rtl' && !element.style.textAlign) element.setAttribute('align', 'right')
  }
}

/**
 * Of headings and clauses: other programs count items alone. The first line may have been copied from its middle on, and of the
 * last one only its beginning, as after three clicks on the line above it.
 */
function writeNumbers({ state: { doc, selection } }: ShownDocument, copied: HTMLElement): void {
  const lines = [...copied.querySelectorAll<HTMLElement>('[data-numbered]')]
  if (!lines.length || selection.$from.sameParent(selection.$to)) return
  const { from, to } = selection
  const numbers = new LineNumbers()
  const shown: string[] = []
  doc.nodesBetween(0, to, ({ attrs, isTextblock, nodeSize }, pos) => {
    numbers.pass(attrs)
    const number = attrs.numbered && numbers.next(attrs)
    if (number && pos + nodeSize > from) shown.push(from > pos + 1 || to === pos + 1 ? '' : number)
    return !isTextblock
  })
  if (shown.length !== lines.length) return
  lines.forEach((line, i) => {
    if (!shown[i]) return
    const number = document.createElement('span')
    number.className = LINE_NUMBER
    number.textContent = `${shown[i]} `
    line.prepend(number)
  })
}

/** Those that are words of their sentence. The number of a note would be read as one of them. */
const FIELDS = ['docField', 'crossRef', 'seqField', 'citation']

/** For plain text: fields are the words that they show. */
export function withShownWords(view: ShownDocument, slice: Slice): Slice {
  const shown = new Map(FIELDS.map(type => [type, shownOf(view, type).map(({ textContent }) => textContent)]))
  const written = (content: Fragment): Fragment => {
    const nodes: PmNode[] = []
    content.forEach(node => {
      const words = shown.get(node.type.name)?.shift()
      if (words) nodes.push(view.state.schema.text(words))
      else nodes.push(node.isText ? node : node.copy(written(node.content)))
    })
    return Fragment.fromArray(nodes)
  }
  return new Slice(written(slice.content), slice.openStart, slice.openEnd)
}

function shownOf(view: ShownDocument, type: string): HTMLElement[] {
  const shown: HTMLElement[] = []
  for (const { $from, $to } of view.state.selection.ranges)
    view.state.doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
      const element = node.type.name === type && !isDeleted(node) && view.nodeDOM(pos)
      if (element instanceof HTMLElement) shown.push(element)
    })
  return shown
}

function write(element: HTMLElement, shown: HTMLElement): void {
  const rows = [...shown.querySelectorAll('.toc-row')]
  if (!rows.length) element.textContent = shown.textContent
  for (const row of rows) {
    const line = document.createElement('p')
    line.textContent = [...row.children]
      .map(part => part.textContent)
      .filter(Boolean)
      .join(' ')
    element.append(line)
  }
}

const PLAIN_BORDER = '0.5pt solid #000000'

function writeCell(cell: HTMLElement): void {
  const widths = (cell.getAttribute('colwidth') ?? '').split(',').map(Number)
  const width = widths.reduce((sum, each) => sum + each, 0)
  if (width > 0) cell.setAttribute('width', String(width))
  if (cell.hasAttribute('data-borderless')) return
  const borders: CellBorders = JSON.parse(cell.getAttribute('data-borders') ?? '{}')
  const sides = (['top', 'bottom', 'left', 'right'] as const).map(side => {
    const border = borders[side]
    return `border-${side}: ${border ? borderCss(border).replace(/^([\d.]+)px/, (_, px) => `${px * 0.75}pt`) : PLAIN_BORDER}`
  })
  writeStyle(cell, sides.join('; '))
}
