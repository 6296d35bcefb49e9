// The system's clipboard, in one way for all apps: words as plain text, and everything else as HTML that any program
// can read. What only this program understands stands in data attributes of it. Whoever reads them cleans them like
// all that comes from outside: any page can write such HTML.

import { latinDigits } from '../../../common/digits'

export interface Clip {
  text: string
  html: string
  /** A picture that stands there by itself, as from a screenshot. */
  picture?: Blob
}

/** A paste right behind a copy waits for it: pictures and long lists take a moment. */
let writing: Promise<unknown> | null = null

export const isWritingClip = (): boolean => !!writing

/** Nothing is written of a copy that was given up. */
export function writeClip(copied: Clip | Promise<Clip | undefined>): Promise<void> {
  const written = Promise.resolve(copied)
    .then(clip => clip && write(clip))
    .finally(() => {
      if (writing === written) writing = null
    })
  writing = written
  return written
}

/** From so many letters on, what the browser does to HTML that is written later holds the page up. */
const LONG = 2 ** 20

/** As in the event of a copy, which the browser allows for some seconds after a key. */
function writeNow({ text, html }: Clip): boolean {
  const put = (event: ClipboardEvent) => {
    event.preventDefault()
    event.stopImmediatePropagation()
    event.clipboardData?.setData('text/plain', text)
    event.clipboardData?.setData('text/html', html)
  }
  window.addEventListener('copy', put, true)
  try {
    return document.execCommand('copy')
  } finally {
    window.removeEventListener('copy', put, true)
  }
}

async function write(clip: Clip): Promise<void> {
  const { text, html } = clip
  if (html.length > LONG && writeNow(clip)) return
  const form = (type: string, data: string) => ({ [type]: new Blob([data], { type }) })
  try {
    await navigator.clipboard.write([
      new ClipboardItem({ ...form('text/plain', text), ...form('text/html', html) }),
    ])
  } catch (error) {
    console.warn('[clipboard]', error)
    // Some pages may write plain text only; where not even that, other programs simply find the old content.
    await navigator.clipboard.writeText(text).catch(() => undefined)
  }
}

declare global {
  interface Clipboard {
    read(options: { unsanitized: string[] }): Promise<ClipboardItems>
  }
}

/** HTML as the event of a paste has it. Otherwise, the browser leaves out how other programs mark what they have copied. */
const AS_WRITTEN = { unsanitized: ['text/html'] }

/** What cannot be read counts as not there. */
export async function readClip(): Promise<Clip> {
  await writing?.catch(() => undefined)
  const clip: Clip = { text: '', html: '' }
  try {
    for (const item of await navigator.clipboard.read(AS_WRITTEN)) {
      const textOf = async (type: string) =>
        item.types.includes(type) ? (await item.getType(type)).text() : ''
      clip.text ||= await textOf('text/plain')
      clip.html ||= await textOf('text/html')
      const picture = item.types.find(type => type.startsWith('image/'))
      if (picture) clip.picture ??= await item.getType(picture)
    }
    return clip
  } catch {
    // Some pages may read plain text only.
    return { text: await navigator.clipboard.readText().catch(() => ''), html: '' }
  }
}

/** The same from the event of a paste. */
export const clipOf = (data: DataTransfer): Clip => ({
  text: data.getData('text/plain'),
  html: data.getData('text/html'),
  picture: [...data.files].find(({ type }) => type.startsWith('image/')),
})

/** The clipboard holds the picture itself, not only its address. */
export const isEmbedded = ({ src }: HTMLImageElement): boolean => /^data:image\//i.test(src)

/** Nothing of it loads or runs. */
export const parseHtml = (html: string): Document => new DOMParser().parseFromString(html, 'text/html')

/** What a cell shows, and behind it the value that typing the shown text would lose. */
export interface ClipCell {
  text: string
  exact?: string
  /** Of a date in numbers, the day as it is read alike everywhere. */
  day?: string
  /** The number behind the text, as LibreOffice tells it. */
  number?: number
  /** The same of this program's own sheets, which tell it wherever the text is not all of it. */
  ownNumber?: string
  /** The side that the table names for it. */
  align?: (typeof SIDES)[number]
  /** Over how many it reaches, where these are several. */
  cols?: number
  rows?: number
}

const SIDES = ['left', 'center', 'right'] as const

/** The rows of a table. A cell over several rows or columns leaves the others empty. */
export function readTable(table: HTMLTableElement): ClipCell[][] {
  const rows = cellsOf(table)
  return rows.map((row, r) => row.map((cell, c) => (beginsAt(rows, r, c) ? readCell(cell) : { text: '' })))
}

