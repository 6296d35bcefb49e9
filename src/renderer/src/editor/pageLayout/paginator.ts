// Decides when pages are laid out anew, shows them, and tells everyone which page a position is on.
import type { Editor } from '@tiptap/core'
import type { EditorState } from '@tiptap/pm/state'
import { DecorationSet, type EditorView } from '@tiptap/pm/view'
import { isComposing } from '../input'
import { REDRAWN } from '../insert/liveView'
import type { PageOracle } from '../positions'
import { placesOf } from '../positions/objectPositions'
import { cleanNotes, collectNotes, type NoteEntry } from '../references'
import type { PageContributor, Pass } from './contributor'
import { sideMargins } from './draw/bands'
import { buildDecorations } from './draw/decorations'
import { DrawnTurns } from './draw/drawnTurns'
import { measureLetterhead } from './draw/letterhead'
import { topBlocks } from './draw/topBlocks'
import { BlockMeasures } from './measure/blocks'
import { forgetNoteHeights, measureNotes } from './measure/notes'
import { readPage, styleOf } from './measure/screen'
import { restoreColumns } from './measure/upright'
import { cleanColumns, type DocLayout, effectiveLayout, pageBox } from './model'
import { bareNumberText } from './model/bands'
import type { FlowOptions } from './model/flow'
import { letterhead } from './model/letterhead'
import { type PageFlow, pageFinder } from './model/pageFlow'
import { KeptPages, layOutPages } from './pages'
import { placedBoxes } from './parts/placed'
import { FIRST_BLOCKS, LONG, type ShownPages, shownPages, withDecorations } from './shownPages'
import { Unsettled } from './unsettled'

export interface PaginationOptions {
  getLayout: () => DocLayout
  /** After every pass, also in a view without pages. */
  onChange: () => void
  contributors: readonly PageContributor[]
}

export interface PaginationStorage extends PageOracle {
  /** Set by the screen in views that show no pages; call `refresh` after a change. */
  paused: boolean
}

const DELAY = 30 // ms after the first change of a burst
/** Passes in a row over one state of the document: blocks change height when they move to another column. */
const MOST_SETTLES = 4
const UNSEEN = 250 // ms: a window that nobody sees draws no frames

/** What the pages of one editor are worked out from, and when. */
export class Paginator {
  private timer: ReturnType<typeof setTimeout> | undefined
  private isDue = false
  private frame = 0
  private firstPages: 'drawn' | 'seen' | undefined
  private settles = 0
  private isRefreshed = true
  private isBehind = false // what shows page numbers was drawn with a changed text and the pages from before
  private laidOut: DocLayout | undefined
  private look = '' // everything outside the document that changes heights
  private unsettled: Unsettled
  private readonly drawnTurns: DrawnTurns
  private readonly blocks: BlockMeasures
  private kept = new KeptPages()
  private readonly onLoad = ({ target }: Event) => {
    this.blocks.forgetAround(target as Element)
    this.ask(DELAY)
  }
  private readonly onRedrawn = ({ target }: Event) => {
    if (this.blocks.forgetAround(target as Element)) this.settle()
  }
  private readonly onFonts = (event: Event) => {
    const { fontfaces } = event as FontFaceSetLoadEvent
    // The interface's own type shows in no text of the document.
    if (fontfaces.every(({ family }) => /^"?Interface"?$/.test(family))) return
    letterhead()?.heights.clear()
    this.forget()
    this.startAnew()
    this.ask(DELAY)
  }

  constructor(
    private readonly editor: Editor,
    private readonly view: EditorView,
    private readonly options: PaginationOptions,
    private readonly storage: PaginationStorage,
  ) {
    this.drawnTurns = new DrawnTurns(view)
    this.blocks = new BlockMeasures(view, () => this.settle())
    this.unsettled = new Unsettled(this.blocks)
    storage.refresh = () => {
      this.isRefreshed = true
      this.startAnew()
      this.ask(0)
    }
    storage.measure = () => this.runNow()
    storage.printed = page => {
      const layout = this.laidOut
      if (!layout) return null
      return letterhead()?.shownNumber(layout, page) ?? bareNumberText(layout, storage.numbered(page).number)
    }
    view.dom.addEventListener('load', this.onLoad, true)
    view.dom.addEventListener(REDRAWN, this.onRedrawn)
    view.dom.ownerDocument.fonts?.addEventListener('loadingdone', this.onFonts)
    this.ask(0)
  }

