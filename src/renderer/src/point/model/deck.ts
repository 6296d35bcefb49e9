// The deck: the one view of a presentation's shared document. Every read and every change goes through it.

import * as Y from 'yjs'
import { columnNames } from '../../lib/columns'
import { beginRecord } from '../../lib/joinedRecords'
import type { SensitivityValue } from '../../lib/sensitivity'
import { UndoManager } from '../../lib/undo'
import { writeCommonAnew } from '../../lib/yjs'
import { animsOf, animsOfCopies } from './animations'
import { artworkLayers, artworkOf, isArtworkChanged, withArtwork } from './artwork'
import { type DeckProperties, PROPERTY_CLEANERS } from './clean'
import { watchComments } from './commentMerging'
import { keptDirection, wordsDirection } from './direction'
import { cellsIn, dependentCells, keepRowsEven, placeOfLetter } from './evenRows'
import { type Backings, backingsOf } from './fileDesign'
import { joinDeckRecords } from './joinedRecords'
import {
  bodyOf,
  bringLine,
  dropLetters,
  NOTES,
  notesLetters,
  readNotes,
  sealed,
  storeNotes,
  writeLetters,
  writeNotes,
  writeNumbers,
} from './letters'
import { numbered } from './lineNumbers'
import { droppedLetters, keepLettersTogether } from './movedLetters'
import { holdsMedia, isFrameField, placementKey, placementOf } from './placements'
import {
  type CustomShow,
  type DeckData,
  type DeckLook,
  type Direction,
  type ElementPatch,
  type FileDesign,
  type HandoutSettings,
  MASTER_ID,
  type NewElement,
  type NewSlide,
  type NotesHeaderFooter,
  type NotesPageSettings,
  newId,
  type ShowSettings,
  SLIDE_FIELDS,
  type SlideData,
  type SlideElement,
  type SlideHeaderFooter,
  type SlidePatch,
  type StageGuides,
} from './records'
import { leftPlaces, outdated, REMOVED } from './removedSlides'
import { type LostLine, placeBehindLine, returnedLines, returnsIn, standingAgain } from './returnedLines'
import { broughtBack, joinSame, tellBack } from './sameLetters'
import { keepSameWordsOnce } from './sameWords'
import { withSections } from './sections'
import { lettersIn, readElement, readSlide, type SlideMap, sameItems, storedElement } from './slideReader'
import { movedArtwork, moveSince, type StageMove, sizedDesign } from './slideSize'
import { stacked } from './stacking'
import { stageWidth } from './stage'
import { type DeckTheme, resolveTheme } from './themes'
import { limitUndo } from './undoLimit'
import { followReturns, isKeptForOthers, keepOthersWork, outlivedLetters, takenByOthers } from './undoOthers'
import { tellSeen } from './unseenWork'
import { elementMap, isFree, keeperOf, keeperOfCut, longCut, makeRoom, putOn, takeOff } from './whereabouts'

/** The origin of keystrokes: those that follow each other quickly are one step of undo. */
export const TYPING = 'typing'

/** The origin of what lets animations follow the lines of a text. */
const NUMBERS = 'numbers'

/** On the Slide Master: it holds the artwork of the deck's file. */
const ARTWORK = 'artwork'

export type Reordering = 'front' | 'back' | 'forward' | 'backward'

/** Keys that follow each other within this time are one step. */
const CAPTURE_MS = 500
/** After the last key, the records of what was typed in are written. */
const PAUSE_MS = 300
const OPTIONAL = [
  'dir',
  'look',
  'show',
  'customShows',
  'sensitivity',
  'handout',
  'notesMaster',
  'nh',
  'guides',
  'design',
] as const

const NOTHING = {}
const NO_SHOWS: CustomShow[] = []
const NO_GUIDES: StageGuides = { x: [], y: [] }
const HANDOUT: HandoutSettings = { perPage: 6 }
const PAGE_MARKS: NotesHeaderFooter = { number: true }
/** What it means that a deck has none. */
const NONE: Partial<DeckProperties> = {
  look: NOTHING,
  show: NOTHING,
  customShows: NO_SHOWS,
  guides: NO_GUIDES,
  hf: NOTHING,
  handout: HANDOUT,
  nh: PAGE_MARKS,
  notesMaster: NOTHING,
}

