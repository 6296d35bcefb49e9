// Which way lines run on screen: Arabic and English stand side by side, and nobody switches a direction by hand.

import { Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Mapping, StepMap } from '@tiptap/pm/transform'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { sameEnds } from '../../../../common/matches'
import {
  dateSide,
  firstSideIn,
  HOME_SIDE,
  isContainer,
  isParagraph,
  isSide,
  isSublist,
  letteredSide,
  ownSide,
  type Side,
  sublistSide,
} from '../schema/sides'
import { ARABIC, lettersOf, tellingLetters } from './paragraphView'

/** A class on the node that starts `at` after its top-level block. */
interface Look {
  at: number
  size: number
  name: 'container' | 'row' | 'box' | 'follows' | 'empty'
  /** None for what has no letters and runs like the last paragraph before this block. */
  side: Side | null
  /**
   * Lines beside Arabic ones stand on the same baseline: in a table that runs from the left only those of the same row. Asked
   * by the style sheet with `:has()`, every new row would restyle a whole table.
   */
  holdsArabic?: boolean
  /** How the text runs in which an empty line stands, whatever the window's language: it is as high as a line of that. */
  height?: Side | null
}

interface BlockLooks {
  looks: readonly Look[]
  /** Of its first paragraph that has a side and stands in no container. */
  first: Side | null
  /** Of its first container with letters. */
  contained: Side | null
  /** Of its last paragraph that has a side and stands in no container. */
  last: Side | null
}

const known = new WeakMap<PmNode, BlockLooks>()

/** A quotation has no `dir`: it runs as its first line does that has one or letters. */
const sideOfContainer = (node: PmNode, letters = lettersOf(node)): Side | null =>
  node.type.name === 'blockquote'
    ? firstSideIn(node.children, line => letteredSide(line.attrs.dir, tellingLetters(line)))
    : letteredSide(node.attrs.dir, tellingLetters(node, letters))

/** What is empty runs from the right in a window that does. */
const emptySide = (side: Side | null): Side | null => (HOME_SIDE === 'rtl' ? HOME_SIDE : side)

function looksOf(block: PmNode): BlockLooks {
  const before = known.get(block)
  if (before) return before
  const looks: Look[] = []
  let first: Side | null = null
  let last: Side | null = null
  let contained: Side | null = null
  /** `around` is the side of the container that it stands in, undefined outside of any. */
  const visit = (node: PmNode, at: number, around: Side | null | undefined, parent = '') => {
    const { type, attrs, nodeSize: size } = node
    const near = around === undefined ? last : around
    if (!isParagraph(type.name)) {
      let inside = around
      if (isContainer(type.name)) {
        const letters = lettersOf(node)
        const own = sublistSide(type.name, attrs.dir, parent, around) ?? sideOfContainer(node, letters)
        contained ??= own
        inside = own ?? emptySide(near)
        const byRows = type.spec.tableRole === 'table' && inside === 'ltr'
        const holdsArabic = !byRows && ARABIC.test(letters)
        looks.push({ at, size, name: 'container', side: inside, holdsArabic })
      } else if (type.spec.tableRole === 'row' && around === 'ltr' && ARABIC.test(lettersOf(node)))
        looks.push({ at, size, name: 'row', side: around, holdsArabic: true })
      else if (type.name === 'textBox' && attrs.float === 'none')
        looks.push({
          at,
          size,
          name: 'box',
          side: ownSide(node.firstChild?.attrs.dir, tellingLetters(node)) ?? near,
        })
      node.forEach((child, offset) => {
        visit(child, at + 1 + offset, inside, type.name)
      })
    } else if (!node.childCount) {
      if (attrs.dir === 'auto') looks.push({ at, size, name: 'empty', side: emptySide(near), height: near })
    } else if (around === undefined) {
      // Inside a container the style sheet lets such a paragraph inherit: a table of figures has thousands.
      const side = ownSide(attrs.dir, tellingLetters(node))
      if (!side) {
        node.forEach(({ type, attrs }) => {
          last = dateSide(type.name, attrs) ?? last
        })
        looks.push({ at, size, name: 'follows', side: last })
      }
      last = side ?? last
      first ??= last
    }
  }
  visit(block, 0, undefined)
  const found = { looks, first, contained, last }
  known.set(block, found)
  return found
}

