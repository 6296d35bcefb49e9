// One page or column as it is laid out in a hidden place: what stands around its text, and how each block stands there.
import type { EditorView } from '@tiptap/pm/view'
import type { PageBox } from '../model'
import type { CutInfo } from '../model/cut'
import { isList, type TextStart } from '../model/flow'
import { nearest64th } from '../model/lengths'
import type { TakenLines } from '../model/pageFlow'
import { closeStrips, hasPicturesBeside, roomsBeside, tableAside } from './beside'
import { HiddenPlace, takenIn } from './copies'
import type { Block } from './cuts'
import { edgeMargin, zoomOf } from './elements'
import { floatsOf } from './floats'
import { insetOf, standInColumn, standsInColumn } from './inColumn'
import { lowerItems } from './markers'
import type { Entry } from './read'

export interface Spot {
  entry: Entry
  block: Block
  gap: number
  height: number
  end: number
  hang: number
  inset?: readonly [number, number]
  taken: readonly TakenLines[]
  isUnder: boolean
  cuts?: CutInfo | null
  tallCuts?: CutInfo | null
  itemCuts?: CutInfo | null
}

const BAND = 10 // px above the text, so that no margin reaches through

/** The text from `start` on. */
export class PageText {
  readonly place: HiddenPlace
  private readonly root: HTMLElement
  /** In place of the text above. */
  private readonly above: HTMLElement
  private zoom = 1
  private top = 0

  constructor(
    private readonly view: EditorView,
    private readonly box: PageBox,
    private readonly start: TextStart,
  ) {
    this.place = new HiddenPlace(view)
    this.root = this.place.root
    const { room } = start
    this.make('pw-band', BAND)
    const atTop = this.makeWidget()
    atTop.style.height = ''
    if (!this.inText && !room.after)
      atTop.append(...floatsOf(room.stretches, box.textW, box.left, box.right, 'above'))
    this.above = this.makeAbove()
    if (room.after && !room.after.underFloats) this.makeFloats()
  }

  /** Measured from further down its page, as after columns, text has the floats above it, not in it. */
  private get inText(): readonly [number, number] | undefined {
    return this.start.from === undefined ? undefined : this.start.room.inset
  }

  private make(className: string, height: number): HTMLElement {
    const element = this.root.ownerDocument.createElement('div')
    element.className = className
    element.style.height = `${height}px`
    this.root.append(element)
    return element
  }

  /** As wide as the paper. */
  private makeWidget(): HTMLElement {
    const widget = this.make('page-widget', 0)
    widget.style.margin = `0 ${-this.box.right}px 0 ${-this.box.left}px`
    return widget
  }

  private makeAbove(): HTMLElement {
    const { from, y, gap, margin, boxes, column, room, item } = this.start
    const under = column || room.after?.underFloats ? undefined : room.after
    const isFlat = !item.height && margin !== undefined
    // Where the margins above and below meet, also through floats and blocks without height, the browser finds the gap.
    const isMet = under || boxes?.length || isFlat || gap === Math.max(margin ?? Number.NaN, item.mt)
    const above = this.make('pw-above', Math.max(0.01, isMet ? y : y + gap)) // of height 0, they would reach through it
    const below = under ? under.height - y : isMet ? margin : from === undefined ? -item.mt : 0
    above.style.marginBottom = `${below}px`
    return above
  }

  private makeFloats(): void {
    const { stretches, after } = this.start.room
    const { textW, left, right } = this.box
    const which = after?.underFloats ? 'underFloats' : 'between'
    this.makeWidget().append(...floatsOf(stretches, textW, left, right, which))
  }

  /** Once the place is shown. */
  findTop(): void {
    this.zoom = zoomOf(this.view)
    this.top = this.root.getBoundingClientRect().top + BAND * this.zoom
  }

  add(block: Block, { item }: Entry, isFirst: boolean): void {
    const { from, column, room } = this.start
    const goesOn = isFirst && from !== undefined
    if (goesOn) {
      block.element.style.marginTop = '0'
      if (this.inText) this.addFloatsTo(block.element, this.inText)
    }
    if (column) standInColumn(block.element, item, column, this.box.textW)
    if (room.after?.underFloats && item.pos === room.after.pos) this.makeFloats()
    this.root.append(block.element)
    // An item that begins a column has its margin above that.
    if (goesOn && !item.node.isTextblock)
      this.above.style.marginBottom = `${-edgeMargin(block.element, 'Top')}px`
  }

  /**
   * Where pictures beside the text stand among the floats of placed ones, the browser may find other room for lines when it
   * lays them out a second time. On its page text has been through that.
   */
  settle(): void {
    if (!this.start.room.stretches.length || !hasPicturesBeside(this.root)) return
    this.root.style.display = 'none'
    void this.root.offsetHeight
    this.root.style.display = ''
  }

  private addFloatsTo(element: HTMLElement, [before, after]: readonly [number, number]): void {
    const floats = this.root.ownerDocument.createElement('span')
    floats.className = 'pw-floats'
    floats.append(...floatsOf(this.start.room.stretches, this.box.textW, -before, -after, 'inText'))
    element.prepend(floats)
    // A picture that stands alone there keeps its margin, as it does under the page's end.
    if (element.querySelector('.img-wrap-block')) element.style.paddingTop = '0.02px'
  }

  /** How a block stands, below what ends at `bottom`. */
  spotOf(block: Block, entry: Entry, bottom: number, isFirst: boolean): Spot {
    const { zoom, root, box: pageBox } = this
    const { column, from } = this.start
    const { element } = block
    const { item } = entry
    const isUnder = column !== undefined && !standsInColumn(element, item, column, pageBox.left, zoom)
    if (isUnder) element.style.clear = 'both'
    const strips = closeStrips(element, column ? element : root, zoom)
    const lowered = isList(item.node) ? lowerItems(element, root, zoom) : []
    const aside = item.node.type.name === 'table' ? tableAside(element, root, zoom) : []
    const taken = takenIn(block.copy!, item.node, [...strips, ...lowered, ...aside])
    const box = element.getBoundingClientRect()
    const height = nearest64th(box.height / zoom)
    const at = nearest64th((box.top - this.top) / zoom)
    const hang = Math.max(0, ...roomsBeside(element, zoom).map(room => room.bottom - box.bottom)) / zoom
    block.hang = hang
    const inset = isFirst && from !== undefined ? insetOf(block, pageBox, zoom) : undefined
    return { entry, block, gap: at - bottom, height, end: at + height, hang, inset, taken, isUnder }
  }
}
