// From what a block is read: from itself where it stands alone, else from a copy that does.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import { placesOf } from '../../positions/objectPositions'
import { holdsPlaced, isPositioned } from '../../schema/spots'
import type { CutInfo } from '../model/cut'
import { fitIn, type TableFit } from '../model/fitted'
import type { MeasuredNote } from '../model/flow'
import { closeStrips, floatsIn, hasStrips } from './beside'
import { copyBlock, HiddenPlace, PLACED } from './copies'
import { type Block, rowCutsInColumns, rowCutsInPlace, type TableApart } from './cuts'
import { hasHeldRows, hasRowsApart, hasSeveralWidths, hasTurns, px, setFit, zoomOf } from './elements'
import { LeastWidths } from './leastWidths'
import { footnotesOf, type Measured } from './read'
import { standUpright } from './upright'

export class Sources {
  /** What the lines of other blocks run around, as the pages stand that are being laid out anew. */
  private floats: readonly Element[] = []
  private hadFloats = false
  /** Pages that ended beside pictures may have ended where the lines of the text alone do not. */
  mayBreakLines = false
  /** Where blocks are read that stand beside placed pictures; new in every pass. */
  private place: HiddenPlace
  /** By element. */
  private tables = new WeakMap<Element, TableApart & { height: number; fit?: string }>()
  private leastWidths = new LeastWidths()

  constructor(private readonly view: EditorView) {
    this.place = new HiddenPlace(view)
  }

  /** Before every pass. */
  open(): void {
    this.place = new HiddenPlace(this.view)
    const floats = this.shownFloats()
    this.hadFloats = mayFloat(this.view.state.doc)
    this.mayBreakLines = floats.length > 0 || this.floats.length > 0
    this.floats = floats
  }

  close(): void {
    this.place.clear()
  }

  /** To look for them takes a while in a long text: most have none. */
  shownFloats(): readonly Element[] {
    const { dom, state } = this.view
    return this.hadFloats || mayFloat(state.doc) ? floatsIn(dom) : []
  }

  forgetAll(): void {
    this.tables = new WeakMap()
    this.leastWidths = new LeastWidths()
  }

  /** Tells of a block whether it stands beside pictures that are not its own, so that neither are its lines. */
  standsBeside(floats: readonly Element[] = this.floats): (block: Element) => boolean {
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

  standsAlone({ node, element }: Block, isAround = this.standsBeside()): boolean {
    if (holdsPlaced(node) || element.querySelector(PLACED)) return false
    if (element.style.contain || hasSeveralWidths(element) || hasRowsApart(element)) return false
    if (hasStrips(element) || hasSeveral(element) || hasHeldRows(element)) return false
    // A text that is divided by a page's end may break its lines elsewhere, also while that is lifted.
    return !((this.mayBreakLines || node.isTextblock) && hasTurns(element)) && !isAround(element)
  }

  /** A copy that stands alone, to read from. Nothing is asked of the browser: it would lay out each copy by itself. */
  aloneCopy(block: Block): Block {
    const { view, node, pos, element, contentH, zoom } = block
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
      zoom,
      contentH,
      hang: block.hang,
      copy: { ...copy, place },
    }
  }

  /** What an edit leaves to be read of a table in columns. */
  tableInPlace(block: Block): Pick<Measured, 'height' | 'itemCuts'> | undefined {
    const { node, element } = block
    const before = hasRowsApart(element) ? this.tables.get(element) : undefined
    if (!before || footnotesOf(node).length || before.fit !== JSON.stringify(this.fitOf(block))) return
    const info = rowCutsInPlace(block, before)
    if (!info) return
    const height = info.height + before.height - before.info.height
    this.tables.set(element, { ...before, node, info, height })
    return { height, itemCuts: info }
  }

  /** Where a table goes on in the next column. */
  rowCuts(block: Block, height: number, notes: readonly MeasuredNote[]): CutInfo | null {
    standUpright(block.view)
    block.zoom = zoomOf(block.view)
    const info = rowCutsInColumns(this.aloneCopy(block), notes)
    const { node, element } = block
    if (info)
      this.tables.set(element, {
        node,
        info,
        width: element.clientWidth,
        fit: JSON.stringify(this.fitOf(block)),
        height,
      })
    return info
  }

  /** Cuts are read when they are first needed, which may be long after the height and at another zoom. */
  sourceOfCuts(block: Block, mustBeCopy = false): Block {
    standUpright(block.view)
    block.zoom = zoomOf(block.view)
    if (!mustBeCopy && this.standsAlone(block)) return block
    const source = this.aloneCopy(block)
    closeStrips(source.element, source.element, source.zoom)
    return source
  }

  fitIn(block: Block, width: number): TableFit | undefined {
    return fitIn(block.node, width, () => this.leastWidths.of(block, this.place))
  }

  fitOf(block: Block): TableFit | undefined {
    const { dataset, style } = block.element
    return dataset.placed === 'column' ? this.fitIn(block, px(style.width)) : undefined
  }
}

const mayFloat = (doc: PmNode) =>
  placesOf(doc, 'textBox').length > 0 ||
  placesOf(doc, 'image').some(({ node: { attrs } }) => isPositioned(attrs) || /left|right/.test(attrs.wrap))

/** Pictures beside its text that may face each other. */
const hasSeveral = (element: Element) =>
  element.getElementsByClassName('img-wrap-left').length +
    element.getElementsByClassName('img-wrap-right').length >
  1