/** Whether a cell over several rows or columns has its first place there. */
export const beginsAt = (rows: readonly (readonly HTMLElement[])[], r: number, c: number): boolean =>
  rows[r][c - 1] !== rows[r][c] && rows[r - 1]?.[c] !== rows[r][c]

const rowsOf = (table: HTMLTableElement) => [
  ...table.querySelectorAll<HTMLTableRowElement>(':scope > tr, :scope > * > tr'),
]

/** By row and column; a cell over several stands in each of them. */
export function cellsOf(table: HTMLTableElement): HTMLTableCellElement[][] {
  /** For each column, the last cell and the first row that it does not reach. */
  const above: { cell: HTMLTableCellElement; end: number }[] = []
  return rowsOf(table).map((row, r) => {
    const cells: HTMLTableCellElement[] = []
    const goOn = () => {
      while (above[cells.length]?.end > r) cells.push(above[cells.length].cell)
    }
    for (const cell of row.cells) {
      goOn()
      for (let i = 0; i < cell.colSpan; i++) {
        above[cells.length] = { cell, end: r + cell.rowSpan }
        cells.push(cell)
      }
    }
    goOn()
    return cells
  })
}

const MOST_COLUMNS = 16_384
const UNSEEN = /\b(display:\s*none|visibility:\s*collapse)\b/i

/**
 * Takes out the columns and rows that the sheet behind a copied table hides: their cells come along for other workbooks, but
 * nobody has seen them. Merged cells that begin in such rows begin in the next one.
 */
export function dropHidden(table: HTMLTableElement): void {
  const isHidden = (element: Element) => UNSEEN.test(element.getAttribute('style') ?? '')
  const hidden = new Set<number>()
  let end = 0
  for (const col of table.querySelectorAll(':scope > col, :scope > colgroup > col')) {
    const first = end
    end = Math.min(first + (Number(col.getAttribute('span')) || 1), MOST_COLUMNS)
    if (!isHidden(col)) continue
    for (let column = first; column < end; column++) hidden.add(column)
    col.remove()
  }
  if (hidden.size) {
    /** Of each cell, how many of its columns are seen. */
    const seen = new Map<HTMLTableCellElement, number>()
    for (const row of cellsOf(table)) {
      const ofRow = new Map(row.map(cell => [cell, 0]))
      for (const [column, cell] of row.entries())
        if (!hidden.has(column)) ofRow.set(cell, ofRow.get(cell)! + 1)
      for (const [cell, columns] of ofRow) seen.set(cell, columns)
    }
    for (const [cell, columns] of seen) {
      if (columns) cell.colSpan = columns
      else cell.remove()
    }
  }
  const rows = rowsOf(table)
  const grid = rows.some(isHidden) ? cellsOf(table) : []
  for (const [r, row] of rows.entries()) {
    if (!isHidden(row)) continue
    for (const cell of new Set(grid[r])) {
      const isSeenBelow = cell.rowSpan > 1 && r + 1 < rows.length
      if (isSeenBelow && cell.parentElement === row) {
        const behind = grid[r + 1].slice(grid[r].lastIndexOf(cell) + 1)
        rows[r + 1].insertBefore(cell, behind.find(next => next.parentElement === rows[r + 1]) ?? null)
      }
      if (cell.rowSpan > 1) cell.rowSpan--
    }
    row.remove()
  }
}

/** LibreOffice writes it with the decimal sign of its own language, and without thousands. */
export function numberBehind(cell: HTMLElement): number | undefined {
  const written = cell.getAttribute('sdval')
  const number = written ? Number(latinDigits(written).replace(',', '.')) : Number.NaN
  return Number.isFinite(number) ? number : undefined
}

export const BLOCKS = 'p, div, li, h1, h2, h3, h4, h5, h6, pre, blockquote, dt, dd'

const endsLine = (text: string) => text.slice(text.trimEnd().length).includes('\n')
const beginsLine = (text: string) => text.slice(0, text.length - text.trimStart().length).includes('\n')

const RAISED: Record<string, string> = Object.fromEntries(
  [...'0123456789+-−'].map((sign, i) => [sign, '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻'[i]]),
)

/** Signs that stand raised behind a number are none of its digits: 10⁶ would be read as 106. Numbers of notes stay behind, as the notes do. */
function keepRaised(within: ParentNode): void {
  for (const note of within.querySelectorAll('[data-note-ref]')) note.remove()
  for (const raised of within.querySelectorAll('sup')) {
    const signs = [...latinDigits(raised.textContent.trim())].map(sign => RAISED[sign])
    if (signs.every(Boolean)) raised.replaceWith(signs.join(''))
  }
}

