// What is read of a block once, and whether pages may end inside it.
import type { Node as PmNode } from '@tiptap/pm/model'
import { holdsPlaced } from '../../schema/spots'
import type { PageBox } from '../model'
import { lowest, type PictureBeside, standBeside } from '../model/beside'
import type { CutInfo } from '../model/cut'
import { type FlowItem, isContents, isList } from '../model/flow'
import { cutTo64ths } from '../model/lengths'
import type { TakenLines } from '../model/pageFlow'
import { closeStrips, readPictures } from './beside'
import { takenIn } from './copies'
import type { Block } from './cuts'
import { edgeMargin, ownHeight, px } from './elements'

export interface Measured {
  block: Block
  height: number
  pictures: readonly PictureBeside[]
  taken: readonly TakenLines[]
  aboveList: string | undefined
  /** What its neighbours make of its margins and lines. */
  neighbourLook: string | undefined
  mt: number
  mb: number
  floating: boolean
  hidden: boolean
  rtl: boolean
  vote: number // for the main direction: 1 right to left, -1 left to right, 0 without text
  notes: readonly string[]
  /** Notes of either kind whose marks are not drawn, as where a view hides what was deleted. */
  unseenNotes: readonly string[]
  cuts?: CutInfo | null
  tallCuts?: CutInfo | null
  cutsUnder?: CutInfo | null
  itemCuts?: CutInfo | null
  /** As the pages of the last pass asked for it. */
  entry?: Entry & { options: MeasureOptions }
}

/** A measured block in its place in the document. */
export interface Entry {
  item: FlowItem
  /** The same record as long as nothing changes the block's height. */
  measured: Measured
}

export interface MeasureOptions {
  /** How many blocks from the start. */
  most: number
  box: PageBox
  /** Whether any block that fits a page may be cut. */
  cutsBlocks: boolean
  /** Lists and blocks with footnotes too. */
  fullPages: boolean
  noteHeight: (id: string) => number
}

function textWidth(page: HTMLElement): number {
  const { paddingLeft, paddingRight } = getComputedStyle(page)
  return page.clientWidth - px(paddingLeft) - px(paddingRight)
}

export function footnotesOf(node: PmNode): string[] {
  const ids: string[] = []
  node.descendants(({ type, attrs }) => {
    if (type.name === 'noteRef' && attrs.kind !== 'endnote') ids.push(attrs.id)
  })
  return ids
}

const unseenIn = (element: Element): string[] =>
  [...element.querySelectorAll<HTMLElement>('[data-note-ref]')]
    .filter(mark => !mark.checkVisibility())
    .map(mark => mark.dataset.noteRef!)

export function read(block: Block, source: Block, neighbourLook: string | undefined): Measured {
  const { element, node, zoom } = source
  const style = getComputedStyle(element)
  const { cssFloat, direction } = style
  const hasText = /\S/.test(node.textContent)
  const unseenNotes = unseenIn(block.element)
  const taken = source.copy ? takenIn(source.copy, node, closeStrips(element, element, zoom)) : []
  const height = ownHeight(element, zoom)
  const pictures = readPictures(element, zoom)
  block.hang = pictures.length
    ? Math.max(0, lowest(standBeside([], pictures, 0, textWidth(block.view.dom))) - height)
    : 0
  return {
    block,
    height,
    pictures,
    taken,
    aboveList: block.element.dataset.aboveList,
    neighbourLook,
    mt: node.isTextblock ? cutTo64ths(px(style.marginTop)) : edgeMargin(element, 'Top'),
    mb: node.isTextblock ? cutTo64ths(px(style.marginBottom)) : edgeMargin(element, 'Bottom'),
    floating: cssFloat !== 'none',
    hidden: style.display === 'none',
    rtl: direction === 'rtl',
    vote: hasText ? (direction === 'rtl' ? 1 : -1) : 0,
    notes: footnotesOf(node).filter(id => !unseenNotes.includes(id)),
    unseenNotes,
  }
}

/**
 * Blocks that fit a page: tables between their rows, paragraphs between their lines, lists where they may, and contents
 * always, as each of their lines is a paragraph.
 */
export function mayBeCut(
  { block: { node }, notes }: Measured,
  { cutsBlocks, fullPages }: MeasureOptions,
): boolean {
  if (notes.length && !fullPages) return false
  if (node.type.name === 'table') return cutsBlocks
  if (isList(node)) return cutsBlocks && fullPages
  if (isContents(node)) return true
  // A placed picture stands on the page where its paragraph begins, so that one stays whole.
  return cutsBlocks && hasFreeLines(node) && !holdsPlaced(node)
}

const hasFreeLines = ({ type, attrs, children }: PmNode): boolean =>
  type.name === 'paragraph' &&
  !(attrs.keepLines || attrs.keepNext || attrs.dropCap) &&
  // Its words and their pages stand beside each other.
  !children.some(child => child.type.name === 'leaderTab')

/**
 * In the next column of its page, where its footnotes stand too: a paragraph between its lines, a list between its
 * items, contents between theirs. Facing margins change nothing about that.
 */
export const mayGoOn = ({ block: { node } }: Measured): boolean =>
  isList(node) || isContents(node) || hasFreeLines(node)