/** How the first text of a document runs. */
function firstSide({ children }: PmNode): Side {
  const nearest = (of: 'first' | 'contained') => {
    for (const block of children) {
      const side = looksOf(block)[of]
      if (side) return side
    }
    return null
  }
  return nearest('first') ?? nearest('contained') ?? HOME_SIDE
}

/** How what has no letters runs at the start of a document. */
const sideAtStart = (doc: PmNode): Side => (HOME_SIDE === 'rtl' ? HOME_SIDE : firstSide(doc))

/** As most of its text runs, if either way does. */
function sideOfMost({ children }: PmNode): Side | null {
  let votes = 0
  for (const block of children) {
    const { first, contained } = looksOf(block)
    const side = first ?? contained
    if (side) votes += side === 'rtl' ? 1 : -1
  }
  return votes ? (votes > 0 ? 'rtl' : 'ltr') : null
}

/** Which way the pages of a document follow each other. */
export const readingSide = (doc: PmNode): Side => sideOfMost(doc) ?? HOME_SIDE

/** Of the text around a position, else of the last line with letters above it. */
function sideAround(doc: PmNode, pos: number): Side | null {
  const $pos = doc.resolve(pos)
  for (let depth = $pos.depth; depth > 0; depth--) {
    const node = $pos.node(depth)
    const { type, attrs } = node
    if (!isSide(attrs.dir) && isSublist(type.name, $pos.node(depth - 1).type.name)) continue
    const side = isContainer(type.name) && sideOfContainer(node)
    if (side) return side
  }
  const before = doc.children.slice(0, $pos.index(0)).findLast(block => looksOf(block).last)
  return before ? looksOf(before).last : null
}

/** How a table, list or quotation without letters runs at a position. */
export const emptySideAt = (doc: PmNode, pos: number): Side =>
  HOME_SIDE === 'rtl' ? HOME_SIDE : (sideAround(doc, pos) ?? sideAtStart(doc))

/** How the text runs in which something stands; null in a new document, and for a line in one language among text in the other. */
export function sideOfTextAt(doc: PmNode, pos: number): Side | null {
  const most = sideOfMost(doc)
  return (sideAround(doc, pos) ?? most) === most ? most : null
}

const HIGHEST = 1600 // px: a page of A3
const LEAST_LINE = 12 // px
const MOST_LETTERS = 200 // in a line
const HIGH_LINE = 40 // px
const WIDE_LETTER = 12 // px

const isBoxBeside = ({ type, attrs }: PmNode): boolean => type.name === 'textBox' && attrs.float !== 'none'

/** How far the pictures beside the text of a block, or a box beside it, may reach down from there. */
function reachOf(block: PmNode): number {
  let reach = 0
  if (isBoxBeside(block))
    block.descendants(({ isTextblock, type, content }) => {
      if (type.name === 'image') reach = HIGHEST
      if (isTextblock) reach += HIGH_LINE * (1 + (content.size * WIDE_LETTER) / block.attrs.width)
    })
  else if (block.isTextblock)
    for (const { type, attrs } of block.children)
      if (type.name === 'image' && /^(left|right)$/.test(attrs.wrap))
        reach = Math.max(reach, attrs.height || HIGHEST)
  return Math.min(reach, HIGHEST)
}

/** How far the number of a line outside lists stands before its text, in px. */
const hangOf = ({ attrs }: PmNode): number => (attrs.numbered ? Math.max(0, -attrs.textIndent) : 0)

interface NumbersBelow {
  side: Side
  /** Of a line outside lists. */
  hang?: number
}

/** How the list or numbered line runs that follows a text or box, also under lines beside its picture. */
function numbersBelow(doc: PmNode, index: number, before: Side): NumbersBelow | null {
  const block = doc.child(index)
  if (!block.isTextblock && !isBoxBeside(block)) return null
  let rest = reachOf(block)
  if (rest && hangOf(block)) return { side: before, hang: hangOf(block) }
  for (let i = index + 1; i < doc.childCount; i++) {
    const below = doc.child(i)
    if (/List$/.test(below.type.name)) return { side: looksOf(below).looks[0].side ?? before }
    if (isBoxBeside(below)) continue
    if (rest > 0 && hangOf(below)) return { side: looksOf(below).last ?? before, hang: hangOf(below) }
    rest -= LEAST_LINE * Math.max(1, Math.ceil(below.content.size / MOST_LETTERS))
    if (!below.isTextblock || rest <= 0) return null
    before = looksOf(below).last ?? before
  }
  return null
}