/** Puts a sign between lines and paragraphs, whose texts would be read as one: 12 above 34 as 1234. */
export function partLines(within: ParentNode, sign: ' ' | '\n'): void {
  keepRaised(within)
  for (const lineBreak of within.querySelectorAll('br')) lineBreak.replaceWith(sign)
  for (const block of within.querySelectorAll(BLOCKS)) {
    const { previousSibling: before, nextSibling: after } = block
    if (before && !endsLine(before.textContent ?? '')) block.before(sign)
    // A block that follows puts it before itself.
    const isText = after && !(after instanceof Element && after.matches(BLOCKS))
    if (isText && !beginsLine(after.textContent ?? '')) block.after(sign)
  }
}

/** Its texts and slides mean the lines of their cells; those of web pages lie as the markup does. */
const OF_THIS_PROGRAM = '[data-pm-slice], [data-slidmere]'

function readCell(cell: HTMLTableCellElement): ClipCell {
  const { gridmont: exact, gridmontDay: day, gridmontNumber: ownNumber } = cell.dataset
  // In a text it is each paragraph that has a side.
  const [first] = cell.querySelectorAll<HTMLElement>(':scope > p')
  const align = SIDES.find(side => side === (cell.style.textAlign || first?.style.textAlign))
  const number = numberBehind(cell)
  const look = {
    ...(align && { align }),
    ...(cell.colSpan > 1 && { cols: cell.colSpan }),
    ...(cell.rowSpan > 1 && { rows: cell.rowSpan }),
    ...(day && { day }),
    ...(number !== undefined && { number }),
    ...(ownNumber && { ownNumber }),
  }
  const isOurs = cell.closest(OF_THIS_PROGRAM) !== null
  if (cell.firstElementChild) partLines(cell, exact === undefined && !isOurs ? ' ' : '\n')
  if (exact !== undefined) return { text: cell.textContent, exact, ...look }
  return { text: cell.textContent.replace(isOurs ? /[^\S\n]+/g : /\s+/g, ' ').trim(), ...look }
}

/** How the only table of a copy runs, where it says so. */
export const sideIn = ({ html }: Clip): string | undefined =>
  parseHtml(html).querySelector('table')?.closest('[dir]')?.getAttribute('dir') ?? undefined

/** Rows of cells where nothing else was copied; null for all other content, and for a single cell. */
export function cellsIn({ text, html }: Clip): ClipCell[][] | null {
  const { body } = parseHtml(html)
  const table = body.querySelector('img') ? null : onlyTable(body)
  if (table) dropHidden(table)
  const rows = table ? readTable(table) : html ? null : tabbed(text)
  return rows && (rows.length > 1 || rows[0]?.length > 1) ? rows : null
}

/** With the paragraph that held nothing else: it would be an empty line. */
function takeOut(element: Element): void {
  const holder = element.parentElement
  element.remove()
  if (!holder?.matches('p, span, figure, div') || holder.textContent.trim()) return
  if (!holder.querySelector('img, table')) takeOut(holder)
}

export interface Apart {
  objects: readonly Clip[]
  words?: Clip
}

/**
 * Where words of this program were copied with tables or pictures: each of these as if it had been copied alone, and the words
 * without them. In web pages both may only serve the layout.
 */
export function apart({ html }: Clip): Apart | null {
  const { body } = parseHtml(html)
  if (!body.querySelector(OF_THIS_PROGRAM)) return null
  const objects: Clip[] = []
  for (const element of body.querySelectorAll('table, img')) {
    if (!body.contains(element)) continue // it went with its table
    const alone = { text: '', html: element.outerHTML }
    const isObject = element instanceof HTMLImageElement ? isEmbedded(element) : cellsIn(alone)
    if (!isObject) continue
    objects.push(alone)
    takeOut(element)
  }
  const text = body.textContent.trim()
  if (text && objects.length) return { objects, words: { text, html: body.innerHTML } }
  return objects.length > 1 ? { objects } : null
}

/** The table where nothing stands beside it. */
export function onlyTable(body: HTMLElement): HTMLTableElement | null {
  const [table, ...others] = body.querySelectorAll('table')
  // LibreOffice puts remarks on a cell into it.
  for (const unseen of body.querySelectorAll('style, script, title, comment')) unseen.remove()
  return !others.length && body.textContent.trim() === table?.textContent.trim() ? table : null
}

function tabbed(text: string): ClipCell[][] | null {
  if (!text.includes('\t')) return null
  const lines = text.replace(/\r?\n$/, '').split(/\r?\n/)
  return lines.map(line => line.split('\t').map(cell => ({ text: cell })))
}
