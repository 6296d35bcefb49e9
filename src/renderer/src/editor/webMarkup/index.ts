// Markup of other programs, in clipboards and web pages, made into what the document reads: the looks that style sheets,
// old attributes and blocks give go to the text, the paragraphs and the cells that show them.
import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { dropHidden } from '../../lib/clipboard'
import { withoutLostGround } from './grounds'
import { listsOfWord, listTypes } from './lists'
import { asWords } from './oneCell'
import { applyStyleSheets } from './styleSheets'
import { tableLooks, tableWidths, widenForLetters } from './tables'
import { colorOf, fillOf, fontsOf, lightness, MIDDLE, writeStyle } from './values'

export { LeftCells } from './grounds'
export { writeStyle }

const BLOCKS =
  'p, h1, h2, h3, h4, h5, h6, div, center, section, article, main, header, footer, nav, aside, address, pre, blockquote, ' +
  'table, ul, ol, dl, dt, dd, li, hr, form, fieldset, figure, figcaption, details, summary'
const TEXT_BLOCKS = 'p, h1, h2, h3, h4, h5, h6'
const ELEMENT = 1
const TEXT = 3

/** What is set around a text and goes on to it. */
interface Around {
  color?: string
  family?: string
  size?: number // px
  mark?: string // the colour behind the text
  align?: string
  fill?: string // the colour behind the cells
  /** The page's own dark ground, which the document does not take over: light words would be lost on its paper. */
  isOnDark?: boolean
}

/** A copied piece of a page says all that lay around it in its outermost elements, the page's ground too. */
const SAYS_AROUND = '[style*="-webkit-text-stroke-width"]'
const USUAL_SIZE = 16 // px, as browsers have it
const SIZES: Record<string, number> = {
  'xx-small': 9,
  'x-small': 10,
  small: 13,
  medium: 16,
  large: 18,
  'x-large': 24,
  'xx-large': 32,
}
/** Of `<font size="1">` to 7, in px. */
const FONT_SIZES = [10, 13, 16, 18, 24, 32, 48]
const PX_PER: Record<string, number> = {
  px: 1,
  pt: 4 / 3,
  pc: 16,
  in: 96,
  cm: 96 / 2.54,
  mm: 96 / 25.4,
  rem: 16,
}

function sizeOf(value: string, around = USUAL_SIZE): number | undefined {
  if (Object.hasOwn(SIZES, value)) return SIZES[value]
  const [, digits, unit] = /^([\d.]+)(px|pt|pc|in|cm|mm|rem|em|%)$/.exec(value) ?? []
  if (!digits) return undefined
  return Number(digits) * (unit === 'em' ? around : unit === '%' ? around / 100 : PX_PER[unit])
}

/** Of a whole page; what hangs on its style sheets needs its head. */
export function plainMarkup(page: Document): void {
  const { body } = page
  // LibreOffice puts remarks on a sheet's cell into it.
  for (const remark of body.querySelectorAll('comment')) remark.remove()
  listsOfWord(body) // first: what it reads is gone once a style is changed
  applyStyleSheets(page)
  listTypes(body)
  for (const table of body.querySelectorAll('table')) {
    dropHidden(table)
    tableWidths(table)
  }
  spread(body, {})
}

/** The class of a number that stands before its line for other programs. */
export const LINE_NUMBER = 'line-number'
const NUMBER = new RegExp(`<span class="${LINE_NUMBER}">[^<]*</span>`, 'g')
/** Says that the side of a line, a list or a table beside it is only told to other programs: here its letters decide. */
export const TOLD_SIDE = 'data-told-side'
const SIDE = new RegExp(` dir="\\w+"([^>]*) ${TOLD_SIDE}=""`, 'g')

/** What this program wrote says all by itself. */
function plainPasted(html: string, { state, dom }: EditorView): string {
  if (html.includes('data-pm-slice')) return html.replace(NUMBER, '').replace(SIDE, ' dir="auto"$1')
  const page = new DOMParser().parseFromString(asWords(html, state), 'text/html')
  widenForLetters(page.body, Number.parseFloat(getComputedStyle(dom).fontSize))
  plainMarkup(page)
  return page.body.innerHTML
}

export const PastedMarkup = Extension.create({
  name: 'pastedMarkup',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        transformPastedHTML: plainPasted,
        transformPasted: (slice, view) =>
          view.dragging ? slice : withoutLostGround(slice, view.state.selection),
      },
    }),
  ],
})

function spread(element: HTMLElement, outside: Around): void {
  const around = withOwn(element, outside)
  if (element.matches(TEXT_BLOCKS)) paragraphLooks(element, around)
  else if (element.matches('td, th')) tableLooks(element, around.fill)
  const inner = element.matches('td, th') ? { ...around, fill: undefined } : around
  if (element.matches('pre, code, script, style')) return
  if (element.matches('div, center, td, th, li, body')) looseLines(element, inner)
  for (const child of [...element.childNodes]) {
    if (child.nodeType === ELEMENT) spread(child as HTMLElement, inner)
    else if (child.nodeType === TEXT && child.textContent?.trim()) setLooks(child as Text, inner)
  }
}

