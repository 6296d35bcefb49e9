// Measuring top-level blocks. A block keeps its node while nobody edits it, so each is read once; an observer tells
// of blocks that change their height by themselves: pictures that load, fields, hidden revisions, a new width.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import type { FlowItem } from '../model/flow'
import { neighbourLooks } from '../neighbours'
import { Surroundings } from './around'
import type { Block } from './cuts'
import {
  blockElements,
  COLUMN_TURN,
  hasRowsApart,
  hasSeveralWidths,
  hasTurns,
  liftTurns,
  TURN,
  zoomOf,
} from './elements'
import { entryOf } from './item'
import { type Entry, type Measured, type MeasureOptions, read } from './read'
import { Sources } from './sources'
import { isSideBySide, standUpright, standUprightFor } from './upright'

export interface MeasuredBlocks {
  items: FlowItem[]
  rtl: boolean
  unseenNotes: ReadonlySet<string>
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
  private laid: ConstructorParameters<typeof Surroundings>[3] = new WeakMap()
  private readonly sources: Sources

  constructor(
    private readonly view: EditorView,
    onResize: () => void,
  ) {
    this.sources = new Sources(view)
    this.observer = new ResizeObserver(entries => {
      const hasTurnedSideways = isSideBySide(view) && !this.wasSideBySide
      this.wasSideBySide = isSideBySide(view)
      const isAround = this.sources.standsBeside(this.sources.shownFloats())
      let changed = false
      for (const { target, borderBoxSize } of entries) {
        if (!target.isConnected) {
          this.observer.unobserve(target)
          this.nodeOf.delete(target)
        }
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
    this.sources.forgetAll()
  }

  forget(node: PmNode): void {
    this.known.delete(node)
  }

  /**
   * A picture that has loaded may reach further down beside its text, and leave the block as high as it was. Nor does the
   * height of a block beside pictures tell of the new number of a note. The answer is whether the block stands in a
   * column: if it goes on in the next one, the observer tells of no other height.
   */
  forgetAround(part: Element): boolean {
    let element: Element | null = part
    while (element && !this.nodeOf.has(element)) element = element.parentElement
    if (!element) return false
    this.known.delete(this.nodeOf.get(element)!)
    return (element as HTMLElement).dataset.placed === 'column'
  }

  /** A block that was moved keeps its node and its height, and is shown by another element. */
  private follow(element: Element, node: PmNode): void {
    if (this.nodeOf.get(element) === node) return
    if (!this.nodeOf.has(element)) this.observer.observe(element)
    this.nodeOf.set(element, node)
  }

  private hasGrown(element: Element, height: number, isAround: (block: Element) => boolean): boolean {
    const node = this.nodeOf.get(element)
    if (!node) return false
    const measured = this.known.get(node)
    if (!measured) return true // forgotten, as what it shows was drawn again
    if (measured.floating || isAround(element)) {
      // How high it stands there only the pages know: once they are shown, any other height is one of its own.
      if (this.isShowing) return false
      this.known.delete(node)
      return true
    }
    if (element.getElementsByClassName(COLUMN_TURN).length || hasSeveralWidths(element)) return false
    if (hasRowsApart(element)) return false
    // To the fraction: a row for each side of a page's end, both rounded, would seem to be a new height.
    const turns = [...element.getElementsByClassName(TURN)].map(turn => turn.getBoundingClientRect().height)
    const own = height - (turns.length && turns.reduce((sum, turn) => sum + turn) / zoomOf(this.view))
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
  private knownOf(node: PmNode, element: HTMLElement | null, look: string | undefined): Measured | undefined {
    const measured = this.known.get(node)
    if (!measured || !element) return measured
    const isSame =
      (!measured.pictures.length || measured.aboveList === element.dataset.aboveList) &&
      measured.neighbourLook === look
    return isSame ? measured : undefined
  }

  measure(options: MeasureOptions): MeasuredBlocks {
    const { view, known, sources } = this
    const { contentH } = options.box
    this.expectHeights()
    sources.open()
    const { doc } = view.state
    const { children } = doc
    const looks = neighbourLooks(doc)
    this.wasSideBySide = isSideBySide(view)
    const elements = blockElements(view)
    const count = Math.min(options.most, doc.childCount)
    const fresh: number[] = []
    const all: (Measured | undefined)[] = []
    for (let i = 0; i < count; i++) {
      all.push(this.knownOf(children[i], elements[i], looks.get(i)))
      if (elements[i] && !all[i]) fresh.push(i)
    }
    // In the next column a picture would seem to stand beside the text.
    if (sources.mayBreakLines && fresh.length) standUpright(view)
    standUprightFor(
      view,
      fresh.map(i => elements[i]!),
    )
    const zoom = fresh.length ? zoomOf(view) : 1
    const positions = fresh.length ? positionsOf(doc) : []
    const blocks = fresh.map((i): Block => {
      const block = {
        view,
        node: children[i],
        pos: positions[i],
        element: elements[i]!,
        zoom,
        contentH,
        hang: 0,
        standing: () => sources.sourceOfCuts(block),
      }
      return block
    })
    const isAround = sources.standsBeside()
    const alone = blocks.map(block => sources.standsAlone(block, isAround))
    const inPlace = blocks.map(block => sources.tableInPlace(block))
    const readFrom = blocks.map((block, i) => (alone[i] || inPlace[i] ? block : sources.aloneCopy(block)))
    const lower = liftTurns(
      view,
      readFrom.flatMap(({ element, copy }, i) => (!copy && !inPlace[i] && hasTurns(element) ? element : [])),
    )
    for (const [at, i] of fresh.entries()) {
      const node = children[i]
      all[i] = { ...read(blocks[at], readFrom[at], looks.get(i)), ...inPlace[at] }
      known.set(node, all[i]!)
    }

    const entries: Entry[] = []
    let votes = 0
    let pos = 0
    for (let i = 0; i < count; i++) {
      const node = children[i]
      const element = elements[i]
      const measured = all[i]
      if (element) this.follow(element, node)
      // A paragraph that is not drawn has no margins either, and no page can begin with it.
      if (element && measured && !(measured.hidden && node.isTextblock)) {
        votes += measured.vote
        measured.block.pos = pos
        measured.block.element = element
        entries.push(entryOf(measured, options, sources))
      }
      pos += node.nodeSize
    }
    const around = new Surroundings(view, entries, options, this.laid)
    const done = () => {
      lower()
      around.done()
      sources.close()
    }
    const unseenNotes = new Set(all.flatMap(measured => measured?.unseenNotes ?? []))
    return { items: entries.map(({ item }) => item), rtl: votes > 0, unseenNotes, around, done }
  }
}

function positionsOf(doc: PmNode): number[] {
  const positions: number[] = []
  doc.forEach((_block, pos) => {
    positions.push(pos)
  })
  return positions
}
