// Random documents and random changes to them: the same seed gives the same ones.
import type { NodeJson } from '../../src/renderer/src/editor/schema'
import { note, paragraph, table, text } from '../../src/renderer/src/editor/testing/pages/samples'

/**
 * The order of these lists is part of what a seed means: a kind's place feeds the generator it
 * gets in randomDocument, and the test cuts KINDS at a named kind for older seeds. A new kind goes
 * at the end, since one put in between would change the documents of known seeds.
 */
export const FIRST_KINDS = ['pictures', 'lists', 'tables', 'notes', 'breaks', 'columns', 'boxes'] as const
export const KINDS = [
  ...FIRST_KINDS,
  'sections',
  'beside',
  'nested',
  'fullPages',
  'facing',
  'fontLines',
  'widths',
  'merged',
  'cellNotes',
  'contents',
  'arabicLines',
  'along',
] as const
export type Kind = (typeof KINDS)[number]

const WRAPS = ['square', 'tight', 'topBottom', 'front', 'behind']
const SPOTS = ['top', 'middle', 'bottom'].flatMap(row =>
  ['left', 'center', 'right'].map(side => `${row}-${side}`),
)

/**
 * The numbers in picture and at come from fixed ranges, 0 to 99 and 0 to 999, drawn without
 * looking at the document. They are not indexes known to exist in it.
 */
export type Step =
  | { do: 'move'; picture: number; posX: number; posY: number }
  | { do: 'wrap'; picture: number; wrap: string }
  | { do: 'position'; picture: number; spot: string }
  | { do: 'write' | 'add'; at: number; words: string }
  | { do: 'remove' | 'break'; at: number }
  | { do: 'columns'; at: number; blocks: number; preset: string }
  | { do: 'undo' }

/** Short, so that none is cut in two in a narrow cell. */
export const WORDS = /w[0-9a-f]+x/g

