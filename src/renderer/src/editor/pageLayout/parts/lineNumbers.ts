// Line numbers in the margins, on a layer in the top band of each page.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import { beginsDocument } from '../../schema'
import type { PageContributor, Pass } from '../contributor'
import { TURN, zoomOf } from '../measure/elements'
import { linesOf, partsBetween, turnsIn } from '../measure/lines'
import { type ColumnBox, cleanLineNumbers } from '../model'

const AUTOMATIC_DISTANCE = 18 // px
/**
 * The walk through the document stops at these nodes, so no line inside them is numbered or moves
 * the count.
 */
const UNCOUNTED = new Set(['table', 'textBox'])

/** Lines of a text block, from its own top; `turn` counts the page ends inside the block above a line. */
interface Line {
  top: number
  middle: number // of the column that it stands in, or near it, from the block's left edge
  turn: number
}

/**
 * Holds only blocks that no page or column end divides. An edit puts a new node in the document,
 * which finds no entry; a reflow of the same node shows in its width or height.
 */
const known = new WeakMap<PmNode, { width: number; height: number; lines: Line[] }>()

function linesIn(element: HTMLElement, node: PmNode): { box: DOMRect; lines: Line[] } {
  const box = element.getBoundingClientRect()
  const { width, height } = box
  const turns = turnsIn(element)
  const kept = known.get(node)
  if (!turns.length && kept?.width === width && kept.height === height) return { box, lines: kept.lines }
  const parts = partsBetween(element, turns)
  // This has to come before the lines are read: the tall letter's own box would otherwise count
  // among the lines beside it.
  if (node.attrs.dropCap) beginAfterLetter(parts[0], element)
  const lines = parts.flatMap((part, i) => {
    // Part i has the first i turns above it, but only those with the TURN class lead to another
    // page. With a column's end and then a page's end in the block, its three parts get 0, 0 and
    // 1.
    const turn = turns.slice(0, i).filter(({ classList }) => classList.contains(TURN)).length
    const { left, right } = turns.length ? part.getBoundingClientRect() : box
    const middle = (left + right) / 2 - box.left
    return linesOf(element, part, 0).map(({ top }) => ({ top: top - box.top, middle, turn }))
  })
  // An empty block still counts as one line, at its top.
  const all = lines.length ? lines : [{ top: 0, middle: width / 2, turn: 0 }]
  if (!turns.length) known.set(node, { width, height, lines: all })
  return { box, lines: all }
}

/** A large first letter reaches over several lines, each of which has its number. */
function beginAfterLetter(part: Range, element: HTMLElement): void {
  const text = element.ownerDocument.createTreeWalker(element, NodeFilter.SHOW_TEXT).nextNode()
  // Takes the first character with its accents and the punctuation around it: of “Once it is “O,
  // so the part then begins at offset 2.
  const [letter] = /^\p{P}*.\p{M}*\p{P}*/su.exec(text?.nodeValue ?? '') ?? []
  if (!text || !letter) return
  if (letter !== text.nodeValue) part.setStart(text, letter.length)
  else if (text.parentNode !== element) part.setStartAfter(text)
}

const hasText = (node: PmNode) => /\S/.test(node.textContent)

/** The direction of the first words. */
function beginsRtl(view: EditorView): boolean {
  let pos = 0
  for (const block of view.state.doc.children) {
    const element = view.nodeDOM(pos)
    if (hasText(block) && element instanceof HTMLElement) return getComputedStyle(element).direction === 'rtl'
    pos += block.nodeSize
  }
  return getComputedStyle(view.dom).direction === 'rtl'
}

interface ShownNumber {
  text: number
  top: number
  side: 'left' | 'right'
  at: number
}