/** The record with the patch laid over it, less the fields that are left without a value. */
function patched<T extends object>(record: T, patch: Partial<T> = {}): T {
  return Object.fromEntries(
    Object.entries({ ...record, ...patch }).filter(([, value]) => value !== undefined),
  ) as T
}

function slideMapOf(data: NewSlide): SlideMap {
  const map: SlideMap = new Y.Map()
  for (const field of SLIDE_FIELDS) if (data[field] != null) map.set(field, data[field])
  const els = new Y.Map<unknown>()
  data.els.forEach((el, z) => {
    const id = el.id || newId()
    els.set(id, patched(el, { id, z }))
  })
  map.set('els', els)
  return map
}

const histories = new WeakMap<Y.Doc, UndoManager>()

/** Of a presentation that is shown. */
export const historyOf = (ydoc: Y.Doc): UndoManager | undefined => histories.get(ydoc)

export class Deck {
  readonly order: Y.Array<string>
  readonly slides: Y.Map<SlideMap>
  readonly props: Y.Map<unknown>
  readonly undo: UndoManager
  /** Told when a step stays as it is, since others have changed all that it did. */
  onSkipped: (() => void) | null = null
  readonly #properties = new Map<string, { stored: unknown; value: unknown }>()
  #all: SlideData[] = []
  #inTransaction = false
  /** By the words that stood here when it was first asked for, until the deck keeps its own. */
  #firstDir: { dir?: Direction } | undefined
  readonly #letGo: (() => void)[]
  #artwork: { of: readonly unknown[]; design: FileDesign } | undefined
  #ownMaster: { of: readonly unknown[]; master: SlideData } | undefined
  /** Boxes whose letters have changed since their records were written: the slide and the element of each. */
  readonly #typed = new Map<string, [string, string]>()
  #typedTimer: ReturnType<typeof setTimeout> | undefined

  constructor(readonly ydoc: Y.Doc) {
    this.order = ydoc.getArray('slideOrder')
    this.slides = ydoc.getMap('slides')
    this.props = ydoc.getMap('deck')
    this.undo = new UndoManager([this.order, this.slides, this.props, returnedLines(ydoc)], {
      captureTimeout: CAPTURE_MS,
      trackedOrigins: new Set([null, TYPING]),
      before: () => this.writeTyped(),
      tell: step => joinSame(ydoc, step),
      tellGone: () => tellBack(ydoc, this.undo.taken),
      isIdle: step => {
        const isKept = isKeptForOthers(step)
        if (isKept) this.onSkipped?.()
        return isKept
      },
      isInTurn: true,
      onSkipped: () => this.onSkipped?.(),
      away: step => takenByOthers(this.slides, this.order, step),
      gone: step =>
        Y.mergeDeleteSets([
          leftPlaces(this.slides, this.order, step),
          outlivedLetters(this.slides, step),
          standingAgain(this.ydoc),
          broughtBack(this.ydoc, step),
          ...(this.undo.undoing ? [droppedLetters(this.ydoc, step)] : []),
        ]),
      dependent: (deletions, isRest) => dependentCells(this.undo, deletions, isRest),
      placeIn: (_text, letter) => placeOfLetter(this.undo, letter) ?? placeBehindLine(this.undo, letter),
      partsOf: text => cellsIn(text) ?? (returnsIn(text) ? /(?!)/ : undefined),
    })
    this.#letGo = [
      keepOthersWork(this.undo, this.slides, this.order),
      followReturns(this.undo, this.slides),
      joinDeckRecords(this.undo, this.slides, this.props),
      keepSameWordsOnce(this.undo),
      keepLettersTogether(this.undo),
      keepRowsEven(this.undo),
    ]
    this.undo.on('stack-item-popped', this.#storeUndoneNotes)
    watchComments(ydoc)
    histories.set(ydoc, this.undo)
  }