function withOwn(element: HTMLElement, outside: Around): Around {
  const { style } = element
  const attribute = (name: string) => element.getAttribute(name) || undefined
  const isFont = element.matches('font')
  const isBlock = element.matches(`${BLOCKS}, td, th, tr, tbody, thead, tfoot, body`)
  const around = { ...outside }
  around.color = colorOf(style.color || (isFont && attribute('color')) || '') ?? around.color
  around.family = fontsOf(style.fontFamily || (isFont && attribute('face')) || '') ?? around.family
  // Raised letters are smaller than their line by themselves.
  const isShare = element.matches('sub, sup') && /(em|%|smaller)$/.test(style.fontSize)
  around.size =
    (isShare ? undefined : sizeOf(style.fontSize, around.size)) ??
    (isFont ? FONT_SIZES[Number(attribute('size')) - 1] : undefined) ??
    (element.matches('h1, h2, h3, h4, h5, h6') ? undefined : around.size)
  const ground = colorOf(style.backgroundColor || attribute('bgcolor'))
  const isPageGround = element.matches(SAYS_AROUND)
  if (isPageGround) style.removeProperty('background-color')
  const isKept =
    !isPageGround && (!isBlock || element.matches(`${TEXT_BLOCKS}, table, tbody, thead, tfoot, tr, td, th`))
  if (ground) around.isOnDark = !isKept && lightness(ground) < MIDDLE
  const fill = isPageGround ? undefined : fillOf(ground)
  if (!isBlock)
    around.mark = (!element.querySelector('sdfield') && fill) || around.mark // fields are grey on LibreOffice's screen
  else if (element.matches('table, tbody, thead, tfoot, tr, td, th')) around.fill = fill ?? around.fill
  if (isBlock) around.align = style.textAlign || attribute('align')?.toLowerCase() || around.align
  if (element.matches('center')) around.align = 'center'
  if (element.matches('table')) around.align = undefined // there it is the place of the table
  if (element.matches('a')) around.color = undefined // links have their own
  return around
}

/** Text that stands in a block beside other blocks, or alone in it, is a paragraph, which can hold the side. */
function looseLines(element: HTMLElement, { align }: Around): void {
  const isLine = element.matches('div, center') && !element.querySelector(BLOCKS)
  if (!align && !isLine) return
  let line: HTMLElement | null = null
  for (const child of [...element.childNodes]) {
    const isBlock = child.nodeType === ELEMENT && (child as Element).matches(BLOCKS)
    const isMixed = child.nodeType === ELEMENT && !isBlock && (child as Element).querySelector(BLOCKS)
    if (isBlock || isMixed) line = null
    else if (line) line.append(child)
    else if (child.nodeType === ELEMENT || child.textContent?.trim()) {
      line = element.ownerDocument.createElement('p')
      child.replaceWith(line)
      line.append(child)
      const dir = element.getAttribute('dir')
      if (dir) line.setAttribute('dir', dir)
      if (!isLine) continue
      writeStyle(line, element.getAttribute('style') ?? '')
      line.style.removeProperty('font-size') // comes from around, and a share of it would count twice
    }
  }
}

const SIDES = ['left', 'right', 'center', 'justify', 'start', 'end']

function paragraphLooks(element: HTMLElement, { align = '' }: Around): void {
  const { style } = element
  if (!style.textAlign && SIDES.includes(align)) style.textAlign = align
  const fill = fillOf(style.backgroundColor)
  if (fill) element.setAttribute('data-shading', fill)
  if ([style.pageBreakBefore, style.breakBefore].some(value => /^(always|page)$/.test(value)))
    element.setAttribute('data-page-before', 'true')
  const isDrawn = (side: 'Top' | 'Bottom') =>
    /^(solid|double|dotted|dashed)/.test(style[`border${side}Style`])
  const [top, bottom] = [isDrawn('Top'), isDrawn('Bottom')]
  if (!top && !bottom) return
  element.setAttribute('data-border', top && bottom ? 'box' : top ? 'top' : 'bottom')
  const side = top ? 'Top' : 'Bottom'
  const width = (sizeOf(style[`border${side}Width`]) ?? 1) * 0.75
  const color = colorOf(style[`border${side}Color`]) ?? '#000000'
  if (color.length === 7)
    element.setAttribute('data-border-line', `${Math.round(width * 100) / 100} ${color}`)
}

function setLooks(text: Text, { color, family, size, mark, isOnDark }: Around): void {
  const page = text.ownerDocument
  const isLost = !!color && isOnDark && lightness(color) > MIDDLE
  const looks = [
    !isLost && color && `color: ${color}`,
    family && `font-family: ${family}`,
    size && `font-size: ${Math.round(size * 1.5) / 2}pt`,
  ].filter(Boolean)
  if (!looks.length && !mark) return
  const span = page.createElement('span')
  if (looks.length) span.setAttribute('style', looks.join('; '))
  text.replaceWith(span)
  span.append(text)
  if (!mark || text.parentElement?.closest('mark')) return
  const highlight = page.createElement('mark')
  highlight.setAttribute('data-color', mark)
  span.replaceWith(highlight)
  highlight.append(span)
}
