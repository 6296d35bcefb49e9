// Tabs: each reaches to the stop that its paragraph has there. The browser only knows equal steps, and draws no line
// under a tab.
import { Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { endOfWhole } from '../../../../../common/writtenNumbers'
import { moveDecorations, type TextBlock, textBlocks } from '../../positions'
import { tabStopsOf } from '../../schema/tabStops'
import type { PageContributor } from '../contributor'
import { px } from '../measure/elements'
import { forgetLetters, reachOfLetters } from '../measure/lines'
import { type DocLayout, pageBox } from '../model'
import { tabEnds } from '../model/tabs'

const isUnderlined = ({ marks }: PmNode) => marks.some(({ type }) => type.name === 'underline')

interface Tab {
  offset: number // in its paragraph
  isUnderlined: boolean
}

/**
 * Document order matters here: looksOf and placeTabs both match tabs to their looks by index in
 * this list.
 */
function tabsIn(block: PmNode): Tab[] {
  const tabs: Tab[] = []
  block.forEach((node, offset) => {
    for (const { index } of node.text?.matchAll(/\t/g) ?? [])
      tabs.push({ offset: offset + index, isUnderlined: isUnderlined(node) })
  })
  return tabs
}

/** Others reach to the next step, which the browser knows. */
const isPlain = (block: PmNode) =>
  !block.attrs.tabStops && !(block.attrs.textIndent < 0) && !tabsIn(block).some(tab => tab.isUnderlined)

/** Those of a top-level block, by their place in it. */
const found = new WeakMap<PmNode, readonly TextBlock[]>()

function tabbedBlocks(doc: PmNode, isStyleJustified: boolean): TextBlock[] {
  const blocks: TextBlock[] = []
  doc.forEach((top, start) => {
    let inside = found.get(top)
    if (!inside) {
      // For a top-level text block, -1 cancels the 1 added below, so its position comes out as
      // `start` itself.
      const all = top.isTextblock ? [{ node: top, pos: -1 }] : textBlocks(top)
      inside = all.filter(({ node }) => node.textContent.includes('\t'))
      found.set(top, inside)
    }
    for (const { node, pos } of inside) {
      // Decided on each call and not kept in `found`, because the styles can change while the node
      // stays the same. Even plain tabs need a look in justified text, where the browser would
      // stretch them.
      const mayBeJustified = isStyleJustified || node.attrs.textAlign === 'justify'
      if (mayBeJustified || !isPlain(node)) blocks.push({ node, pos: start + 1 + pos })
    }
  })
  return blocks
}

interface Look {
  style: string
  class?: string
}

/** Where a line begins, counted from those outside of its lists, and how long it is. In px. */
interface Room {
  inset: number
  width: number
}

/** Of the tabs of each paragraph, as long as the page's width and type stay, and its own room. */
let looks = new WeakMap<PmNode, Room & { tabs: readonly Look[] }>()
/**
 * The text width and type for which `looks` was measured; placeTabs drops all looks when it
 * differs.
 */
let looksFor = ''

/** What is hidden until the first pages are there has no width yet. */
function roomOf(view: EditorView, pos: number): Room {
  const line = view.nodeDOM(pos)
  if (!(line instanceof HTMLElement)) return { inset: 0, width: 0 }
  let inset = 0
  // Climbs through the lists around the line and adds up the space on the side where the line
  // begins; the first element that is no part of a list ends the climb.
  for (let around = line.parentElement; around?.matches('ul, ol, li, li > div'); ) {
    const { paddingLeft, paddingRight, marginLeft, marginRight } = getComputedStyle(around)
    const isRtl = getComputedStyle(line).direction === 'rtl'
    inset += isRtl ? px(paddingRight) + px(marginRight) : px(paddingLeft) + px(marginLeft)
    around = around.parentElement
  }
  return { inset, width: line.clientWidth }
}

function isNew(view: EditorView, { node, pos }: TextBlock): boolean {
  const room = roomOf(view, pos)
  const known = looks.get(node)
  // A width of 0 means not laid out yet, so the block waits for a later pass. One never measured
  // has no known inset and therefore counts as new.
  return room.width > 0 && (known?.inset !== room.inset || known.width !== room.width)
}

/**
 * Measures copies, so that looks already on the page do not distort the widths. All copies go in
 * together and are read afterwards, which saves a layout for each block. They stand beside the
 * editor's element, not in it, so the editor does not take them for content.
 */
function measure(view: EditorView, blocks: readonly TextBlock[]): void {
  const place = view.dom.cloneNode(false) as HTMLElement
  place.removeAttribute('id')
  place.contentEditable = 'false'
  place.inert = true
  place.classList.add('pw-note-measure', 'pw-tab-measure')
  const copies = blocks.map(({ pos }) => {
    const dom = view.nodeDOM(pos)
    const copy = dom instanceof HTMLElement ? (dom.cloneNode(true) as HTMLElement) : null
    // Widgets are not in the document, and their text would add to the width of a piece.
    for (const widget of copy?.querySelectorAll('.ProseMirror-widget') ?? []) widget.remove()
    if (copy) place.append(copy)
    return { copy, room: roomOf(view, pos) }
  })
  view.dom.parentElement?.append(place)
  // Rects on the screen are scaled while offsetWidth is not, so their ratio is the zoom; 1 stands
  // in when both are 0.
  const zoom = place.getBoundingClientRect().width / place.offsetWidth || 1
  blocks.forEach(({ node }, i) => {
    const { copy, room } = copies[i]
    if (copy) looks.set(node, { ...room, tabs: looksOf(node, copy, zoom, room) })
  })
  place.remove()
}

/**
 * Cuts the text at its tabs and line breaks into pieces, measures each, and has tabEnds work out
 * how far each tab reaches. A line with two tabs has three pieces, and an empty one has width 0.
 */
function looksOf(node: PmNode, copy: HTMLElement, zoom: number, room: Room): Look[] {
  const parts = document.createTreeWalker(copy, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT)
  const range = document.createRange()
  range.setStart(copy, 0)
  // Each line counts from its own start.
  const lines = [{ pieces: [] as number[], points: [] as number[] }]
  const baselines: number[] = []
  const rtl = getComputedStyle(copy).direction === 'rtl'
  let point: number | undefined // where the decimal point of the piece lies
  const endPiece = () => {
    const rects = [...range.getClientRects()].filter(rect => rect.width > 0)
    const left = Math.min(...rects.map(rect => rect.left))
    const right = Math.max(...rects.map(rect => rect.right))
    const width = rects.length ? (right - left) / zoom : 0
    const { pieces, points } = lines.at(-1)!
    pieces.push(width)
    // Without a number the point is the piece's end. For a piece from 100 to 160 with the point at
    // 140 and no zoom, it is 40 from left to right and 20 from right to left.
    points.push(point === undefined ? width : (rtl ? right - point : point - left) / zoom)
    point = undefined
  }
  while (parts.nextNode()) {
    const text = parts.currentNode
    if (text instanceof HTMLBRElement) {
      range.setEndBefore(text)
      endPiece()
      range.setStartAfter(text)
      lines.push({ pieces: [], points: [] })
    }
    if (!(text instanceof Text)) continue
    let from = 0
    for (const { index } of text.data.matchAll(/\t/g)) {
      // The first number found in a piece counts, also when marks split the piece over several
      // text nodes.
      point ??= decimalPoint(text, from, index)
      range.setEnd(text, index)
      endPiece()
      from = index + 1
      range.setStart(text, from)
      // One for each tab, in the order of tabsIn, so that index i below means the same tab in
      // both.
      baselines.push(reachOfLetters(text.parentElement!).ascent)
    }
    point ??= decimalPoint(text, from, text.length)
  }
  // What follows the last tab is a piece too, and the tab before it may depend on its width.
  range.setEnd(copy, copy.childNodes.length)
  endPiece()
  const [indent, textIndent] = [
    room.inset + (Number(node.attrs.indent) || 0),
    Number(node.attrs.textIndent) || 0,
  ]
  const stops = tabStopsOf(node.attrs.tabStops)
  // Only the first line has the paragraph's own first-line indent; those after a break begin at
  // the plain indent.
  const ends = lines.flatMap(({ pieces, points }, i) =>
    tabEnds(pieces, { stops, indent, textIndent: i ? 0 : textIndent, width: indent + room.width }, points),
  )
  return tabsIn(node).map(({ isUnderlined }, i) => {
    const { size, width, leader = isUnderlined && 'line' } = ends[i] ?? { size: 48 }
    // With a given width the tab itself shrinks to nothing and padding takes its place; otherwise
    // the browser steps to the next multiple of `size`.
    const reach = width ? `tab-size: 0; padding-inline-start: ${width}px` : `tab-size: ${size}px`
    const style = `${reach}; text-justify: none` // or a justified line would widen it like its blanks
    return leader
      ? { style: `${style}; --baseline: ${baselines[i]}px`, class: `tab-leader ${leader}` }
      : { style }
  })
}

/** Where the whole part of the first number ends on the screen: digits run from left to right in every line. */
function decimalPoint(text: Text, from: number, to: number): number | undefined {
  const end = endOfWhole(text.data.slice(from, to))
  if (end === undefined) return undefined
  const range = document.createRange()
  // Spans just the last character of the whole part: with an end of 2, the one at offset 1 of the
  // slice.
  range.setStart(text, from + end - 1)
  range.setEnd(text, from + end)
  return range.getBoundingClientRect().right
}

const key = new PluginKey<DecorationSet>('tabs')

export const Tabs = Extension.create({
  name: 'tabs',
  addProseMirrorPlugins: () => [
    new Plugin<DecorationSet>({
      key,
      state: {
        init: () => DecorationSet.empty,
        // A set sent by placeTabs replaces the old one; until the next arrives, edits only move
        // the tabs along.
        apply: (tr, set) => tr.getMeta(key) ?? (tr.docChanged ? moveDecorations(set, tr) : set),
      },
      props: { decorations: state => key.getState(state) },
      view: ({ dom }) => {
        // Newly loaded fonts change the widths of letters though the font's name stays. An empty
        // `looksFor` matches no real value, so the next pass measures afresh.
        const forget = () => {
          looksFor = ''
          forgetLetters()
        }
        const { fonts } = dom.ownerDocument
        fonts?.addEventListener('loadingdone', forget)
        return { destroy: () => fonts?.removeEventListener('loadingdone', forget) }
      },
    }),
  ],
})

const nameOf = ({ from, spec }: Decoration) => `${from} ${spec.key}`

/**
 * Finds the blocks whose tabs need a look, measures those that are new or have another room, and
 * sends the decorations to the plugin in a transaction.
 */
function placeTabs(view: EditorView, layout: DocLayout): void {
  const shown = key.getState(view.state)
  const isStyleJustified = !!layout.namedStyles?.some(({ align }) => align === 'justify')
  const blocks = tabbedBlocks(view.state.doc, isStyleJustified)
  // With no blocks left but old decorations still shown, it goes on, so that an empty set replaces
  // them.
  if (!shown || (!blocks.length && shown === DecorationSet.empty)) return
  const { fontFamily, fontSize } = getComputedStyle(view.dom)
  const now = [pageBox(layout).textW, fontFamily, fontSize].join()
  if (now !== looksFor) looks = new WeakMap()
  looksFor = now
  const unknown = blocks.filter(block => isNew(view, block))
  if (unknown.length) measure(view, unknown)
  const next = blocks.flatMap(({ node, pos }) =>
    tabsIn(node).flatMap(({ offset }, i) => {
      const look = looks.get(node)?.tabs[i]
      const from = pos + 1 + offset
      return look ? [Decoration.inline(from, from + 1, { ...look }, { key: look.style })] : []
    }),
  )
  const names = new Set(shown.find().map(nameOf))
  // Equal places and styles need no transaction; without this check every pass would dispatch one.
  if (next.length === names.size && next.every(tab => names.has(nameOf(tab)))) return
  const set = DecorationSet.create(view.state.doc, next)
  // Kept out of the undo history, since the document itself does not change.
  view.dispatch(view.state.tr.setMeta(key, set).setMeta('addToHistory', false))
}

export const tabs: PageContributor = {
  name: 'tabs',
  before: placeTabs,
}