  close(): void {
    clearTimeout(this.timer)
    cancelAnimationFrame(this.frame)
    this.blocks.close()
    this.view.dom.removeEventListener('load', this.onLoad, true)
    this.view.dom.removeEventListener(REDRAWN, this.onRedrawn)
    this.view.dom.ownerDocument.fonts?.removeEventListener('loadingdone', this.onFonts)
  }

  update(before: EditorState): void {
    const { doc } = this.view.state
    if (doc === before.doc) return
    this.isBehind = true
    this.startAnew()
    // Ends of pages go with what is replaced around them, such as the rows of a table that is sorted.
    const hasLostPages =
      this.shown().set.find().length < (shownPages.getState(before)?.set.find().length ?? 0)
    const hasMoved = doc.childCount !== before.doc.childCount || hasLostPages
    if (hasMoved && !this.shown().isOpening) this.askNow()
    else this.ask(hasMoved ? 0 : DELAY)
  }

  /** A new block moves all that follow. Drawing that takes long, so it is done once: together with the new pages. */
  private askNow(): void {
    if (this.isDue) return
    this.isDue = true
    queueMicrotask(() => {
      if (this.isDue) this.runNow()
    })
  }

  private runNow(): void {
    this.isDue = false
    clearTimeout(this.timer)
    this.timer = undefined
    this.run()
  }

  private startAnew(): void {
    this.settles = 0
  }

  /** Blocks have another height than before. */
  private settle(): void {
    if (this.timer === undefined && this.settles++ < MOST_SETTLES) this.ask(0)
  }

  /** One pass at most is waiting, so a burst of changes is one pass. */
  private ask(delay: number): void {
    if (this.timer !== undefined || this.view.isDestroyed) return
    this.timer = setTimeout(() => {
      this.timer = undefined
      this.run()
    }, delay)
  }

  private run(): void {
    const { view, storage, options } = this
    if (view.isDestroyed) return
    if (isComposing(view)) {
      this.ask(DELAY)
      return
    }
    if (storage.paused) {
      const { set, isOpening } = this.shown()
      if (set !== DecorationSet.empty || isOpening) {
        this.show({ set: DecorationSet.empty, isOpening: false })
        this.unsettled = new Unsettled(this.blocks) // no block stands in a column any more
      }
      this.drawnTurns.place([])
      options.onChange()
      return
    }
    if (this.shown().isOpening) {
      if (view.state.doc.childCount > LONG && this.firstPages !== 'seen') {
        if (!this.firstPages) this.showFirstPages()
        return
      }
      this.show({ set: DecorationSet.empty, isOpening: false })
    }
    readPage(view)
    let pass = this.layOut()
    this.publish(pass)
    for (let i = 0; this.draw(pass) && i < MOST_SETTLES && this.unsettled.isUnsettled(pass); i++) {
      pass = this.layOut()
      this.publish(pass)
    }
    if (this.isBehind) this.show({})
    cancelAnimationFrame(this.frame)
    this.frame = requestAnimationFrame(() => {
      if (view.isDestroyed) return
      for (const { afterwards } of options.contributors) afterwards?.(pass)
    })
    options.onChange()
  }

  private shown(): ShownPages {
    return shownPages.getState(this.view.state)!
  }

  /** Nobody is told of these pages: how many there are is not known yet. */
  private showFirstPages(): void {
    this.firstPages = 'drawn'
    const { doc } = this.view.state
    const { decorations } = buildDecorations(this.layOut(FIRST_BLOCKS), this.options.contributors)
    this.show({ set: DecorationSet.create(doc, decorations) })
    const goOn = () => {
      if (this.firstPages === 'seen') return
      this.firstPages = 'seen'
      this.ask(0)
    }
    requestAnimationFrame(goOn)
    setTimeout(goOn, UNSEEN)
  }

