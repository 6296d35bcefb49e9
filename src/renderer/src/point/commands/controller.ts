// The editor of one deck. Every read is live: two operations in one event see each other's effect.

import type { Editor } from '@tiptap/core'
import type * as Y from 'yjs'
import type { Session } from '../../../../bridge'
import type { DocStore } from '../../lib/docStore'
import { LatelyWritten } from '../../lib/latelyWritten'
import { CHANGED_SINCE } from '../../lib/undo'
import type { Dialogs } from '../../ui'
import type { DocumentFile } from '../../ui/documentFile'
import { besideCaption, fillingOf, inked } from '../designs'
import type { DeckSeed } from '../files'
import {
  asideOf,
  Deck,
  type DeckTheme,
  MASTER_ID,
  type NewElement,
  onStage,
  placeLeft,
  type SlideData,
  type SlideElement,
  textKind,
} from '../model'
import { withWordsHeight } from '../stage/boxHeight'
import { stageOf } from '../stage/size'
import { vacantBoxes } from '../structure'
import { changeAll, deckDir, windowDir } from '../text'
import { type ChangeMarks, changedSlides, marksKey, readMarks, storeMarks } from './changeMarks'
import type { PointCommands } from './contract'
import type { DialogEntry, DialogFamily, Lists, Slice, SliceEvents } from './lists'
import { offerDeleted, type Standing, standingOf } from './orphaned'
import { CANVAS_VIEWS, type EditorState, firstState } from './state'

type Unplaced = Omit<NewElement, 'x'> & Partial<Pick<NewElement, 'x'>>

const NO_ARTWORK: readonly SlideElement[] = []

function usualLayout(slides: readonly SlideData[]): string | undefined {
  const counts = new Map<string, number>()
  for (const { fileLayout } of slides)
    if (fileLayout) counts.set(fileLayout, (counts.get(fileLayout) ?? 0) + 1)
  return [...counts].sort(([, a], [, b]) => b - a)[0]?.[0]
}

/** What the screen around the editor does for it. */
export interface Host {
  session: Session
  store: DocStore
  docId: string
  seed?: DeckSeed
  /** The origin of the changes that come from the server. */
  remote: unknown
  dialogs: Dialogs
  toast: (text: string) => void
  file: DocumentFile
  title: () => string
  isOnline: () => boolean
  /** Starts a new exchange with the server. */
  resync: () => void
  /** Keeps the title and a running recording, and waits until every edit is stored; false when the person stays. */
  mayLeave: () => Promise<boolean>
  onOpen: (id: string, seed?: DeckSeed) => void
  onClose: () => void
}

export class Controller {
  readonly deck: Deck
  readonly cmd: PointCommands
  /** The editing canvas, while a view shows it. */
  canvas: HTMLElement | null = null
  #state: EditorState
  #typing: Editor | null = null
  #version = 0
  #slides: readonly SlideData[] | null = null
  /** The order of the slides before a change. */
  #order: readonly string[]
  /** The Slide Master on the design of a file, and what it was made of. */
  #onDesign: { of: readonly unknown[]; slide: SlideData } | undefined
  /** As it was before another device's change. */
  #before: { change: Y.Transaction; standing: Standing | null } | null = null
  readonly #written = new LatelyWritten()
  /** Tells by its clock whether this user has written something lately. */
  readonly isRecent = this.#written.has
  readonly #marksKey: string
  readonly #slices = new Map<Slice, SliceEvents>()
  readonly #listeners = new Set<() => void>()
  readonly #unobserve: () => void

