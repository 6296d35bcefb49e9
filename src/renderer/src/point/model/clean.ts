// The cleaners of a deck's records: for files, and for what is read from the shared document.

import {
  among,
  byName,
  type Cleaner,
  type Cleaners,
  flag,
  listOf,
  matching,
  NEEDED,
  notEmpty,
  recordWith,
  text,
  within,
} from '../../../../common/cleaning'
import { cleanSensitivity } from '../../lib/sensitivity'
import { bulletOf } from './bullets'
import { cleanText } from './cleanText'
import { wordsDirection } from './direction'
import { roomOf } from './paragraphRoom'
import {
  CELL_MARGINS,
  type CellLook,
  type CustomShow,
  DATE_CHOICES,
  type DeckData,
  type DeckLook,
  ELEMENT_KINDS,
  type ElementAction,
  type FileBacking,
  type FileDesign,
  type FileLayout,
  type HandoutSettings,
  type LegacyAnim,
  type LevelLook,
  type NotesHeaderFooter,
  type NotesPageSettings,
  newId,
  type OwnTheme,
  type ShowSettings,
  type SlideAnimation,
  type SlideComment,
  type SlideData,
  type SlideElement,
  type SlideField,
  type SlideHeaderFooter,
  type SlideNarration,
  type SlideTable,
  type SlideTransition,
  type StageGuides,
} from './records'
import { color, embedded, fontList } from './safeValues'
import { WIDE_STAGE_W } from './stage'
import { themeOf } from './themes'

const FAR = 100_000 // px
export const MOST_ROWS = 1000
export const MOST_COLUMNS = 100

const place = within(-FAR, FAR)
const length = within(0, FAR)
const seconds = within(0, 86_400)
const anyNumber = within(-Number.MAX_SAFE_INTEGER, Number.MAX_SAFE_INTEGER)
const word = matching(/^[\w-]{1,60}$/) // the id of an entry of a built-in list
const id: Cleaner<string> = value => text(value) || undefined

const cell: Cleaner<string> = value => (typeof value === 'number' ? String(value) : (text(value) ?? ''))
const row: Cleaner<string[]> = value => listOf(cell)(value)?.slice(0, MOST_COLUMNS)
export const cleanRows: Cleaner<string[][]> = value => listOf(row)(value)?.slice(0, MOST_ROWS)

const margins: Cleaner<number[]> = value => {
  const measures = listOf(within(0, FAR))(value)
  return measures?.length === CELL_MARGINS.length ? measures : undefined
}

const cellLook = recordWith<CellLook>({
  fill: color,
  color,
  bold: flag,
  align: among('left', 'center', 'right', 'justify'),
  valign: among('top', 'middle', 'bottom'),
  margins,
  cols: within(1, MOST_COLUMNS),
  rows: within(1, MOST_ROWS),
  text: cleanText,
})

const cleanTable = recordWith<SlideTable>(
  {
    rows: cleanRows,
    header: flag,
    banded: flag,
    color,
    bare: flag,
    line: color,
    looks: listOf(listOf(cellLook)),
    widths: listOf(within(0.001, 1e9)),
    heights: listOf(within(0.001, 1e9)),
    margins,
  },
  { rows: NEEDED },
)

const levelLook = recordWith<LevelLook>({
  scale: within(0.1, 10),
  color,
  bullet: value => (bulletOf(value) ? text(value) : undefined),
  room: value => (roomOf(value) ? text(value) : undefined),
  plain: flag,
})

const cleanAction = recordWith<ElementAction>(
  {
    kind: among('next', 'prev', 'first', 'last', 'back', 'end', 'slide', 'url', 'none'),
    slide: text,
    url: text,
  },
  { kind: NEEDED },
)

const cleanWide = recordWith<NonNullable<SlideElement['wide']>>(
  { x: place, y: place, w: length, h: length, sizes: listOf(within(1, 4000)) },
  { x: NEEDED, y: NEEDED, w: NEEDED, h: NEEDED, sizes: [] },
)