  destroy(): void {
    this.writeTyped()
    for (const letGo of this.#letGo) letGo()
    this.undo.destroy()
    if (histories.get(this.ydoc) === this.undo) histories.delete(this.ydoc)
  }

  /** One step of undo. Operations that are called inside join it and keep its origin. */
  transact<T>(change: () => T, origin: unknown = null): T {
    if (this.#inTransaction) return change()
    const isStep = origin !== TYPING
    if (isStep) {
      this.writeTyped()
      this.settleDir()
      this.undo.stopCapturing()
    }
    const result = this.ydoc.transact(() => {
      this.#inTransaction = true
      try {
        return change()
      } finally {
        this.#inTransaction = false
      }
    }, origin)
    if (isStep) {
      this.undo.stopCapturing() // or the next keys would join it
      const { undoStack } = this.undo
      const count = undoStack.length
      limitUndo(this.undo)
      this.undo.noteForgotten(count - undoStack.length)
    }
    return result
  }

  /** Told of every change, whatever its origin. Answers the function that stops it. */
  observe(listener: () => void): () => void {
    const roots = [this.order, this.slides, this.props]
    // Numbers change nothing that is seen, and a box that is open has letters that the deck gets only after them.
    const tell = (_events: unknown, { origin }: Y.Transaction) => {
      if (origin !== NUMBERS) listener()
    }
    for (const root of roots) root.observeDeep(tell)
    // Widths and looks may stand elsewhere once rows and columns have their names.
    const end = columnNames(this.ydoc).observe(tell)
    return () => {
      end()
      for (const root of roots) root.unobserveDeep(tell)
    }
  }

  // The deck's properties

  #get<Key extends keyof DeckProperties>(key: Key): DeckProperties[Key] | undefined {
    const stored = this.props.get(key)
    let known = this.#properties.get(key)
    if (!known || known.stored !== stored) {
      known = { stored, value: PROPERTY_CLEANERS[key](stored) }
      this.#properties.set(key, known)
    }
    return known.value as DeckProperties[Key] | undefined
  }

  #set<Key extends keyof DeckProperties>(key: Key, value: DeckProperties[Key] | null | undefined): void {
    if (JSON.stringify(value ?? undefined) === JSON.stringify(this.props.get(key))) return
    this.transact(() => {
      beginRecord(this.props, key, NONE[key])
      if (value == null) this.props.delete(key)
      else this.props.set(key, value)
    })
  }

  get theme(): string {
    return this.#get('theme') ?? 'plain'
  }

  setTheme(id: string): void {
    this.#set('theme', id)
  }

  /** None while there are no words to tell. */
  get dir(): Direction | undefined {
    this.#firstDir ??= { dir: wordsDirection(this.all()) }
    return this.#get('dir') ?? this.#firstDir.dir
  }

  /** Keeps the direction once there are words enough. Not while somebody types: the slides may turn round. */
  settleDir(): void {
    const kept = this.#get('dir')
    const dir = keptDirection(this.all(), kept)
    if (dir && dir !== kept) this.ydoc.transact(() => this.props.set('dir', dir), 'direction') // no step of undo
  }

  get look(): DeckLook {
    return this.#get('look') ?? NOTHING
  }

  setLook(patch: DeckLook): void {
    this.#set('look', patched(this.look, patch))
  }

  /** The theme under the deck's look; the same object until one of them changes. */
  get drawnTheme(): DeckTheme {
    return resolveTheme(this.theme, this.look)
  }

