// Measuring top-level blocks. A block keeps its node while nobody edits it, so each is read once; an observer tells
// of blocks that change their height by themselves: pictures that load, fields, hidden revisions, a new width.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import type { PageBox } from '../model'
import { lowest, type PictureBeside, standBeside } from '../model/beside'
import type { CutInfo } from '../model/cut'
import { fitIn, type TableFit } from '../model/fitted'
import { type FlowItem, isList } from '../model/flow'
import type { TakenLines } from '../model/pageFlow'
import { holdsPlaced } from '../model/spots'
import { type Entry, Surroundings } from './around'
import { closeStrips, floatsIn, hasStrips, readPictures } from './beside'
import { copyBlock, HiddenPlace, PLACED, takenIn } from './copies'
import {
  type Block,
  cutsOfTall,
  itemCuts,
  ordinaryCuts,
  rowCutsInColumns,
  rowCutsInPlace,
  type TableApart,
  withoutGround,
} from './cuts'
import {
  blockElements,
  COLUMN_TURN,
  edgeMargin,
  hasHeldRows,
  hasRowsApart,
  hasSeveralWidths,
  hasTurns,
  liftTurns,
  ownHeight,
  px,
  setFit,
  TURN,
  zoomOf,
} from './elements'
import { LeastWidths } from './leastWidths'
import { isSideBySide, standUpright, standUprightFor } from './upright'

interface Measured {
  block: Block
  height: number
  pictures: readonly PictureBeside[]
  taken: readonly TakenLines[]
  aboveList: string | undefined
  mt: number
  mb: number
  floating: boolean
  hidden: boolean
  rtl: boolean
  vote: number // for the main direction: 1 right to left, -1 left to right, 0 without text
  notes: readonly string[]
  cuts?: CutInfo | null
  tallCuts?: CutInfo | null
  itemCuts?: CutInfo | null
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

export interface MeasuredBlocks {
  items: FlowItem[]
  rtl: boolean
  around: Surroundings
  /** To be called when no more cuts are asked for. */
  done: () => void
}

/** Smaller differences come from rounding. */
const SAME = 0.75

export class BlockMeasures {
  private known = new WeakMap<PmNode, Measured>()
  private readonly nodeOf = new WeakMap<Element, PmNode>()
  private readonly observer: ResizeObserver
  private wasSideBySide = false
  /** Until the frame that shows the pages of a pass is over. */
  private isShowing = false
  private frame = 0
  /** What the lines of other blocks run around, as the pages stand that are being laid out anew. */
  private floats: readonly Element[] = []
  /** Pages that ended beside pictures may have ended where the lines of the text alone do not. */
  private mayBreakLines = false
  /** Where blocks are read that stand beside placed pictures; new in every pass. */
  private place: HiddenPlace
  private laid: ConstructorParameters<typeof Surroundings>[3] = new WeakMap()
  /** By element. */
  private tables = new WeakMap<Element, TableApart & { height: number; fit?: string }>()
  private leastWidths = new LeastWidths()

  constructor(
    private readonly view: EditorView,
    onResize: () => void,
  ) {
    this.place = new HiddenPlace(view)
    this.observer = new ResizeObserver(entries => {
      const hasTurnedSideways = isSideBySide(view) && !this.wasSideBySide
      this.wasSideBySide = isSideBySide(view)
      const isAround = this.standsBeside(this.findFloats())
      let changed = false
      for (const { target, borderBoxSize } of entries) {
        if (!target.isConnected) this.observer.unobserve(target)
        // A block that is cut now stands in two columns: the browser tells of another height, and its lines are the same.
        else if (hasTurnedSideways && target.getElementsByClassName(TURN).length) continue
        else if (this.hasGrown(target, borderBoxSize[0].blockSize, isAround)) changed = true
      }
      if (changed) onResize()
    })
  }

  close(): void {
    cancelAnimationFrame(this.frame)
    this.observer.disconnect()
  }

  /** After a change of fonts, styles or page width. */
  forgetAll(): void {
    this.known = new WeakMap()
    this.laid = new WeakMap()
    this.tables = new WeakMap()
    this.leastWidths = new LeastWidths()
  }

  forget(node: PmNode): void {
    this.known.delete(node)
  }