/** The first of the blocks whose looks may change with those from `index` on: what stands above numbers has a look for them. */
function firstAbove({ children }: PmNode, index: number): number {
  let first = Math.max(0, index - 1)
  const least = index - HIGHEST / LEAST_LINE
  for (let i = first; i >= least && i >= 0; i--) {
    if (!children[i].isTextblock && !isBoxBeside(children[i])) break
    if (reachOf(children[i])) first = i
  }
  return first
}

/** Those of the blocks from one to before another; `offset` is where they begin. */
function decorationsOf(doc: PmNode, from: number, to: number, offset: number): Decoration[] {
  const decorations: Decoration[] = []
  let before = sideAbove(doc, from)
  let above = sideAbove(doc, from, firstSide)
  for (let i = from; i < to; i++) {
    const block = doc.child(i)
    const { looks, last } = looksOf(block)
    for (const { at, size, name, side, holdsArabic, height } of looks) {
      const look = {
        class: `${name}-${side ?? before}`,
        ...(holdsArabic && { 'data-holds-arabic': '' }),
        ...(name === 'empty' && (height ?? above) === 'ltr' && { 'data-latin-line': '' }),
      }
      decorations.push(Decoration.node(offset + at, offset + at + size, look))
    }
    before = last ?? before
    above = last ?? above
    const numbers = numbersBelow(doc, i, before)
    if (numbers) {
      const { side, hang } = numbers
      const look = { 'data-above-list': side, ...(hang && { style: `--hang: ${hang}px` }) }
      decorations.push(Decoration.node(offset, offset + block.nodeSize, look))
    }
    offset += block.nodeSize
  }
  return decorations
}

const directionDecorations = (doc: PmNode) =>
  DecorationSet.create(doc, decorationsOf(doc, 0, doc.childCount, 0))

const sizeOf = (blocks: readonly PmNode[]) => blocks.reduce((sum, { nodeSize }) => sum + nodeSize, 0)

/** How the text runs above a block. */
function sideAbove(doc: PmNode, index: number, atStart = sideAtStart): Side {
  for (let i = index - 1; i >= 0; i--) {
    const { last } = looksOf(doc.child(i))
    if (last) return last
  }
  return atStart(doc)
}

/** Which way the paragraph at a position runs on screen. */
export function sideOfLine(doc: PmNode, pos: number): Side {
  const line = doc.nodeAt(pos)!
  const own = ownSide(line.attrs.dir, tellingLetters(line))
  if (own) return own
  const $pos = doc.resolve(pos)
  const at = pos - ($pos.depth ? $pos.before(1) : pos)
  const around = looksOf(doc.child($pos.index(0))).looks.findLast(
    look => look.name !== 'row' && look.at <= at && at < look.at + look.size,
  )
  return around?.side ?? sideAbove(doc, $pos.index(0))
}

/** Only changed blocks get new looks: those of all others move. */
function remake(set: DecorationSet, { before, doc }: Transaction): DecorationSet {
  const [old, now] = [before.children, doc.children]
  const { head, tail: rest } = sameEnds(old, now)
  const start = firstAbove(doc, head)
  const [oldEnd, end] = [old.length - rest, now.length - rest]
  // What has no letters follows the text above it.
  const isFollowed = rest > 0 && sideAbove(before, oldEnd) !== sideAbove(doc, end)
  if (isFollowed || firstSide(before) !== firstSide(doc)) return directionDecorations(doc)
  const offset = sizeOf(now.slice(0, start))
  // Not through the steps: an undo or a new alignment replaces the whole block, and its look would go with it.
  const change = new StepMap([offset, sizeOf(old.slice(start, oldEnd)), sizeOf(now.slice(start, end))])
  const own = decorationsOf(doc, start, end, offset)
  return set.map(new Mapping([change]), doc).add(doc, own)
}

const key = new PluginKey<DecorationSet>('direction')

export const TextDirection = Extension.create({
  name: 'lineDirection',
  addProseMirrorPlugins: () => [
    new Plugin<DecorationSet>({
      key,
      state: {
        init: (_config, state) => directionDecorations(state.doc),
        apply: (tr, set) => (tr.docChanged ? remake(set, tr) : set),
      },
      props: { decorations: state => key.getState(state) },
    }),
  ],
})
