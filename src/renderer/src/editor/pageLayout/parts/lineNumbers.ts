// Line numbers in the margins, on a layer in the top band of each page.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import type { PageContributor } from '../contributor'
import { TURN, zoomOf } from '../measure/elements'
import { linesOf } from '../measure/lines'
import { cleanLineNumbers, type DocLayout } from '../model'

const AUTOMATIC_DISTANCE = 18 // px
const UNCOUNTED = new Set(['table', 'textBox'])

/** Lines of a text block, from its own top; `turn` counts the page ends inside the block above a line. */
interface Line {
  top: number
  turn: number
}

const known = new WeakMap<PmNode, { width: number; height: number; lines: Line[] }>()

function linesIn(element: HTMLElement, node: PmNode): { box: DOMRect; lines: Line[] } {
  const box = element.getBoundingClientRect()
  const { width, height } = box
  const turns = [...element.getElementsByClassName(TURN)].map(turn => turn.getBoundingClientRect())
  const kept = known.get(node)
  if (!turns.length && kept?.width === width && kept.height === height) return { box, lines: kept.lines }
  const lines = (turns.length ? linesBetween(element) : linesOf(element)).map(({ top, bottom }) => ({
    top: top - box.top,
    turn: turns.filter(turn => (turn.top + turn.bottom) / 2 < (top + bottom) / 2).length,
  }))
  const all = lines.length ? lines : [{ top: 0, turn: 0 }]
  if (!turns.length) known.set(node, { width, height, lines: all })
  return { box, lines: all }
}

/** The texts of headers and footers inside a block are no lines of it. */
function linesBetween(element: HTMLElement) {
  const turns = [...element.childNodes].filter(
    child => child instanceof Element && child.classList.contains(TURN),
  )
  const ends = [...turns, null]
  return ends.flatMap((end, i) => {
    const range = element.ownerDocument.createRange()
    if (i) range.setStartAfter(turns[i - 1])
    else range.setStart(element, 0)
    if (end) range.setEndBefore(end)
    else range.setEnd(element, element.childNodes.length)
    return linesOf(element, range)
  })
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

export function drawLineNumbers(view: EditorView, layout: DocLayout, pageAt: (pos: number) => number): void {
  const bands = [...view.dom.querySelectorAll<HTMLElement>('.pw-header')]
  const { mode, start, countBy, distance } = cleanLineNumbers(layout.lineNumbers)
  const numbers: ShownNumber[][] = bands.map(() => [])
  if (mode !== 'none') {
    const zoom = zoomOf(view)
    const gap = (distance || AUTOMATIC_DISTANCE) * zoom
    const boxes = bands.map(band => band.getBoundingClientRect())
    let count = start - 1
    let lastPage = 0
    let isRtl = beginsRtl(view)
    view.state.doc.descendants((node, pos) => {
      if (UNCOUNTED.has(node.type.name)) return false
      if (node.type.name === 'sectionBreak' && mode === 'section') count = start - 1
      if (!node.isTextblock) return true
      const element = view.nodeDOM(pos)
      if (!(element instanceof HTMLElement) || node.attrs.suppressLineNumbers) return false
      const { box, lines } = linesIn(element, node)
      const firstPage = pageAt(pos)
      // An empty line has its number beside those of the text around it.
      if (hasText(node)) isRtl = getComputedStyle(element).direction === 'rtl'
      for (const { top, turn } of lines) {
        const page = firstPage + turn
        if (mode === 'page' && page !== lastPage) count = start - 1
        lastPage = page
        const band = boxes[page - 1]
        if (!band) continue
        count++
        if (count % countBy) continue
        const at = isRtl ? box.right - band.left : band.right - box.left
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
  afterwards: ({ view, layout, pageAt }) => drawLineNumbers(view, layout, pageAt),
}