  /**
   * A picture that has loaded may reach further down beside its text, and leave the block as high as it was. Nor does the
   * height of a block beside pictures tell of the new number of a note.
   */
  forgetAround(part: Element): void {
    let element: Element | null = part
    while (element && !this.nodeOf.has(element)) element = element.parentElement
    if (element) this.known.delete(this.nodeOf.get(element)!)
  }

  private hasGrown(element: Element, height: number, isAround: (block: Element) => boolean): boolean {
    const node = this.nodeOf.get(element)
    const measured = node && this.known.get(node)
    if (!node || !measured) return false
    if (measured.floating || isAround(element)) {
      // How high it stands there only the pages know: once they are shown, any other height is one of its own.
      if (this.isShowing) return false
      this.known.delete(node)
      return true
    }
    if (element.getElementsByClassName(COLUMN_TURN).length || hasSeveralWidths(element)) return false
    if (hasRowsApart(element)) return false
    const turns = [...element.getElementsByClassName(TURN)] as HTMLElement[]
    const own = height - turns.reduce((sum, turn) => sum + turn.offsetHeight, 0)
    if (Math.abs(own - measured.height) < SAME) return false
    this.known.delete(node)
    return true
  }

  private expectHeights(): void {
    this.isShowing = true
    cancelAnimationFrame(this.frame)
    // The observer tells of a frame's heights after all that was asked for in it.
    this.frame = requestAnimationFrame(() => {
      this.frame = requestAnimationFrame(() => {
        this.isShowing = false
      })
    })
  }

  /** Its pictures stand further from the text while a list follows. */
  private isKnown(node: PmNode, element: HTMLElement): boolean {
    const measured = this.known.get(node)
    if (!measured?.pictures.length) return measured !== undefined
    return measured.aboveList === element.dataset.aboveList
  }

  private findFloats(): Element[] {
    return floatsIn(this.view.dom)
  }

  /** Tells of a block whether it stands beside pictures that are not its own, so that neither are its lines. */
  private standsBeside(floats: readonly Element[]): (block: Element) => boolean {
    const zoom = floats.length ? zoomOf(this.view) : 1
    const boxes = floats.map(float => {
      const { top, bottom } = float.getBoundingClientRect()
      const { marginTop, marginBottom } = getComputedStyle(float)
      return { float, top: top - px(marginTop) * zoom, bottom: bottom + px(marginBottom) * zoom }
    })
    return block => {
      if (!boxes.length) return false
      const { top, bottom } = block.getBoundingClientRect()
      return boxes.some(box => box.top < bottom && box.bottom > top && !block.contains(box.float))
    }
  }

  private standsAlone({ node, element }: Block, isAround = this.standsBeside(this.floats)): boolean {
    if (holdsPlaced(node) || element.querySelector(PLACED)) return false
    if (element.style.contain || hasSeveralWidths(element) || hasRowsApart(element)) return false
    if (hasStrips(element) || hasSeveral(element) || hasHeldRows(element)) return false
    return !(this.mayBreakLines && hasTurns(element)) && !isAround(element)
  }

  /** A copy that stands alone, to read from. */
  private aloneCopy(block: Block): Block {
    const { view, node, pos, element, contentH } = block
    const { place } = this
    place.show()
    const copy = copyBlock(view, node, pos, element)
    setFit(copy.element, this.fitOf(block))
    const alone = element.ownerDocument.createElement('div')
    alone.className = 'pw-alone'
    alone.append(copy.element)
    place.root.append(alone)
    return {
      view,
      node,
      pos,
      element: copy.element,
      zoom: zoomOf(view),
      contentH,
      hang: block.hang,
      copy: { ...copy, place },
    }
  }