const elementFields = recordWith<SlideElement>(
  {
    id,
    kind: among(...ELEMENT_KINDS),
    x: place,
    y: place,
    w: length,
    h: length,
    z: anyNumber,
    rot: within(-3600, 3600),
    flipH: flag,
    flipV: flag,
    name: text,
    alt: text,
    hide: flag,
    carried: word,
    from: word,
    wide: cleanWide,
    over: recordWith<NonNullable<SlideElement['over']>>({ x: place, w: length }, { x: NEEDED, w: NEEDED }),
    deco: flag,
    shadow: flag,
    glow: color,
    action: cleanAction,
    lang: word,
    noProof: flag,
    anim: recordWith<LegacyAnim>({ effect: word, order: anyNumber }, { effect: 'fade', order: 0 }),
    text: cleanText,
    ph: among('title', 'subtitle', 'body'),
    size: within(1, 4000),
    color,
    font: fontList,
    bold: flag,
    align: among('start', 'center', 'end', 'justify', 'left', 'right'),
    valign: among('top', 'middle', 'bottom'),
    caps: flag,
    spacing: within(-1000, 1000),
    lineHeight: within(0.1, 20),
    dir: among('rtl', 'ltr'),
    cols: within(1, 16),
    levels: listOf(levelLook),
    textShadow: flag,
    textGlow: color,
    textLine: color,
    field: among('slidenum', 'date', 'footer'),
    fmt: among(...DATE_CHOICES),
    fill: color,
    line: color,
    lineW: within(0, 2000),
    shape: word,
    guides: notEmpty(byName(within(-1000, 1000))),
    src: embedded,
    drawing: text,
    path: text,
    vw: length,
    vh: length,
    alpha: within(0, 1),
    pencil: flag,
    table: cleanTable,
    media: among('audio', 'video'),
    poster: embedded,
    online: text,
    target: text,
  },
  { kind: NEEDED, x: NEEDED, id: '', y: 0, w: 100, h: 100 },
)

/** Its id is empty where the stored one is of no use. */
export const cleanElement: Cleaner<SlideElement> = value => {
  const el = elementFields(value)
  return el?.kind === 'table' && !el.table?.rows.length ? { ...el, table: { rows: [['']] } } : el
}

/** An element is stored under its id: one without, or with that of another, would be lost. */
const cleanElements: Cleaner<SlideElement[]> = value => {
  const taken = new Set([''])
  return listOf(cleanElement)(value)?.map(el => {
    const unique = taken.has(el.id) ? { ...el, id: newId() } : el
    taken.add(unique.id)
    return unique
  })
}

const cleanTransition = recordWith<SlideTransition>(
  {
    kind: word,
    dur: seconds,
    opt: word,
    sound: value => word(value) ?? embedded(value),
    click: flag,
    after: seconds,
  },
  { kind: 'none', dur: 0 },
)

const points: Cleaner<number[]> = value => {
  const range = listOf(within(0, 10_000))(value)
  return range?.length === 2 && range.every(Number.isInteger) ? range : undefined
}

const way: Cleaner<number[]> = value => {
  const numbers = listOf(within(-100_000, 100_000))(value)
  return numbers && numbers.length >= 2 && numbers.length % 2 === 0 ? numbers : undefined
}

const cleanAnimation = recordWith<SlideAnimation>(
  {
    id,
    el: id,
    type: among('entr', 'emph', 'exit', 'path'),
    effect: word,
    opt: text,
    start: among('click', 'with', 'after'),
    dur: seconds,
    delay: seconds,
    trigger: id,
    way,
    points,
  },
  { id: NEEDED, el: NEEDED, type: NEEDED, effect: NEEDED, start: 'click', dur: 0.5, delay: 0 },
)

const cleanComment = recordWith<SlideComment>(
  { id, author: text, text, at: within(0, 8.64e15), done: flag },
  { id: NEEDED, text: NEEDED, author: '', at: 0 },
)

export const SLIDE_CLEANERS: Cleaners<Pick<SlideData, SlideField>> = {
  layout: word,
  bg: color,
  transition: cleanTransition,
  notes: text,
  hidden: flag,
  section: text,
  sectionMark: word,
  comments: listOf(cleanComment),
  anims: listOf(cleanAnimation),
  narration: recordWith<SlideNarration>({ src: embedded, dur: seconds }, { src: NEEDED, dur: 0 }),
  hideMaster: flag,
  backdrop: embedded,
  fileLayout: word,
  from: word,
}