function drawLineNumbers({ view, layout, box: pageBox, flow, pageAt, marginsOf }: Pass): void {
  const { mode, start, countBy, distance } = cleanLineNumbers(layout.lineNumbers)
  // With numbering off, the work goes on only while old layers remain; the lists then stay empty
  // and showNumbers removes those layers.
  if (mode === 'none' && !view.dom.getElementsByClassName('pw-lines').length) return
  const bands = [...view.dom.querySelectorAll<HTMLElement>('.pw-header')]
  const numbers: ShownNumber[][] = bands.map(() => [])
  if (mode !== 'none') {
    const zoom = zoomOf(view)
    const gap = (distance || AUTOMATIC_DISTANCE) * zoom
    const boxes = bands.map(band => band.getBoundingClientRect())
    // Every line adds one before its number is used, so all restarts go to one less than the
    // start.
    let count = start - 1
    let lastPage = 0
    let isRtl = beginsRtl(view)
    const whole = [{ x: 0, w: pageBox.textW }]
    let columns: readonly ColumnBox[] = whole
    view.state.doc.descendants((node, pos) => {
      if (UNCOUNTED.has(node.type.name)) return false
      // Columns hold from the block where they are listed until another entry or a section break
      // replaces them.
      columns = flow.columnsFrom.get(pos) ?? columns
      if (node.type.name === 'sectionBreak') {
        columns = whole
        if (mode === 'section') count = start - 1
      }
      if (beginsDocument(node)) count = start - 1
      if (!node.isTextblock) return true
      const element = view.nodeDOM(pos)
      // Suppressed paragraphs leave before the loop, so their lines are not counted either.
      if (!(element instanceof HTMLElement) || node.attrs.suppressLineNumbers) return false
      const { box, lines } = linesIn(element, node)
      const firstPage = pageAt(pos)
      // An empty line has its number beside those of the text around it.
      if (hasText(node)) isRtl = getComputedStyle(element).direction === 'rtl'
      for (const { top, middle, turn } of lines) {
        const page = firstPage + turn
        if (mode === 'page' && page !== lastPage) count = start - 1
        lastPage = page
        const band = boxes[page - 1]
        // A line on a page without a band is passed over before it counts.
        if (!band) continue
        count++
        // Skipped lines have been counted already: from 1 with steps of 5, the numbers shown are
        // 5, 10, 15.
        if (count % countBy) continue
        // In the margin of the column, however far the block itself stands in from there.
        const textLeft = band.left + marginsOf(page)[0] * zoom
        // Screen px, like the measured boxes; the division by zoom further down turns the results
        // back into page px.
        const edges = columns.map(({ x, w }) => [textLeft + x * zoom, textLeft + (x + w) * zoom])
        const here = box.left + middle
        // A middle that lies in no column falls back to the first one.
        const [left, right] = edges.find(([from, to]) => from <= here && here <= to) ?? edges[0]
        // Measured from the band's far edge, so that the number grows away from the text. With a
        // band from 100 to 900, text from 200, a gap of 18 and no zoom, `right` becomes 718px and
        // the number ends at 182, 18px before the text.
        const at = isRtl ? right - band.left : band.right - left
        numbers[page - 1].push({
          text: count,
          top: (box.top + top - band.top) / zoom,
          side: isRtl ? 'left' : 'right',
          at: (at + gap) / zoom,
        })
      }
      return false
    })
  }
  bands.forEach((band, i) => {
    showNumbers(band, numbers[i])
  })
}

function showNumbers(band: HTMLElement, numbers: readonly ShownNumber[]): void {
  const layer = band.querySelector<HTMLElement>(':scope > .pw-lines')
  const key = JSON.stringify(numbers)
  // An unchanged layer stays as it is, which spares the page a change on each pass.
  if (layer?.dataset.key === key || (!layer && !numbers.length)) return
  layer?.remove()
  if (!numbers.length) return
  const next = document.createElement('div')
  next.className = 'pw-lines'
  next.dataset.key = key
  for (const { text, top, side, at } of numbers) {
    const number = document.createElement('span')
    number.className = 'pw-line-number'
    number.textContent = String(text)
    number.style.top = `${top}px`
    number.style[side] = `${at}px`
    next.append(number)
  }
  band.append(next)
}

export const lineNumbers: PageContributor = {
  name: 'lineNumbers',
  afterwards: drawLineNumbers,
}