  /** What stands behind slides that came with a file. */
  get backings(): Backings {
    return backingsOf({ look: this.look, design: this.#design })
  }

  /** For the size that the slides have now. */
  get design(): FileDesign | undefined {
    return this.#design && sizedDesign(this.#design, this.look)
  }

  /** That of the file, with what was changed in the Slide Master. */
  get #design(): FileDesign | undefined {
    const came = this.#get('design')
    const map = this.#stored(MASTER_ID)
    if (!came || !map?.has(ARTWORK)) return came
    const { els } = readSlide(MASTER_ID, map)
    const of = [came, els, this.look]
    if (!this.#artwork || !sameItems(this.#artwork.of, of))
      this.#artwork = { of, design: withArtwork(came, sizedDesign(came, this.look), els) }
    return this.#artwork.design
  }

  get stageW(): number {
    return stageWidth(this.look)
  }

  get show(): ShowSettings {
    return this.#get('show') ?? NOTHING
  }

  setShow(patch: ShowSettings): void {
    this.#set('show', patched(this.show, patch))
  }

  get customShows(): CustomShow[] {
    return this.#get('customShows') ?? NO_SHOWS
  }

  setCustomShows(shows: CustomShow[]): void {
    this.#set('customShows', shows)
  }

  get handout(): HandoutSettings {
    return this.#get('handout') ?? HANDOUT
  }

  setHandout(patch: Partial<HandoutSettings>): void {
    this.#set('handout', patched(this.handout, patch))
  }

  get notesMaster(): NotesPageSettings {
    return this.#get('notesMaster') ?? NOTHING
  }

  setNotesMaster(patch: NotesPageSettings): void {
    this.#set('notesMaster', patched(this.notesMaster, patch))
  }

  get nh(): NotesHeaderFooter {
    return this.#get('nh') ?? PAGE_MARKS
  }

  setNH(patch: NotesHeaderFooter): void {
    const marks = { ...this.nh, ...patch }
    this.#set('nh', patched(marks, { header: marks.header || undefined, footer: marks.footer || undefined }))
  }

  get guides(): StageGuides {
    return this.#get('guides') ?? NO_GUIDES
  }

  setGuides(guides: StageGuides): void {
    this.#set('guides', guides)
  }

  /** One that somebody else has moved or taken away meanwhile stays as it is. Null takes it away. */
  moveGuide(axis: keyof StageGuides, from: number, to: number | null): void {
    const { guides } = this
    const index = guides[axis].indexOf(from)
    const moved = guides[axis].toSpliced(index, 1, ...(to === null ? [] : [to]))
    if (index >= 0) this.setGuides({ ...guides, [axis]: moved })
  }

  get sensitivity(): SensitivityValue | undefined {
    return this.#get('sensitivity')
  }

  setSensitivity(value?: SensitivityValue | null): void {
    this.#set('sensitivity', value)
  }

  get headerFooter(): SlideHeaderFooter {
    return this.#get('hf') ?? NOTHING
  }

  setHeaderFooter(settings: SlideHeaderFooter): void {
    this.#set('hf', patched(settings))
  }

  // The whole deck

  /** In show order. Two devices that move the same slide leave it twice in the order; the first entry counts. */
  ids(): string[] {
    return [...new Set(this.order.toArray())].filter(id => id !== MASTER_ID && this.#stored(id))
  }

  /** The same list until a slide changes. */
  all(): SlideData[] {
    const slides = withSections(this.ids().map(id => readSlide(id, this.#stored(id)!)))
    if (!sameItems(slides, this.#all)) this.#all = slides
    return this.#all
  }

  toData(): DeckData {
    const data: DeckData = { theme: this.theme, slides: this.all() }
    for (const key of OPTIONAL) {
      const value = key === 'dir' ? this.dir : key === 'design' ? this.#design : this.#get(key)
      if (value && Object.keys(value).length) Object.assign(data, { [key]: value })
    }
    const master = this.master()?.els
    return master?.length ? { ...data, master } : data
  }

  load(data: DeckData, origin: unknown): void {
    this.transact(() => {
      this.order.delete(0, this.order.length)
      this.slides.clear()
      this.setTheme(data.theme)
      for (const key of OPTIONAL) this.#set(key, data[key])
      for (const slide of data.slides) this.put(slide)
      if (data.master?.length) this.putMaster(data.master)
      const { design } = data
      if (!design || !isArtworkChanged(design)) return
      this.#putArtwork()
      this.#set('design', { masters: design.masters, layouts: design.layouts })
    }, origin)
  }

  // Slides

  #stored(id: string): SlideMap | null {
    const map = this.slides.get(id)
    return map instanceof Y.Map ? map : null
  }

  #reachesRemoved = false

  /** None for a slide that was removed. */
  #map(id: string): SlideMap | null {
    const isThere = id === MASTER_ID || this.#reachesRemoved || this.order.toArray().includes(id)
    return isThere ? this.#stored(id) : null
  }

  /** For what befalls all slides: those that were removed may come back. */
  withRemoved(change: (ids: readonly string[]) => void): void {
    const ids = this.ids()
    const removed = [...this.slides.keys()].filter(id => !ids.includes(id) && this.wasRemoved(id))
    this.#reachesRemoved = true
    try {
      change([...ids, ...removed])
    } finally {
      this.#reachesRemoved = false
    }
  }

  #unlist(id: string): void {
    const entries = this.order.toArray()
    for (let at = entries.length - 1; at >= 0; at--) if (entries[at] === id) this.order.delete(at)
  }

  /** `at` is counted in `ids`. */
  #list(id: string, at?: number): void {
    const next = at === undefined ? undefined : this.ids()[Math.max(0, at)]
    this.order.insert(next === undefined ? this.order.length : this.order.toArray().indexOf(next), [id])
  }

  slide(id: string): SlideData | null {
    const map = this.#map(id)
    return map && readSlide(id, map)
  }

  /** The Slide Master with the deck's own elements. The slide of that id has the artwork of its file too. */
  master(): SlideData | null {
    const slide = this.slide(MASTER_ID)
    const came = this.#get('design')
    if (!slide || !came || !this.hasMaster) return slide
    const of = [slide, came]
    if (!this.#ownMaster || !sameItems(this.#ownMaster.of, of)) {
      const els = slide.els.filter(({ id }) => !artworkLayers(came).has(id))
      this.#ownMaster = { of, master: els.length < slide.els.length ? { ...slide, els } : slide }
    }
    return this.#ownMaster.master
  }

  /** Whether the Slide Master can be edited as it is. */
  get hasMaster(): boolean {
    const map = this.#stored(MASTER_ID)
    return !!map && (!this.#get('design') || map.has(ARTWORK))
  }

  /** With artwork of a file it is no step of undo, and the same on all devices: two may open it at once. */
  ensureMaster(): void {
    if (this.hasMaster) return
    if (!this.design) {
      this.putMaster([])
      return
    }
    const { client, clock } = this.slides._map.get(MASTER_ID)?.id ?? {}
    const place = JSON.stringify([MASTER_ID, client, clock, moveSince(this.look)])
    const write = () => this.#putArtwork()
    this.ydoc.transact(() => writeCommonAnew(this.ydoc, place, write), MASTER_ID)
  }

  putMaster(els: readonly NewElement[]): void {
    this.transact(() => this.slides.set(MASTER_ID, slideMapOf({ layout: 'blank', els })))
  }

  /** From now on the Slide Master says what stands behind the slides. */
  #putArtwork(): void {
    const artwork = artworkOf(this.design!)
    if (!this.#stored(MASTER_ID)) this.slides.set(MASTER_ID, slideMapOf({ layout: 'blank', els: [] }))
    const map = this.#stored(MASTER_ID)!
    for (const el of artwork) elementMap(map)!.set(el.id, patched(el))
    map.set(ARTWORK, true)
  }

  /** For the size that `look` gives the slides. What nobody has changed stands as in a deck that is opened in that size. */
  resizeArtwork(look: DeckLook, move: StageMove): void {
    const came = this.#get('design')
    const changed = new Set(this.#design?.changed?.map(({ id }) => id))
    for (const el of came && this.hasMaster ? artworkOf(sizedDesign(came, look)) : []) {
      const now = this.element(MASTER_ID, el.id)
      if (now)
        this.updateEl(
          MASTER_ID,
          el.id,
          changed.has(el.id) ? movedArtwork(now, move) : { wide: undefined, ...el },
        )
    }
  }

  /** Writes a slide with the ids that it has; only a slide id that is empty or taken gives way to a new one. */
  put(data: NewSlide, at?: number): string {
    const id = data.id && data.id !== MASTER_ID && !this.slides.has(data.id) ? data.id : newId()
    this.transact(() => {
      if (id === data.id) this.#unlist(id)
      this.slides.set(id, slideMapOf(data))
      this.#list(id, at)
    })
    return id
  }

  /** Adds a copy whose elements and animations have new ids. */
  addSlide(data: NewSlide, at?: number): string {
    const renamed = new Map<string | undefined, string>()
    const els = data.els.map(el => {
      const id = newId()
      if (el.id) renamed.set(el.id, id)
      return { ...el, id, from: el.from ?? el.id }
    })
    return this.put({ ...data, els, anims: data.anims && animsOfCopies(data.anims, renamed) }, at)
  }

  duplicate(id: string): string | null {
    const slide = this.slide(id)
    if (!slide) return null
    return this.addSlide(
      {
        ...slide,
        id: '',
        from: slide.from ?? id,
        section: undefined,
        sectionMark: undefined,
        comments: undefined,
      },
      this.ids().indexOf(id) + 1,
    )
  }

  remove(ids: readonly string[]): void {
    this.transact(() => {
      for (const id of ids) {
        tellSeen(this.ydoc, this.#map(id), { slideId: id })
        this.#unlist(id)
        this.#stored(id)?.set(REMOVED, Date.now())
      }
      for (const id of outdated(this.slides, this.order)) this.slides.delete(id)
    })
  }

  /** Also where others have moved it meanwhile, and so kept it. */
  wasRemoved(id: string): boolean {
    return !!this.#stored(id)?.has(REMOVED)
  }

  /** Puts a removed slide there as it is by now. False where it was not removed, or too long ago. */
  bringBack(id: string, at?: number): boolean {
    const map = this.#stored(id)
    if (!map?.has(REMOVED)) return false
    this.transact(() => {
      map.delete(REMOVED)
      this.#unlist(id)
      this.#list(id, at)
    })
    return true
  }

  /** The slide ends at that place of `ids`, or last. */
  move(id: string, to: number): void {
    const ids = this.ids()
    const from = ids.indexOf(id)
    if (from < 0 || from === Math.min(Math.max(0, to), ids.length - 1)) return
    this.transact(() => {
      this.#unlist(id)
      this.#list(id, to)
    })
  }

  /** Notes merge with what others write in them, as the text of `updateEl` does. */
  setSlide(id: string, { notes, ...patch }: SlidePatch, origin?: unknown, caret?: number): void {
    const map = this.#map(id)
    if (!map) return
    this.transact(() => {
      if (notes !== undefined && (notes ?? '') !== (readNotes(map) ?? '')) {
        writeNotes(map, notes ?? '', origin === TYPING ? { caret } : 'command')
        this.#writeSoon(id, NOTES)
      }
      const anims = patch.anims?.map(anim => numbered(anim, this.letters(id, anim.el)))
      if (anims) beginRecord(map, 'anims', animsOf(this.slide(id)!))
      for (const [field, value] of Object.entries(anims ? { ...patch, anims } : patch)) {
        if (value == null) map.delete(field)
        else if (value !== map.get(field)) map.set(field, value)
      }
    }, origin)
  }

  // Elements

  els(slideId: string): Y.Map<unknown> | null {
    return elementMap(this.#map(slideId))
  }

  #keeper(slideId: string, id: string): SlideMap | null {
    return keeperOf(this.#map(slideId), id)
  }

  element(slideId: string, id: string): SlideElement | undefined {
    return readElement(id, storedElement(this.#keeper(slideId, id), id))
  }

  #store(map: SlideMap, id: string, el: Record<string, unknown>): void {
    const els = elementMap(map)!
    els.set(id, sealed(map, id, els.get(id), el))
    map.delete(placementKey(id))
  }

  /**
   * The record of a box follows its letters when the typing pauses: earlier versions of the program read it. It joins the
   * step of undo that the letters are in.
   */
  writeTyped = (): void => {
    clearTimeout(this.#typedTimer)
    const typed = [...this.#typed.values()]
    this.#typed.clear()
    const boxes = typed.filter(([slideId, id]) => this.element(slideId, id))
    this.#storeNotes(typed.flatMap(([slideId, id]) => (id === NOTES && this.#map(slideId)) || []))
    if (!boxes.length) return
    const { lastChange } = this.undo
    this.undo.lastChange = Date.now()
    this.transact(() => {
      for (const [slideId, id] of boxes) {
        const keeper = this.#keeper(slideId, id)!
        this.#store(keeper, id, storedElement(keeper, id) as Record<string, unknown>)
      }
    }, TYPING)
    this.undo.lastChange = lastChange // it is no key: the pause goes on
  }

  #storeNotes(slides: readonly SlideMap[]): void {
    if (slides.length) this.ydoc.transact(() => slides.forEach(storeNotes), 'notes')
  }

  /** An undo takes back the letters alone. */
  #storeUndoneNotes = ({ changedParentTypes }: Pick<Y.Transaction, 'changedParentTypes'>): void => {
    const isChanged = (map: SlideMap) => changedParentTypes.has(notesLetters(map) as never)
    this.#storeNotes(
      this.ids()
        .flatMap(id => this.#stored(id) ?? [])
        .filter(isChanged),
    )
  }

  /** What is typed from now on is another step. */
  endTyping(): void {
    this.writeTyped()
    this.undo.stopCapturing()
  }

  #writeSoon(slideId: string, id: string): void {
    this.#typed.set(`${slideId} ${id}`, [slideId, id])
    clearTimeout(this.#typedTimer)
    this.#typedTimer = setTimeout(this.writeTyped, PAUSE_MS)
  }

  /** At `z`, else on top of the others. Answers its id, or the empty text when the slide is gone. */
  addEl(slideId: string, el: NewElement, z?: number): string {
    const map = this.#map(slideId)
    if (!map || !elementMap(map)) return ''
    return this.transact(() => {
      const id = el.id && makeRoom(map, el.id) ? el.id : newId()
      this.#store(map, id, patched(el, { id, z: z ?? this.#above(slideId) }))
      return id
    })
  }

  /** The place on top of all others. */
  #above(slideId: string): number {
    const top = this.slide(slideId)?.els.at(-1)
    return top ? (top.z ?? 0) + 1 : 0
  }

  /** Takes elements off their slide until they are pasted. */
  cutEls(slideId: string, ids: readonly string[]): void {
    const map = this.#map(slideId)
    if (!map) return
    this.transact(() => {
      for (const each of this.slides.values())
        if (each instanceof Y.Map) for (const id of longCut(each)) elementMap(each)!.delete(id)
      for (const id of ids) {
        this.#tellSeen(slideId, id)
        takeOff(map, id)
      }
    })
  }

  /** An element that was cut, as it is by now. */
  cutElement(id: string): SlideElement | undefined {
    return readElement(id, storedElement(keeperOfCut(this.slides, id), id))
  }

  /**
   * Puts an element that was cut on a slide with the patch, on top where that names no `z`. False where it was not cut, or
   * the slide has another one of its name.
   */
  pasteEl(slideId: string, id: string, patch: ElementPatch): boolean {
    const map = this.#map(slideId)
    const keeper = keeperOfCut(this.slides, id)
    if (!map || !keeper || !isFree(map, id, keeper)) return false
    this.transact(() => {
      const z = this.#above(slideId)
      putOn(map, id, keeper)
      this.updateEl(slideId, id, { z, ...patch })
    })
    return true
  }

  /**
   * Writes nothing when no field changes. Any change but one of its frame sends a picture or a video again. A text is
   * merged with what others write in it; `caret` counts the letters and line ends before the caret that typed it.
   */
  updateEl(
    slideId: string,
    id: string,
    { lines, ...patch }: ElementPatch,
    origin?: unknown,
    caret?: number,
  ): void {
    const map = this.#keeper(slideId, id)
    if (!map || !this.element(slideId, id)) return
    const stored = storedElement(map, id) as Record<string, unknown>
    const changed = Object.entries(patch).flatMap(([field, value]) => (stored[field] === value ? [] : field))
    if (!changed.length) return
    const el = patched(stored, patch)
    const onlyMoves = holdsMedia(stored) && changed.every(isFrameField)
    const body = bodyOf(el)
    const isText = !!body && JSON.stringify(body) !== JSON.stringify(bodyOf(stored))
    // No step of undo: the lines keep their numbers when the change is taken back.
    if (isText && this.slide(slideId)?.anims?.some(anim => anim.el === id && anim.points))
      this.ydoc.transact(() => writeNumbers(map, id, elementMap(map)!.get(id)), NUMBERS)
    this.transact(() => {
      const by = origin === TYPING ? { caret } : 'command'
      if (isText) writeLetters(map, id, elementMap(map)!.get(id), body, by, lines)
      if (isText && changed.length === 1 && origin === TYPING) this.#writeSoon(slideId, id)
      else if (onlyMoves) map.set(placementKey(id), placementOf(el))
      else this.#store(map, id, el)
    }, origin)
  }

  /** The letters of a box, or of the notes, that somebody has written in. */
  letters(slideId: string, id = NOTES): Y.Text | null {
    if (id === NOTES) return notesLetters(this.#map(slideId))
    return lettersIn(this.#keeper(slideId, id), id)
  }

  /** A line that others have deleted comes back with what `write` makes of it. */
  bringLine(slideId: string, id: string, gone: LostLine | undefined, write: () => void): void {
    const letters = this.letters(slideId, id)
    this.transact(() => {
      if (!letters || !gone?.letters.length) return write()
      bringLine(letters, gone, write)
      this.#writeSoon(slideId, id)
    })
  }

  removeEls(slideId: string, ids: readonly string[]): void {
    if (!this.#map(slideId)) return
    this.transact(() => {
      for (const id of ids) {
        const keeper = this.#keeper(slideId, id)
        if (!keeper) continue
        this.#tellSeen(slideId, id)
        elementMap(keeper)!.delete(id)
        keeper.delete(placementKey(id))
        dropLetters(keeper, id)
      }
    })
  }

  #tellSeen(slideId: string, elementId: string): void {
    tellSeen(this.ydoc, this.#keeper(slideId, elementId), { slideId, elementId })
  }

  reorder(slideId: string, id: string, how: Reordering): void {
    const layer = this.#layerOf(slideId, id)
    const all = this.slide(slideId)?.els.map(el => el.id) ?? []
    const ids = all.filter(each => this.#layerOf(slideId, each) === layer)
    const at = ids.indexOf(id)
    if (at < 0) return
    ids.splice(at, 1)
    const places = { front: ids.length, back: 0, forward: at + 1, backward: Math.max(0, at - 1) }
    ids.splice(places[how], 0, id)
    this.stack(slideId, ids, [id])
  }

  /** Puts a slide's elements into this order, bottom first. Only those that move are written: others may be at work on the rest. */
  stack(slideId: string, ids: readonly string[], moving: readonly string[]): void {
    const els = this.slide(slideId)?.els ?? []
    const layers = new Set(ids.map(id => this.#layerOf(slideId, id)))
    const places = [...layers].flatMap(layer => {
      const own = ids.filter(id => this.#layerOf(slideId, id) === layer)
      return [...stacked(els, own, new Set(moving))]
    })
    this.transact(() => {
      for (const [id, z] of places) this.updateEl(slideId, id, { z })
    })
  }

  /** Artwork of a file stands over that of the same master or layout alone, as it can in the file. */
  #layerOf(slideId: string, id: string): string | undefined {
    return slideId === MASTER_ID ? artworkLayers(this.#get('design')).get(id) : undefined
  }
}

export const isEmptyDeck = (ydoc: Y.Doc): boolean => ydoc.getArray('slideOrder').length === 0

/** Fills a new document. It is no step of undo. */
export function plantDeck(ydoc: Y.Doc, data: DeckData): void {
  const deck = new Deck(ydoc)
  deck.load(data, 'seed')
  deck.destroy()
}