/** A number from 0 to 1 at each call. */
function numbers(seed: number): () => number {
  // The whole memory of the generator is this one number, so two generators never disturb each
  // other, and the n-th call depends on nothing but the seed and n.
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    // The unsigned shift makes the mixed bits a number from 0 to 2 ** 32 - 1, so the result can be
    // 0 but never 1. That keeps below(n) at n - 1 or less.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

export interface RandomDocument {
  content: NodeJson[]
  layout: object
  steps: Step[]
}

/**
 * One generator is drawn from in a fixed order: blocks, pictures, layout, steps, then the words of
 * later additions. One draw more or less anywhere shifts all that follow, and a known seed would
 * then stand for another document.
 */
export function randomDocument(seed: number, kinds: readonly Kind[] = KINDS): RandomDocument {
  const random = numbers(seed)
  const below = (most: number) => Math.floor(random() * most)
  const oneOf = <Item>(items: readonly Item[]) => items[below(items.length)]
  // A kind left out costs no draw at all, so the same seed with other kinds gives a different
  // document from that point on.
  const has = (kind: Kind, share: number) => kinds.includes(kind) && random() < share
  let count = 0
  // Every word comes once, so that a printed one can be told from a lost one.
  const isArabic = random() < 0.5
  // The running number is in hex between w and x, so words still come apart when a sheet's spaces
  // are gone: "w1xw10x" holds two. In Arabic documents two of every three get an Arabic word after
  // them: the first is w0x with it, the third is w2x alone. WORDS matches the numbered part only.
  const word = () => `w${(count++).toString(16)}x${isArabic && count % 3 ? ' كلمة' : ''}`
  const words = (most: number) => Array.from({ length: 1 + below(most) }, word).join(' ')
  const attrs = isArabic ? { dir: 'rtl' } : undefined

  const spot = () => ({ posX: 60 + below(500), posY: 60 + below(900) })
  const picture = (): NodeJson => {
    const [width, height] = [60 + below(340), 50 + below(280)]
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"></svg>`
    // About four pictures in ten get no posX and stand in their line. putBeside later knows them
    // by that.
    const placed = random() < 0.6 ? { ...spot(), wrapType: oneOf(WRAPS), z: 1 } : {}
    return {
      type: 'image',
      attrs: { src: `data:image/svg+xml,${encodeURIComponent(svg)}`, width, height, ...placed },
    }
  }
  // The tests run in turn, and each share is of what the earlier ones left: lists get 8% of the
  // 93% that did not become tables. What passes them all becomes a paragraph.
  const block = (i: number): NodeJson => {
    if (has('tables', 0.07))
      return {
        type: 'table',
        content: Array.from({ length: 2 + below(12) }, () => ({
          type: 'tableRow',
          content: Array.from({ length: 3 }, () => ({
            type: 'tableCell',
            content: [paragraph(words(12), attrs)],
          })),
        })),
      }
    if (has('lists', 0.08))
      return {
        type: random() < 0.5 ? 'bulletList' : 'orderedList',
        content: Array.from({ length: 2 + below(10) }, () => ({
          type: 'listItem',
          content: [paragraph(words(30), attrs)],
        })),
      }
    if (has('breaks', 0.03)) return { type: 'pageBreak' }
    if (random() < 0.1)
      return { type: 'heading', attrs: { level: 1 + below(3), ...attrs }, content: text(words(6)) }
    const content = text(words(random() < 0.1 ? 300 : 110))
    // The index of the block makes the note's id unique here; other notes use the prefixes "cell"
    // and "more".
    if (has('notes', 0.1)) content.push(note(`n${i}`, words(25)))
    return { type: 'paragraph', attrs, content }
  }

  // There are 35 to 54 blocks. addSections counts on more than 12 of them.
  const content = Array.from({ length: 35 + below(20) }, (_, i) => block(i))
  if (kinds.includes('pictures')) {
    const holders = content.filter(({ type }) => type === 'paragraph')
    // Only paragraphs directly in the document take pictures, before or after their first text,
    // and the same paragraph may be drawn again.
    for (let i = 1 + below(4); i > 0; i--) oneOf(holders).content!.splice(below(2), 0, picture())
  }
  const many = 2 + below(2)
  // In some documents each column has a width of its own.
  const unequal = seed % 7 === 1 && { equal: false, widths: [180, 300, 150].slice(0, many) }
  const columns = { count: many, equal: true, spacing: 40, line: false, ...unequal }
  const layout: Record<string, unknown> = has('columns', 0.5) ? { columns } : {}

  const step = (): Step => {
    const picture = below(100)
    // Without pictures the number is squeezed into 0.6 to 1, past all the steps that need one: a
    // draw of 0.5 becomes 0.8, which is an 'add'.
    const kind = kinds.includes('pictures') ? random() : 0.6 + random() * 0.4
    if (kind < 0.25) return { do: 'move', picture, ...spot() }
    if (kind < 0.4) return { do: 'wrap', picture, wrap: oneOf([...WRAPS, 'inline']) }
    if (kind < 0.6) return { do: 'position', picture, spot: oneOf(SPOTS) }
    if (kind < 0.75) return { do: 'write', at: below(1000), words: `${words(40)} ` }
    if (kind < 0.85) return { do: 'add', at: below(1000), words: words(80) }
    if (kind < 0.95) return { do: 'remove', at: below(1000) }
    return { do: 'undo' }
  }
  const steps = Array.from({ length: 6 }, step)
  // Where the boxes go comes from a generator of their own, but their words come from the main
  // one. This runs after the steps are drawn, so the boxes cannot change them.
  if (kinds.includes('boxes')) addBoxes(content, numbers(~seed), () => paragraph(words(12), attrs))

  // Each of these has numbers of its own, so that a seed's document stays the same without them.
  const own = (kind: Kind) => numbers(seed * 31 + KINDS.indexOf(kind))
  // There are fewer than 31 kinds, so neighbouring seeds do not share a starting number: seed 1
  // with 'sections', at index 7, starts from 38, and seed 2 has none below 62.
  if (kinds.includes('beside')) putBeside(content, own('beside'))
  if (kinds.includes('nested'))
    addNested(content, own('nested'), most => paragraph(words(most), attrs), picture)
  if (kinds.includes('sections')) addSections(content, steps, own('sections'))
  if (kinds.includes('fullPages') && own('fullPages')() < 0.5) layout.fullPages = true
  if (kinds.includes('facing') && own('facing')() < 0.33)
    Object.assign(layout, { mirrorMargins: true, marginLeft: 130, marginRight: 70 })
  if (kinds.includes('fontLines') && own('fontLines')() < 0.5) layout.fontLines = true
  // Widths must come before merging: they are given by a cell's index in its row, which no longer
  // tells the column once mergeDown has taken cells out.
  if (kinds.includes('widths')) giveWidths(content, own('widths'))
  if (kinds.includes('merged')) mergeDown(content, own('merged'))
  if (kinds.includes('cellNotes')) addCellNotes(content, own('cellNotes'), words)
  if (kinds.includes('contents')) addContents(content, own('contents'))
  if (kinds.includes('along')) takeAlong(content, own('along'))
  if (kinds.includes('arabicLines') && own('arabicLines')() < 0.5)
    Object.assign(layout, { fontLines: true, arabicFontLines: true })
  return { content, layout, steps }
}

/** In every second document, with headings of their own: the words of the others are to come once. */
function addContents(content: NodeJson[], random: () => number): void {
  if (random() > 0.5) return
  const below = (most: number) => Math.floor(random() * most)
  // Levels 1 to 3 are left to the new headings. Their text is "Chapter" over and over, which WORDS
  // does not match, so repeating it in the contents does not count as a word printed twice.
  for (const { type, attrs } of content) if (type === 'heading') attrs!.level = 4
  for (let i = 3 + below(50); i > 0; i--) {
    const heading = {
      type: 'heading',
      attrs: { level: 1 + below(3) },
      content: text('Chapter '.repeat(1 + below(20))),
    }
    content.splice(below(content.length), 0, heading)
  }
  content.splice(below(12), 0, {
    type: 'tableOfContents',
    attrs: { title: random() < 0.7 ? 'Contents' : '' },
  })
}

/** In every second document the columns of tables have widths of their own, which may be too wide for those of the page. */
function giveWidths(content: readonly NodeJson[], random: () => number): void {
  if (random() > 0.5) return
  for (const { type, content: rows = [] } of content) {
    if (type !== 'table') continue
    // One width from 60 to 199 is drawn for each cell of the first row, and every row gets the
    // same ones, so a column agrees with itself all the way down.
    const widths = (rows[0].content ?? []).map(() => 60 + Math.floor(random() * 140))
    for (const row of rows)
      for (const [i, cell] of (row.content ?? []).entries())
        cell.attrs = { ...cell.attrs, colwidth: [widths[i]] }
  }
}

/** In every second document the tables have cells merged downwards. */
function mergeDown(content: readonly NodeJson[], random: () => number): void {
  if (random() > 0.5) return
  for (const { type, content: rows = [] } of content) {
    if (type !== 'table') continue
    for (let r = 0; r < rows.length; ) {
      // Groups of one to four rows follow each other without overlap. The slice stops at the
      // table's end, so a rowspan never reaches past it: with five rows, a group of four leaves
      // one row, whatever is drawn next.
      const group = rows.slice(r, r + 1 + Math.floor(random() * 4)).map(row => row.content!)
      const column = Math.floor(random() * group[0].length)
      group[0][column].attrs = { ...group[0][column].attrs, rowspan: group.length }
      // The cell above now covers this place, so each lower row gives up its cell there. These are
      // the document's own arrays, and the splice changes it directly.
      for (const cells of group.slice(1)) cells.splice(column, 1)
      r += group.length
    }
  }
}

/** In every second document some cells have footnotes. */
function addCellNotes(
  content: readonly NodeJson[],
  random: () => number,
  words: (most: number) => string,
): void {
  if (random() > 0.5) return
  for (const [i, { type, content: rows = [] }] of content.entries()) {
    if (type !== 'table') continue
    for (const cell of rows.flatMap(row => row.content ?? []))
      if (random() < 0.05) cell.content![0].content!.push(note(`cell${i}-${random()}`, words(25)))
  }
}

/** In every third document the pictures that stand in their lines go beside the text, and some are turned. */
function putBeside(content: readonly NodeJson[], random: () => number): void {
  if (random() > 0.33) return
  for (const { content: parts = [] } of content)
    for (const { type, attrs } of parts) {
      if (type !== 'image' || !attrs || attrs.posX !== undefined) continue
      // One draw settles both wrap and side: 0.3 gives square on the left, 0.6 square on the
      // right, 0.9 topBottom.
      const look = random()
      if (look < 0.8) Object.assign(attrs, { wrapType: 'square', wrap: look < 0.4 ? 'left' : 'right' })
      else Object.assign(attrs, { wrapType: 'topBottom', wrap: 'inline' })
      if (random() < 0.2) attrs.rotate = 30
    }
}

/** In every third document the pictures before and behind the text go along with their paragraphs. */
function takeAlong(content: readonly NodeJson[], random: () => number): void {
  if (random() > 0.33) return
  for (const { content: parts = [] } of content)
    for (const { type, attrs } of parts)
      if (type === 'image' && (attrs?.wrapType === 'front' || attrs?.wrapType === 'behind'))
        Object.assign(attrs, { posY: Math.floor(random() * 500) - 300, fromParagraph: true })
}

/** In every third: lists in lists, tables with a header and long cells, pictures in both, long notes and endnotes. */
function addNested(
  content: NodeJson[],
  random: () => number,
  line: (most: number) => NodeJson,
  picture: () => NodeJson,
): void {
  if (random() > 0.33) return
  const place = () => Math.floor(random() * content.length)
  // Only the source of the random picture is kept. Its position and wrap are dropped, so that this
  // one stands in its line.
  const inLine = (): NodeJson => {
    const { attrs } = picture()
    return {
      type: 'image',
      attrs: { src: attrs!.src, width: 60 + random() * 60, height: 40 + random() * 200 },
    }
  }
  const items = (count: number, inner?: NodeJson): NodeJson => ({
    type: 'bulletList',
    content: Array.from({ length: count }, (_, i) => ({
      type: 'listItem',
      content: [line(25), ...(inner && i % 2 ? [inner] : [])],
    })),
  })
  // The inner list is built once and shared by the second and fourth items, so its words would
  // come twice. The loop below gives each of them a fresh list.
  const list = items(5, items(3))
  // Every word comes once.
  for (const item of list.content!) if (item.content![1]) item.content![1] = items(3)
  list.content![2].content![0].content!.push(inLine())
  // The header's text does not match WORDS, so showing it on several pages breaks no count. The
  // loop below starts at the second row to leave it alone.
  const rows = table(4 + Math.floor(random() * 20), 2, () => 'head') // which every page shows again
  for (const row of rows.content!.slice(1))
    for (const cell of row.content!) cell.content = [line(20), line(10)]
  rows.content![1].content![1].content!.push({ type: 'paragraph', content: [inLine()] })
  content.splice(place(), 0, list)
  content.splice(place(), 0, rows)
  const noted = content.filter(({ type }) => type === 'paragraph')
  // The footnote may have up to 300 words, the two endnotes up to 40 each. Several may land in the
  // same paragraph.
  for (const [i, kind] of ['footnote', 'endnote', 'endnote'].entries()) {
    const { content: words = [] } = line(i ? 40 : 300)
    const paragraph = noted[Math.floor(random() * noted.length)]
    paragraph.content!.push(note(`more${i}`, words[0]?.text ?? '', kind))
  }
}

/** In every third a part of the text stands in columns of its own, and the steps set more of them and break pages. */
function addSections(content: NodeJson[], steps: Step[], random: () => number): void {
  if (random() > 0.33) return
  const below = (most: number) => Math.floor(random() * most)
  // At least 12 blocks remain from here on, so the closing break, 3 to 11 blocks further, still
  // falls inside the document.
  const start = below(content.length - 12)
  const columns = { count: 2 + below(2), equal: random() < 0.7, spacing: 40, line: random() < 0.3 }
  if (!columns.equal) Object.assign(columns, { count: 2, widths: [180, 380], spacings: [42] })
  const kind = random() < 0.7 ? 'continuous' : 'nextPage'
  const end = (settings: object): NodeJson => ({
    type: 'sectionBreak',
    attrs: { kind, columns: JSON.stringify(settings) },
  })
  // The later break goes in first. Putting in the one at start moves everything after it by one,
  // and the section would come out a block shorter.
  content.splice(start + 3 + below(9), 0, end(columns))
  content.splice(start, 0, end({ count: 1 }))
  const preset = ['one', 'two', 'three', 'left'][below(4)]
  // The place is drawn below the current length, so neither new step comes last: one of the six
  // drawn before still follows them.
  steps.splice(below(steps.length), 0, { do: 'columns', at: below(1000), blocks: 1 + below(6), preset })
  steps.splice(below(steps.length), 0, { do: 'break', at: below(1000) })
}

/** In every third document text boxes stand beside the text. */
function addBoxes(content: NodeJson[], random: () => number, line: () => NodeJson): void {
  if (random() > 0.33) return
  for (let i = 0; i < 3; i++) {
    const [float, width] = [random() < 0.5 ? 'left' : 'right', 120 + Math.floor(random() * 200)]
    const box = { type: 'textBox', attrs: { float, width }, content: [line(), line()] }
    content.splice(Math.floor(random() * content.length), 0, box)
  }
}