  measure(options: MeasureOptions): MeasuredBlocks {
    const { view, known } = this
    const { contentH } = options.box
    this.expectHeights()
    this.place = new HiddenPlace(view)
    const floats = this.findFloats()
    this.mayBreakLines = floats.length > 0 || this.floats.length > 0
    this.floats = floats
    const { doc } = view.state
    this.wasSideBySide = isSideBySide(view)
    const elements = blockElements(view)
    const count = Math.min(options.most, doc.childCount)
    const fresh: number[] = []
    for (let i = 0; i < count; i++)
      if (elements[i] && !this.isKnown(doc.child(i), elements[i]!)) fresh.push(i)
    // In the next column a picture would seem to stand beside the text.
    if (this.mayBreakLines && fresh.length) standUpright(view)
    standUprightFor(
      view,
      fresh.map(i => elements[i]!),
    )
    const zoom = fresh.length ? zoomOf(view) : 1
    const positions = fresh.length ? positionsOf(doc) : []
    const blocks = fresh.map((i): Block => {
      const block = {
        view,
        node: doc.child(i),
        pos: positions[i],
        element: elements[i]!,
        zoom,
        contentH,
        hang: 0,
        standing: () => this.sourceOfCuts(block),
      }
      return block
    })
    const isAround = this.standsBeside(floats)
    const alone = blocks.map(block => this.standsAlone(block, isAround))
    const inPlace = blocks.map(block => this.tableInPlace(block))
    const sources = blocks.map((block, i) => (alone[i] || inPlace[i] ? block : this.aloneCopy(block)))
    const lower = liftTurns(
      view,
      sources.flatMap(({ element, copy }, i) => (!copy && !inPlace[i] && hasTurns(element) ? element : [])),
    )
    for (const [at, i] of fresh.entries()) {
      const element = elements[i]!
      const node = doc.child(i)
      known.set(node, { ...read(blocks[at], sources[at]), ...inPlace[at] })
      if (!this.nodeOf.has(element)) this.observer.observe(element)
      this.nodeOf.set(element, node)
    }

    const entries: Entry[] = []
    let votes = 0
    let pos = 0
    for (let i = 0; i < count; i++) {
      const node = doc.child(i)
      const element = elements[i]
      const measured = known.get(node)
      // A paragraph that is not drawn has no margins either, and no page can begin with it.
      if (element && measured && !(measured.hidden && node.isTextblock)) {
        votes += measured.vote
        Object.assign(measured.block, { pos, element })
        const item = this.itemOf(measured, options)
        const { block } = measured
        const allowed = { mayBeCut: mayBeCut(measured, options), mayGoOn: mayGoOn(measured, options) }
        entries.push({ item, block, measured, ...allowed })
      }
      pos += node.nodeSize
    }
    const around = new Surroundings(view, entries, options.box, this.laid)
    const done = () => {
      lower()
      around.done()
      this.place.clear()
    }
    return { items: entries.map(({ item }) => item), rtl: votes > 0, around, done }
  }

  /** What an edit leaves to be read of a table in columns. */
  private tableInPlace(block: Block): Pick<Measured, 'height' | 'itemCuts'> | undefined {
    const { node, element } = block
    const before = hasRowsApart(element) ? this.tables.get(element) : undefined
    if (!before || footnotesOf(node).length || before.fit !== JSON.stringify(this.fitOf(block))) return
    const info = rowCutsInPlace(block, before)
    if (!info) return
    const height = info.height + before.height - before.info.height
    this.tables.set(element, { ...before, node, info, height })
    return { height, itemCuts: info }
  }

  /** Cuts are read when they are first needed, which may be long after the height and at another zoom. */
  private sourceOfCuts(block: Block, mustBeCopy = false): Block {
    standUpright(block.view)
    block.zoom = zoomOf(block.view)
    if (!mustBeCopy && this.standsAlone(block)) return block
    const source = this.aloneCopy(block)
    closeStrips(source.element, source.element, source.zoom)
    return source
  }

  private fitIn(block: Block, width: number): TableFit | undefined {
    return fitIn(block.node, width, () => this.leastWidths.of(block, this.place))
  }

  private fitOf(block: Block): TableFit | undefined {
    const { dataset, style } = block.element
    return dataset.placed === 'column' ? this.fitIn(block, px(style.width)) : undefined
  }