  private forget(): void {
    this.blocks.forgetAll()
    forgetNoteHeights()
  }

  private layOut(most = Number.POSITIVE_INFINITY): Pass {
    const { view, blocks, editor } = this
    const settings = this.options.getLayout()
    if (this.isRefreshed) letterhead()?.heights.clear() // its lines follow the document's styles too
    measureLetterhead(view, settings, pageBox(effectiveLayout(settings)), this.storage)
    const layout = effectiveLayout(settings)
    this.laidOut = layout
    const box = pageBox(layout)
    for (const { before } of this.options.contributors) before?.(view, layout)
    if (this.isRefreshed) {
      this.isRefreshed = false
      this.kept = new KeptPages()
      const look = JSON.stringify([
        box,
        layout.columns,
        layout.mirrorMargins,
        layout.hyphenation,
        styleOf(view),
      ])
      if (look !== this.look) this.forget()
      this.look = look
    }

    const { doc } = view.state
    const notes = placesOf(doc, 'noteRef').length
      ? collectNotes(doc, cleanNotes(layout.notes), this.storage.pageAt)
      : []
    const { noteHeight, longNotes, noteLines } = measureNotes(view, notes, box)
    const { mirrorMargins, fullPages = false } = layout
    const { items, rtl, unseenNotes, around, done } = blocks.measure({
      most,
      box,
      cutsBlocks: fullPages || !mirrorMargins,
      fullPages,
      noteHeight,
    })
    const isAtEnd = ({ id, kind }: NoteEntry) => kind === 'endnote' && !unseenNotes.has(id)
    const endnotes = most < doc.childCount ? [] : notes.filter(isAtEnd)
    let flow: PageFlow
    try {
      const options: FlowOptions = {
        contentH: box.contentH,
        textW: box.textW,
        rtl,
        lastColumns: cleanColumns(layout.columns),
        marginTop: box.top,
        marginLeft: box.left,
        marginRight: box.right,
        firstTop: letterhead()?.firstTop(layout, box.top),
        spaceAtTops: layout.spaceAtTops,
        pictures: {
          boxes: placedBoxes(view, box),
          lay: start => around.lay(start),
          rest: (item, from) => around.rest(item, from),
          inColumn: (item, column, from) => around.inColumn(item, column, from),
        },
        shift: number => sideMargins(layout, box, number)[0] - box.left,
        longNotes,
        noteLines,
        endnotes: endnotes.map(({ id, pos }) => ({ id, pos, height: noteHeight(id) })),
      }
      flow = layOutPages(items, options, this.kept)
    } finally {
      done()
      restoreColumns(view)
    }
    const numbered = (page: number) => flow.numbers[page - 1]
    return {
      ...{ view, editor, layout, box, flow, numbered },
      marginsOf: page => sideMargins(layout, box, numbered(page).number),
      pageAt: pageFinder(flow.pageByPos),
      blockAt: topBlocks(doc),
    }
  }

  private publish({ flow: { pageByPos, pages }, pageAt, numbered }: Pass): void {
    Object.assign(this.storage, { pageByPos, pages, pageAt, numbered })
  }

  /** Shows the pages; false when they stand there already. */
  private draw(pass: Pass): boolean {
    const { decorations, drawnTurns } = buildDecorations(pass, this.options.contributors)
    const { set } = this.shown()
    const next = withDecorations(set, this.view.state.doc, decorations)
    if (next !== set) this.show({ set: next })
    this.drawnTurns.place(drawnTurns)
    return next !== set
  }

  private show(change: Partial<ShownPages>): void {
    const { view } = this
    this.isBehind = false
    view.dispatch(view.state.tr.setMeta(shownPages, change).setMeta('addToHistory', false))
  }
}