const cleanSlide = recordWith<SlideData>(
  { id: text, els: cleanElements, ...SLIDE_CLEANERS },
  { id: '', layout: 'blank', els: [] },
)

const sixColors: Cleaner<string[]> = value => {
  const colors = listOf(color)(value)
  return colors?.length === 6 ? colors : undefined
}

const index: Cleaner<number> = value => (Number.isInteger(value) ? (value as number) : undefined)

/** What a deck stores beside its slides. */
export type DeckProperties = Omit<DeckData, 'slides' | 'master'> & { hf?: SlideHeaderFooter }

const backing: Cleaners<FileBacking> = { id: word, bg: color, backdrop: embedded, els: cleanElements }

const cleanDesign = recordWith<FileDesign>(
  {
    masters: listOf(recordWith<FileBacking>(backing, { id: NEEDED, els: [] })),
    layouts: listOf(
      recordWith<FileLayout>(
        { ...backing, master: word, layout: word, hidesMaster: flag, boxes: cleanElements },
        { id: NEEDED, master: NEEDED, els: [], boxes: [] },
      ),
    ),
    changed: cleanElements,
    gone: listOf(word),
  },
  { masters: NEEDED, layouts: NEEDED },
)

const cleanOwnTheme = recordWith<OwnTheme>(
  { bg: color, title: color, text: color, accents: sixColors, font: fontList, titleFont: fontList },
  { bg: NEEDED, title: NEEDED, text: NEEDED, accents: NEEDED, font: NEEDED, titleFont: NEEDED },
)

const FILE_PROPERTIES: Cleaners<Omit<DeckProperties, 'hf'>> = {
  theme: word,
  dir: among('rtl', 'ltr'),
  look: recordWith<DeckLook>({
    own: cleanOwnTheme,
    variant: index,
    colors: word,
    fonts: word,
    effects: word,
    bgStyle: index,
    size: among('4:3', '16:9'),
    stageW: within(300, WIDE_STAGE_W),
    resized: among('fit', 'max'),
  }),
  show: recordWith<ShowSettings>({
    type: among('window', 'kiosk'),
    loop: flag,
    noNarration: flag,
    noAnimation: flag,
    useTimings: flag,
    range: recordWith<{ from: number; to: number }>({ from: index, to: index }, { from: NEEDED, to: NEEDED }),
    custom: text,
    penColor: color,
    laserColor: color,
    mediaControls: flag,
  }),
  customShows: listOf(
    recordWith<CustomShow>({ id, name: text, slides: listOf(text) }, { id: NEEDED, name: '', slides: [] }),
  ),
  sensitivity: cleanSensitivity,
  handout: recordWith<HandoutSettings>({ perPage: among(1, 2, 3, 4, 6, 9), landscape: flag }, { perPage: 6 }),
  notesMaster: recordWith<NotesPageSettings>({ landscape: flag, size: within(1, 400) }),
  nh: recordWith<NotesHeaderFooter>({ header: text, footer: text, date: flag, number: flag }),
  guides: recordWith<StageGuides>({ x: listOf(place), y: listOf(place) }, { x: [], y: [] }),
  design: cleanDesign,
}

export const PROPERTY_CLEANERS: Cleaners<DeckProperties> = {
  ...FILE_PROPERTIES,
  hf: recordWith<SlideHeaderFooter>({
    date: among('auto', 'fixed'),
    dateFormat: among(...DATE_CHOICES),
    dateText: text,
    footer: text,
    number: flag,
    notOnTitle: flag,
    all: flag,
  }),
}

const deckFields = recordWith<DeckData>(
  { ...FILE_PROPERTIES, slides: listOf(cleanSlide), master: cleanElements },
  { slides: NEEDED, theme: '' },
)

/** Undefined for what has no list of slides. */
export const cleanDeck: Cleaner<DeckData> = value => {
  const deck = deckFields(value)
  const dir = deck && (deck.dir ?? wordsDirection(deck.slides))
  return deck && { ...deck, theme: themeOf(deck.theme).id, ...(dir && { dir }) }
}