  private itemOf(measured: Measured, options: MeasureOptions): FlowItem {
    const { block, height, pictures, taken, mt, mb, floating, hidden, rtl, vote } = measured
    const { node, pos } = block
    const notes = measured.notes.map(id => ({ id, height: options.noteHeight(id) }))
    const start = lengthOf(node.attrs.indent)
    const end = lengthOf(node.attrs.indentRight)
    const ownCuts = () => {
      if (measured.cuts !== undefined) return measured.cuts
      const source = this.sourceOfCuts(block)
      measured.cuts = ordinaryCuts(source, notes)
      return measured.cuts
    }
    const columnCuts = () => {
      if (node.type.name === 'table') {
        if (measured.itemCuts === undefined) {
          standUpright(block.view)
          const info = rowCutsInColumns(this.aloneCopy(block), notes)
          const { element } = block
          if (info)
            this.tables.set(element, {
              node,
              info,
              width: element.clientWidth,
              fit: JSON.stringify(this.fitOf(block)),
              height: measured.height,
            })
          measured.itemCuts = info
        }
        return measured.itemCuts
      }
      if (!mayGoOn(measured, options)) return null
      if (!isList(node)) return withoutGround(ownCuts())
      measured.itemCuts ??= itemCuts(this.sourceOfCuts(block), notes)
      return withoutGround(measured.itemCuts)
    }
    return {
      pos,
      node,
      measured,
      height,
      hang: block.hang,
      pictures,
      taken,
      mt,
      mb,
      floating,
      hidden,
      vote,
      fitIn: width => this.fitIn(block, width),
      notes,
      baseLeft: rtl ? end : start,
      baseRight: rtl ? start : end,
      cuts: () => (mayBeCut(measured, options) ? ownCuts() : null),
      columnCuts,
      cutsOfTall: () => {
        if (measured.tallCuts !== undefined) return measured.tallCuts
        const hasPictures = node.isTextblock && block.element.querySelector('[data-node="image"]') !== null
        measured.tallCuts = cutsOfTall(this.sourceOfCuts(block, hasPictures), notes)
        return measured.tallCuts
      },
    }
  }
}

/** Pictures beside its text that may face each other. */
const hasSeveral = (element: Element) =>
  element.getElementsByClassName('img-wrap-left').length +
    element.getElementsByClassName('img-wrap-right').length >
  1

function positionsOf(doc: PmNode): number[] {
  const positions: number[] = []
  doc.forEach((_block, pos) => {
    positions.push(pos)
  })
  return positions
}

const lengthOf = (value: unknown): number => (typeof value === 'number' ? value : 0)

function textWidth(page: HTMLElement): number {
  const { paddingLeft, paddingRight } = getComputedStyle(page)
  return page.clientWidth - px(paddingLeft) - px(paddingRight)
}

function footnotesOf(node: PmNode): string[] {
  const ids: string[] = []
  node.descendants(({ type, attrs }) => {
    if (type.name === 'noteRef' && attrs.kind !== 'endnote') ids.push(attrs.id)
  })
  return ids
}

function read(block: Block, source: Block): Measured {
  const { element, node, zoom } = source
  const style = getComputedStyle(element)
  const { cssFloat, direction } = style
  const hasText = /\S/.test(node.textContent)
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
    mt: node.isTextblock ? px(style.marginTop) : edgeMargin(element, 'Top'),
    mb: node.isTextblock ? px(style.marginBottom) : edgeMargin(element, 'Bottom'),
    floating: cssFloat !== 'none',
    hidden: style.display === 'none',
    rtl: direction === 'rtl',
    vote: hasText ? (direction === 'rtl' ? 1 : -1) : 0,
    notes: footnotesOf(node),
  }
}

/** Blocks that fit a page: tables between their rows, paragraphs between their lines, and lists where they may. */
function mayBeCut({ block: { node }, notes }: Measured, { cutsBlocks, fullPages }: MeasureOptions): boolean {
  const { type, attrs } = node
  if (notes.length && !fullPages) return false
  if (type.name === 'table') return cutsBlocks
  if (isList(node)) return cutsBlocks && fullPages
  // A placed picture stands on the page where its paragraph begins, so that one stays whole.
  const isWhole = attrs.keepLines || attrs.keepNext || attrs.dropCap || holdsPlaced(node)
  return type.name === 'paragraph' && cutsBlocks && !isWhole
}

/**
 * In the next column of its page, where its footnotes stand too: a paragraph between its lines, a list between its
 * items. Facing margins change nothing about that.
 */
const mayGoOn = (measured: Measured, options: MeasureOptions): boolean =>
  measured.block.node.type.name !== 'table' &&
  mayBeCut(measured, { ...options, cutsBlocks: true, fullPages: true })