  constructor(
    ydoc: Y.Doc,
    readonly host: Host,
    readonly lists: Lists,
  ) {
    this.deck = new Deck(ydoc)
    this.deck.onSkipped = () => host.toast(CHANGED_SINCE)
    this.#marksKey = marksKey(host.session.user.id, host.docId)
    this.#order = this.deck.ids()
    this.#state = firstState(this.#order[0] ?? '', windowDir, readMarks(this.#marksKey))
    this.#unobserve = this.deck.observe(this.#onDeckChange)
    ydoc.on('beforeTransaction', this.#forgetSlides)
    ydoc.on('afterTransaction', this.#offerDeleted)
    ydoc.on('afterTransaction', this.#markRemoteChanges)
    this.cmd = lists.commands(this)
    for (const slice of lists.slices) this.slice(slice)
  }

  /** False when the person stays for the work of a tool. */
  async beforeLeaving(): Promise<boolean> {
    for (const slice of this.#slices.values()) if ((await slice.mayLeave?.()) === false) return false
    for (const slice of this.#slices.values()) await slice.beforeLeaving?.()
    return true
  }

  close(): void {
    for (const slice of this.#slices.values()) slice.onClose?.()
    this.#unobserve()
    this.deck.ydoc.off('beforeTransaction', this.#forgetSlides)
    this.deck.ydoc.off('afterTransaction', this.#offerDeleted)
    this.deck.ydoc.off('afterTransaction', this.#markRemoteChanges)
    this.deck.destroy()
  }

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  getVersion = (): number => this.#version

  redraw = (): void => {
    this.#version++
    for (const listener of this.#listeners) listener()
  }

  get state(): EditorState {
    return this.#state
  }

  /** Read once after each change: many parts ask for them on every key. */
  get slides(): readonly SlideData[] {
    if (this.deck.ydoc._transaction) return this.deck.all()
    this.#slides ??= this.deck.all()
    return this.#slides
  }

  /** The slide that is edited: the Slide Master in its view. Null when the deck has lost every slide. */
  get slide(): SlideData | null {
    const { view, currentId } = this.#state
    if (view === 'master') return this.#master()
    const known = this.deck.ydoc._transaction ? undefined : this.#slides?.find(({ id }) => id === currentId)
    return known ?? this.deck.slide(currentId)
  }

  /** With all that stands behind the current slide, or else behind most slides. */
  #master(): SlideData | null {
    const master = this.deck.master()
    const current = this.slides.find(({ id }) => id === this.#state.currentId)
    const fileLayout = current?.fileLayout ?? usualLayout(this.slides)
    if (!master || !fileLayout) return master
    const artwork = this.deck.backings.get(fileLayout)?.els ?? NO_ARTWORK
    const of = [master, artwork, fileLayout]
    if (!this.#onDesign || of.some((one, i) => one !== this.#onDesign!.of[i]))
      this.#onDesign = { of, slide: { ...master, fileLayout, els: [...artwork, ...master.els] } }
    return this.#onDesign.slide
  }

  /** From 0; 0 for the Slide Master too. */
  get index(): number {
    const { view, currentId } = this.#state
    return view === 'master'
      ? 0
      : Math.max(
          0,
          this.slides.findIndex(({ id }) => id === currentId),
        )
  }

  get theme(): DeckTheme {
    return this.deck.drawnTheme
  }

  get stage() {
    return stageOf(this.deck.stageW)
  }

  /** Of the deck. */
  get dir() {
    return deckDir(this.deck)
  }

  /** Of the slide on the canvas, in px. */
  get width(): number {
    const { zoom, fitWidth } = this.#state
    return zoom ? Math.round(this.stage.w * zoom) : fitWidth
  }

  get scale(): number {
    return this.width / this.stage.w
  }

  /** The selected elements, the lowest first. */
  get selection(): SlideElement[] {
    const { selected } = this.#state
    return selected.length ? (this.slide?.els.filter(({ id }) => selected.includes(id)) ?? []) : []
  }

  /** The editor of the box that is being typed in. */
  get typing(): Editor | null {
    return this.#state.editingId ? this.#typing : null
  }

  /** The view is one in which the slide is edited. */
  get hasCanvas(): boolean {
    return CANVAS_VIEWS.includes(this.#state.view)
  }

  get armedTool() {
    return this.lists.armedTools.find(tool => tool.isArmed(this))
  }

  slice<State extends object>(make: Slice<State>): State {
    if (!this.#slices.has(make)) this.#slices.set(make, make(this))
    return this.#slices.get(make) as State
  }

  /** The current slide and the view have operations of their own. */
  set(patch: Partial<EditorState>): void {
    const before = this.#state
    if (Object.entries(patch).every(([name, value]) => before[name as keyof EditorState] === value)) return
    const turns = patch.tab !== undefined && patch.tab !== before.tab
    const lasting = turns && this.lists.tabs.find(({ label, shown }) => label === before.tab && !shown)
    this.#state = { ...before, ...patch, ...(lasting && { tabBefore: lasting.label }) }
    if (before.editingId && before.editingId !== this.#state.editingId) this.deck.settleDir()
    const toOrFromMaster = (before.view === 'master') !== (this.#state.view === 'master')
    if (toOrFromMaster || before.currentId !== this.#state.currentId) {
      for (const slice of this.#slices.values()) slice.onSlideChange?.()
    }
    this.redraw()
  }

  setCurrent(id: string): void {
    if (id !== this.#state.currentId && this.#state.view !== 'master') this.goTo(id)
  }

  /** To the next slide, or with -1 the one before; not past the ends. */
  step(by: 1 | -1): void {
    const id = this.deck.ids()[this.index + by]
    if (id) this.setCurrent(id)
  }

  /** Typing ends. A slide that is not in the deck leads to the first, with nothing selected. */
  goTo(id: string, selected: readonly string[] = []): void {
    const ids = this.deck.ids()
    const found = ids.includes(id)
    this.set({ currentId: found ? id : (ids[0] ?? ''), selected: found ? selected : [], editingId: null })
  }

  /** Goes to a slide or the Slide Master and selects its element, in another view when the present one cannot show them. */
  reveal(slideId: string, elId?: string): void {
    if (slideId === MASTER_ID) {
      this.cmd.setView('master')
      this.select(elId ? [elId] : [])
      return
    }
    if (this.#state.view === 'master' || (elId && !this.hasCanvas)) this.cmd.setView('normal')
    this.goTo(slideId, elId ? [elId] : [])
  }

  /** Typing ends. */
  select(selected: readonly string[]): void {
    this.set({ selected, editingId: null })
  }

  /** Opens an element of the current slide for typing; null ends typing. */
  edit(id: string | null, { selectAll = false } = {}): void {
    const el = this.slide?.els.find(el => el.id === id)
    if (el && (textKind(el) || el.kind === 'table')) this.set({ editingId: id, selected: [el.id], selectAll })
    else this.set({ editingId: null })
  }

  openerOf(el: SlideElement) {
    return this.armedTool ? undefined : this.lists.openers.find(({ opens }) => opens(el))
  }

  disarm(): void {
    for (const tool of this.lists.armedTools) if (tool.isArmed(this)) tool.disarm(this)
  }

  /** The open box reports its editor, and null when it closes. */
  setTyping = (editor: Editor | null): void => {
    this.#typing?.off('transaction', this.redraw)
    this.#typing = editor
    editor?.on('transaction', this.redraw)
    this.redraw()
  }

  /** Gives the keyboard to the open box or cell, else to the canvas. */
  focus(): void {
    const cell = this.#openCell()
    if (this.typing) this.typing.view.focus()
    else if (cell || !this.canvas?.contains(document.activeElement))
      (cell ?? this.canvas)?.focus({ preventScroll: true })
  }

  #openCell(): HTMLElement | null | undefined {
    const { editingId, tableCell } = this.#state
    if (!tableCell || tableCell.el !== editingId) return null
    return this.canvas?.querySelector<HTMLElement>(`[data-place="${tableCell.row} ${tableCell.col}"]`)
  }

  /** Words without a colour of their own can be read where they stand, also on a dark band of a design. */
  inked<El extends NewElement>(el: El, slideId = this.slide?.id): El {
    const { deck } = this
    const slide = deck.slide(slideId ?? '')
    const isMaster = slideId === MASTER_ID
    const ground = { ...slide, ...(isMaster && { fileLayout: usualLayout(this.slides) }) }
    return inked([el], ground, deck.drawnTheme, deck.backings)[0]
  }

  /**
   * Adds an element on top, and selects it where its slide is still the current one, in a view that shows it. Without a place
   * it goes to the middle of the slide's width.
   */
  insert(wanted: Unplaced, slideId = this.slide?.id): string | undefined {
    const { deck } = this
    const el = onStage({ ...wanted, x: wanted.x ?? (deck.stageW - wanted.w) / 2 }, deck.stageW)
    const slide = deck.slide(slideId ?? '')
    const there = slide?.els ?? []
    const beside = slide && besideCaption(el, slide, deck.stageW)
    const boxes = slide ? [...there, ...vacantBoxes(deck, slide)] : []
    const filling = beside ? undefined : fillingOf(el, boxes, this.dir === 'rtl')
    const aside = asideOf([el], there)
    const free = { ...el, x: el.x + aside, y: el.y + aside }
    const placed = this.inked(beside ?? filling?.el ?? free, slideId)
    const id =
      slideId &&
      deck.transact(() => {
        if (filling) deck.removeEls(slideId, [filling.box.id])
        return deck.addEl(slideId, placed)
      })
    if (!id) return undefined
    if (slideId !== this.slide?.id) return id
    if (!this.hasCanvas) this.cmd.setView('normal')
    this.select([id])
    return id
  }

  /** One undo step. An element that gets no patch is left alone. */
  updateSelected(patchOf: (el: SlideElement) => Partial<SlideElement> | undefined): void {
    const { slide, selection, deck, typing } = this
    if (!slide || !selection.length) return
    deck.transact(() => {
      for (const el of selection) {
        const patch = patchOf(el)
        if (!patch) continue
        // While somebody types, the open box sees to its height.
        const sized = typing ? patch : withWordsHeight(el, patch, deck.drawnTheme, deckDir(deck))
        deck.updateEl(slide.id, el.id, sized)
      }
    })
  }

  /** Runs on the selection inside the open box; else, with the patch, on all the text of the selected boxes. */
  textCommand(run: (editor: Editor, el: SlideElement) => unknown, patch?: Partial<SlideElement>): void {
    const { typing } = this
    if (!typing) {
      this.updateSelected(el => {
        if (!textKind(el)) return undefined
        const text = changeAll(el.text, editor => run(editor, el))
        // A mark finds no letters in an empty box, and an empty paragraph would be all that is left of it.
        const isNone = !el.text && JSON.stringify(text) === JSON.stringify(changeAll(undefined, () => null))
        return isNone ? patch : { ...patch, text }
      })
      return
    }
    const [el] = this.selection
    this.deck.transact(() => run(typing, el)) // a step of its own, not one with the letters before it
    typing.view.focus()
  }

  /** It replaces the open dialog of its family. */
  openDialog(entry: DialogEntry): void
  openDialog<Data>(entry: DialogEntry<Data>, data: Data): void
  openDialog<Data>(entry: DialogEntry<Data>, data?: Data): void {
    const open = { key: this.#version, entry: entry as DialogEntry<unknown>, data }
    this.set({ dialogs: { ...this.#state.dialogs, [entry.family]: open } })
  }

  closeDialog(family: DialogFamily): void {
    const { [family]: _closed, ...dialogs } = this.#state.dialogs
    this.set({ dialogs })
  }

  setMarks(changed: ChangeMarks): void {
    storeMarks(this.#marksKey, changed)
    this.set({ changed })
  }

  #forgetSlides = (change: Y.Transaction): void => {
    if (!change.local) this.#before = { change, standing: standingOf(this) }
    this.#slides = null
  }

  /** Undo and other devices take away slides and elements, also the ones in use. */
  #onDeckChange = (): void => {
    const { currentId, editingId, view } = this.#state
    if (view === 'master' && !this.deck.hasMaster) this.cmd.setView('normal')
    const ids = this.deck.ids()
    if (!ids.includes(currentId)) {
      const next = ids[placeLeft(currentId, this.#order, ids)] ?? ids.at(-1) ?? ''
      if (this.#state.view === 'master') this.set({ currentId: next })
      else this.goTo(next)
    }
    this.#order = ids
    if (editingId && !this.slide?.els.some(({ id }) => id === editingId)) this.edit(null)
    this.redraw()
  }

  #offerDeleted = (change: Y.Transaction): void => {
    if (change.local) this.#written.note(change)
    if (this.#before?.change !== change) return
    const { standing } = this.#before
    this.#before = null
    if (standing) offerDeleted(this, standing, change)
  }

  #markRemoteChanges = (transaction: Y.Transaction): void => {
    if (transaction.origin !== this.host.remote) return
    const ids = changedSlides(transaction, this.deck)
    const now = Date.now()
    if (ids.length) this.setMarks({ ...this.#state.changed, ...Object.fromEntries(ids.map(id => [id, now])) })
  }
}
