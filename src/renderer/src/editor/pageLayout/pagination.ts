// Pagination: decides when pages are laid out anew, shows them, and tells everyone which page a position is on.
import { type Editor, Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey } from '@tiptap/pm/state'
import { type Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { isComposing } from '../input'
import { REDRAWN } from '../insert/liveView'
import type { PageOracle } from '../positions'
import { moveDecorations, sparseSet } from '../positions'
import { placesOf } from '../positions/places'
import { cleanNotes, collectNotes } from '../references'
import { watchColumnText } from './columnText'
import type { PageContributor, Pass } from './contributor'
import { turnKeys } from './cutKeys'
import { buildDecorations, type DrawnTurn } from './draw/decorations'
import { measureLetterhead } from './draw/letterhead'
import { nodeLook } from './draw/looks'
import { watchEmptyPage } from './emptyPage'
import { BlockMeasures } from './measure/blocks'
import { forgetNoteHeights, measureNotes } from './measure/notes'
import { restoreColumns } from './measure/upright'
import { cleanColumns, type DocLayout, effectiveLayout, pageBox } from './model'
import type { FlowOptions } from './model/flow'
import { letterhead } from './model/letterhead'
import { type PageFlow, type PlacedBlock, pageFinder } from './model/pageFlow'
import { KeptPages, layOutPages } from './pages'
import { placedBoxes } from './parts/placed'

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

declare module '@tiptap/core' {
  interface Storage {
    pagination: PaginationStorage
  }
}

const DELAY = 30 // ms after the first change of a burst
/** Passes in a row over one state of the document: blocks change height when they move to another column. */
const MOST_SETTLES = 4

/** A long document shows its first blocks as pages before the browser lays out the rest. */
const FIRST_BLOCKS = 60
const LONG = 200 // blocks
const UNSEEN = 250 // ms: a window that nobody sees draws no frames

interface ShownPages {
  set: DecorationSet
  isOpening: boolean // only the first blocks are on screen
}

const key = new PluginKey<ShownPages>('pagination')

export const Pagination = Extension.create<PaginationOptions, PaginationStorage>({
  name: 'pagination',
  addOptions: () => ({
    getLayout: () => {
      throw new Error('getLayout is required')
    },
    onChange: () => undefined,
    contributors: [],
  }),
  addStorage: () => ({
    paused: false,
    pages: 1,
    pageByPos: new Map(),
    pageAt: () => 1,
    printed: () => null,
    refresh: () => undefined,
    measure: () => undefined,
  }),
  addProseMirrorPlugins() {
    const { editor, options, storage } = this
    return [
      new Plugin<ShownPages>({
        key,
        state: {
          init: () => ({ set: DecorationSet.empty, isOpening: true }),
          apply: (tr, shown) => {
            const change: Partial<ShownPages> | undefined = tr.getMeta(key)
            if (change) return { ...shown, ...change }
            if (!tr.docChanged) return shown
            // From the start, so that the first layout of the text is a small one.
            const isNew = shown.isOpening && shown.set === DecorationSet.empty
            const set = isNew ? DecorationSet.create(tr.doc, waiting(tr.doc)) : moveDecorations(shown.set, tr)
            return { ...shown, set }
          },
        },
        props: {
          decorations: state => sparseSet(key.getState(state)!.set),
          handleKeyDown: turnKeys,
        },
        view: view => {
          const paginator = new Paginator(editor, view, options, storage)
          return {
            update: (_view, previous) => paginator.update(previous),
            destroy: () => paginator.close(),
          }
        },
      }),
      new Plugin({ view: view => ({ destroy: watchEmptyPage(view) }) }),
      new Plugin({ view: watchColumnText }),
    ]
  },
})

function waiting(doc: PmNode): Decoration[] {
  const decorations: Decoration[] = []
  if (doc.childCount <= LONG) return decorations
  doc.forEach((block, pos, i) => {
    if (i >= FIRST_BLOCKS) decorations.push(nodeLook(pos, pos + block.nodeSize, { class: 'pw-waiting' }))
  })
  return decorations
}

/** What the pages of one editor are worked out from, and when. */
class Paginator {
  private timer: ReturnType<typeof setTimeout> | undefined
  private isDue = false
  private frame = 0
  private firstPages: 'drawn' | 'seen' | undefined
  private settles = 0
  private isRefreshed = true
  private isBehind = false // what shows page numbers was drawn with a changed text and the pages from before
  private labels = ''
  private laidOut: DocLayout | undefined
  private look = '' // everything outside the document that changes heights
  private columns = new Map<PmNode, number>() // width of each block that stands in a column
  private drawnTurns: { element: HTMLElement; key: string }[] = []
  private readonly blocks: BlockMeasures
  private kept = new KeptPages()
  private readonly onLoad = ({ target }: Event) => {
    this.blocks.forgetAround(target as Element)
    this.ask(DELAY)
  }
  private readonly onRedrawn = ({ target }: Event) => this.blocks.forgetAround(target as Element)
  private readonly onFonts = (event: Event) => {
    const { fontfaces } = event as FontFaceSetLoadEvent
    // The interface's own type shows in no text of the document.
    if (fontfaces.every(({ family }) => /^"?Interface"?$/.test(family))) return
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
    this.blocks = new BlockMeasures(view, () => this.settle())
    storage.refresh = () => {
      this.isRefreshed = true
      this.startAnew()
      this.ask(0)
    }
    storage.measure = () => this.runNow()
    storage.printed = page => {
      const { laidOut } = this
      const shown = letterhead()
      const isShown = laidOut && (shown?.has(laidOut, 'header') || shown?.has(laidOut, 'footer'))
      return isShown ? shown!.numberOn(laidOut, page) : null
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
    const hasLostPages = this.shown().set.find().length < (key.getState(before)?.set.find().length ?? 0)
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
    if (this.settles++ < MOST_SETTLES) this.ask(0)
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
      if (set !== DecorationSet.empty || isOpening) this.show({ set: DecorationSet.empty, isOpening: false })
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
    this.publish(pass.flow)
    for (let i = 0; this.draw(pass) && i < MOST_SETTLES && this.isUnsettled(pass); i++) {
      pass = this.layOut()
      this.publish(pass.flow)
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
    return key.getState(this.view.state)!
  }

  /** Nobody is told of these pages: how many there are is not known yet. */
  private showFirstPages(): void {
    this.firstPages = 'drawn'
    const { doc } = this.view.state
    const { decorations } = buildDecorations(this.layOut(FIRST_BLOCKS), this.options.contributors)
    this.show({ set: DecorationSet.create(doc, [...decorations, ...waiting(doc)]) })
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
    measureLetterhead(view, pageBox(effectiveLayout(settings)), this.storage.pageAt)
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
    const { mirrorMargins } = layout
    const { items, rtl, around, done } = blocks.measure({
      most,
      box,
      cutsBlocks: !mirrorMargins,
      fullPages: layout.fullPages === true,
      noteHeight,
    })
    const endnotes = most < doc.childCount ? [] : notes.filter(({ kind }) => kind === 'endnote')
    let flow: PageFlow
    try {
      const options: FlowOptions = {
        contentH: box.contentH,
        textW: box.textW,
        rtl,
        lastColumns: cleanColumns(layout.columns),
        marginTop: box.top,
        marginLeft: box.left,
        firstTop: letterhead()?.firstTop(layout, box.top),
        pictures: {
          boxes: placedBoxes(view, box),
          lay: start => around.lay(start),
          rest: (item, from) => around.rest(item, from),
          inColumn: (item, column, from) => around.inColumn(item, column, from),
        },
        shift: page => (mirrorMargins && page % 2 === 0 ? box.right - box.left : 0),
        longNotes,
        noteLines,
        endnotes: endnotes.map(({ id }) => ({ id, height: noteHeight(id) })),
      }
      flow = layOutPages(items, options, this.kept)
    } finally {
      done()
      restoreColumns(view)
    }
    const pageAt = pageFinder(flow.pageByPos)
    return { view, editor, layout, box, flow, pageAt }
  }

  private publish({ pageByPos, pages }: PageFlow): void {
    Object.assign(this.storage, { pageByPos, pages, pageAt: pageFinder(pageByPos) })
  }

  /** Shows the pages; false when they stand there already. */
  private draw(pass: Pass): boolean {
    const { decorations, drawnTurns } = buildDecorations(pass, this.options.contributors)
    const isNew = !isSame(this.shown().set.find(), decorations)
    if (isNew) this.show({ set: DecorationSet.create(this.view.state.doc, decorations) })
    this.placeDrawnTurns(drawnTurns)
    return isNew
  }

  private show(change: Partial<ShownPages>): void {
    const { view } = this
    this.isBehind = false
    view.dispatch(view.state.tr.setMeta(key, change).setMeta('addToHistory', false))
  }

  private isUnsettled(pass: Pass): boolean {
    const hasNewWidths = this.hasNewWidths(pass.flow)
    return this.hasNewLabels(pass) || hasNewWidths
  }

  /** Footnotes that count anew on every page: a longer number may take another line. */
  private hasNewLabels({ view, layout, pageAt }: Pass): boolean {
    const settings = cleanNotes(layout.notes)
    if (settings.footRestart !== 'page') return false
    const labels = collectNotes(view.state.doc, settings, pageAt)
      .map(({ label }) => label)
      .join()
    const isNew = labels !== this.labels
    this.labels = labels
    return isNew
  }

  /** Blocks that came into a column of another width have another height there. */
  private hasNewWidths({ placed }: PageFlow): boolean {
    const { doc } = this.view.state
    // By block, not by position: a letter typed above a long index moves all of its rows and changes none.
    const byPos = new Map(placed.map(({ pos, maxWidth }: PlacedBlock) => [pos, maxWidth]))
    const widths = new Map<PmNode, number>()
    let changed = false
    if (!byPos.size && !this.columns.size) return false
    doc.forEach((block, pos) => {
      const width = byPos.get(pos)
      if (width) widths.set(block, width)
    })
    for (const block of doc.children) {
      if (widths.get(block) === this.columns.get(block)) continue
      this.blocks.forget(block)
      changed = true
    }
    this.columns = widths
    return changed
  }

  /** Such a node wipes what stands in it whenever it draws itself anew, so this is looked at in every pass. */
  private placeDrawnTurns(turns: readonly DrawnTurn[]): void {
    const isPlaced =
      turns.length === this.drawnTurns.length &&
      turns.every(({ key }, i) => this.drawnTurns[i].key === key && this.drawnTurns[i].element.isConnected)
    if (isPlaced) return
    for (const { element } of this.drawnTurns) {
      for (let line = element.nextElementSibling; line instanceof HTMLElement; line = line.nextElementSibling)
        line.style.translate = ''
      element.remove()
    }
    const lines = turns.map(({ pos, line }) => {
      const dom = this.view.nodeDOM(pos)
      return dom instanceof HTMLElement ? (dom.children[line] ?? null) : null
    })
    this.drawnTurns = turns.map(({ key, draw, left }, i) => {
      const element = draw()
      for (let line = lines[i]; line instanceof HTMLElement; line = line.nextElementSibling)
        line.style.translate = left ? `${left}px` : ''
      lines[i]?.before(element)
      return { element, key }
    })
  }
}

/** Takes in what the browser has typed and the editor has not read yet: drawing pages would wipe it. */
function readPage(view: EditorView): void {
  const { domObserver } = view as unknown as { domObserver?: { flush?: () => void } }
  domObserver?.flush?.()
}

/** The style sheets that a document writes for itself, and the classes that say how it is viewed. */
function styleOf({ dom }: EditorView): string[] {
  const sheets = [...dom.ownerDocument.querySelectorAll('style')].map(({ textContent }) => textContent ?? '')
  const classes: string[] = []
  for (let at: Element | null = dom; at; at = at.parentElement)
    classes.push(
      [...at.classList]
        .filter(name => !/^ProseMirror-focused$|^pages-across$|^ink-selecting$|cursor/.test(name))
        .join(' '),
    )
  return [...sheets, ...classes]
}

const nameOf = ({ from, to, spec }: Decoration) => `${from},${to},${spec.key}`

function isSame(shown: readonly Decoration[], next: readonly Decoration[]): boolean {
  if (shown.length !== next.length) return false
  const names = new Set(shown.map(nameOf))
  return next.every(decoration => names.has(nameOf(decoration)))
}
