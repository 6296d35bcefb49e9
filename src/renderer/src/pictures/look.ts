// Picture looks: what is laid over a picture without touching its pixels.

import {
  among,
  type Cleaner,
  inOrder,
  matching,
  NEEDED,
  recordWith,
  rounded,
  within,
} from '../../../common/cleaning'

const BORDER_DASHES = ['solid', 'dashed', 'dotted', 'double'] as const
export type BorderDash = (typeof BORDER_DASHES)[number]

export interface PictureBorder {
  color: string // "#" and six digits
  width: number // px
  dash?: BorderDash
}

/** A missing field leaves the picture as it is. */
export interface PictureLook {
  brightness?: number // per cent of change, -100 to 100
  contrast?: number
  saturation?: number // per cent of the picture's own, 0 to 400
  tone?: number // -2 (cool) to 2 (warm)
  recolor?: string // id of a row of RECOLORS
  transparency?: number // per cent
  shape?: string // id of a row of SHAPES
  border?: PictureBorder
  shadow?: string // id of a row of SHADOWS
  glow?: string // id of a row of GLOWS
  soft?: number // width of the soft edge in px
  reflect?: number // strength of the reflection, 0 to 1
}

export type PictureAttrs = Record<string, any>

export const RECOLORS = [
  { id: 'gray', label: 'تدرج رمادي', filter: 'grayscale(1)' },
  { id: 'sepia', label: 'بني داكن', filter: 'sepia(0.9)' },
  { id: 'washout', label: 'باهت', filter: 'brightness(1.45) contrast(0.45)' },
  { id: 'bw', label: 'أبيض وأسود', filter: 'grayscale(1) contrast(100)' },
  { id: 'blue', label: 'تلوين أزرق', filter: 'grayscale(1) sepia(1) hue-rotate(170deg) saturate(3)' },
  { id: 'green', label: 'تلوين أخضر', filter: 'grayscale(1) sepia(1) hue-rotate(60deg) saturate(2.5)' },
  { id: 'red', label: 'تلوين أحمر', filter: 'grayscale(1) sepia(1) hue-rotate(-40deg) saturate(3.5)' },
  { id: 'orange', label: 'تلوين برتقالي', filter: 'grayscale(1) sepia(1) saturate(3)' },
  { id: 'purple', label: 'تلوين بنفسجي', filter: 'grayscale(1) sepia(1) hue-rotate(230deg) saturate(2.5)' },
]

export const SATURATIONS = [0, 33, 66, 100, 133, 200, 300, 400]

export const TONES = [
  { value: -2, label: 'بارد جدًا' },
  { value: -1, label: 'بارد' },
  { value: 0, label: 'عادي' },
  { value: 1, label: 'دافئ' },
  { value: 2, label: 'دافئ جدًا' },
]

/** Of brightness and of contrast. */
export const CORRECTIONS = [-40, -20, 0, 20, 40]

export const TRANSPARENCIES = [0, 15, 30, 50, 65, 80, 95]

export interface PictureShape {
  id: string
  label: string
  points?: [x: number, y: number][] // per cent of the picture's box
}

export const SHAPES: PictureShape[] = [
  { id: 'rect', label: 'مستطيل' },
  { id: 'round', label: 'مستطيل مستدير' },
  { id: 'oval', label: 'شكل بيضاوي' },
  {
    id: 'diamond',
    label: 'معيّن',
    points: [
      [50, 0],
      [100, 50],
      [50, 100],
      [0, 50],
    ],
  },
  {
    id: 'triangle',
    label: 'مثلث',
    points: [
      [50, 0],
      [100, 100],
      [0, 100],
    ],
  },
  {
    id: 'pentagon',
    label: 'خماسي',
    points: [
      [50, 0],
      [100, 38],
      [82, 100],
      [18, 100],
      [0, 38],
    ],
  },
  {
    id: 'hexagon',
    label: 'سداسي',
    points: [
      [25, 0],
      [75, 0],
      [100, 50],
      [75, 100],
      [25, 100],
      [0, 50],
    ],
  },
  {
    id: 'octagon',
    label: 'ثماني',
    points: [
      [30, 0],
      [70, 0],
      [100, 30],
      [100, 70],
      [70, 100],
      [30, 100],
      [0, 70],
      [0, 30],
    ],
  },
  {
    id: 'star',
    label: 'نجمة',
    points: [
      [50, 0],
      [61, 35],
      [98, 35],
      [68, 57],
      [79, 91],
      [50, 70],
      [21, 91],
      [32, 57],
      [2, 35],
      [39, 35],
    ],
  },
  {
    id: 'arrow',
    label: 'سهم',
    points: [
      [0, 25],
      [60, 25],
      [60, 0],
      [100, 50],
      [60, 100],
      [60, 75],
      [0, 75],
    ],
  },
  {
    id: 'parallelogram',
    label: 'متوازي أضلاع',
    points: [
      [25, 0],
      [100, 0],
      [75, 100],
      [0, 100],
    ],
  },
]

export const SHADOWS = [
  { id: 'outer', label: 'ظل خارجي', x: 4, y: 4, blur: 8, alpha: 0.45 },
  { id: 'below', label: 'ظل أسفل', x: 0, y: 8, blur: 10, alpha: 0.45 },
  { id: 'center', label: 'ظل حول الصورة', x: 0, y: 0, blur: 14, alpha: 0.55 },
  { id: 'deep', label: 'ظل عميق', x: 8, y: 10, blur: 20, alpha: 0.6 },
]

export const GLOWS = [
  { id: 'blue', label: 'توهج أزرق', color: '#4a90e2' },
  { id: 'gold', label: 'توهج ذهبي', color: '#f2b705' },
  { id: 'green', label: 'توهج أخضر', color: '#3bb273' },
  { id: 'red', label: 'توهج أحمر', color: '#e15554' },
]

export const SOFT_EDGES = [0, 5, 10, 25]

export const REFLECTIONS = [
  { value: 0, label: 'بلا انعكاس' },
  { value: 0.25, label: 'انعكاس خفيف' },
  { value: 0.5, label: 'انعكاس واضح' },
]

export const PICTURE_STYLES: { id: string; label: string; look: PictureLook }[] = [
  { id: 'none', label: 'بسيط', look: {} },
  {
    id: 'white',
    label: 'إطار أبيض مع ظل',
    look: { border: { color: '#ffffff', width: 8 }, shadow: 'outer' },
  },
  { id: 'black', label: 'إطار أسود سميك', look: { border: { color: '#000000', width: 9 } } },
  { id: 'double', label: 'إطار مزدوج', look: { border: { color: '#333333', width: 6, dash: 'double' } } },
  { id: 'round', label: 'حواف مستديرة', look: { shape: 'round', shadow: 'below' } },
  {
    id: 'roundframe',
    label: 'مستدير بإطار',
    look: { shape: 'round', border: { color: '#5b6b7b', width: 4 } },
  },
  {
    id: 'oval',
    label: 'بيضاوي',
    look: { shape: 'oval', border: { color: '#ffffff', width: 5 }, shadow: 'center' },
  },
  {
    id: 'ovalblack',
    label: 'بيضاوي بإطار أسود',
    look: { shape: 'oval', border: { color: '#222222', width: 5 } },
  },
  { id: 'reflect', label: 'انعكاس', look: { reflect: 0.5 } },
  { id: 'roundreflect', label: 'مستدير منعكس', look: { shape: 'round', reflect: 0.25 } },
  { id: 'soft', label: 'حواف ناعمة', look: { soft: 16 } },
  { id: 'glow', label: 'توهج', look: { glow: 'blue', shape: 'round' } },
  { id: 'deep', label: 'ظل عميق', look: { shadow: 'deep' } },
  { id: 'gold', label: 'إطار ذهبي', look: { border: { color: '#c9a227', width: 7 }, shadow: 'outer' } },
]

/** What each effect does stands in `effects.ts`. */
export const ARTISTIC = [
  { id: 'pencil', label: 'رسم بالقلم الرصاص' },
  { id: 'blur', label: 'ضبابي' },
  { id: 'mosaic', label: 'فسيفساء' },
  { id: 'poster', label: 'ملصق' },
  { id: 'emboss', label: 'نقش بارز' },
  { id: 'negative', label: 'سالب' },
]

/** What leaves the picture as it is goes unsaid. */
const but =
  <T>(neutral: T, clean: Cleaner<T>): Cleaner<T> =>
  value => {
    const cleaned = clean(value)
    return cleaned === neutral ? undefined : cleaned
  }

const idIn = (rows: readonly { id: string }[]) => among(...rows.map(({ id }) => id))

const ofFields = inOrder<PictureLook>({
  brightness: but(0, within(-100, 100)),
  contrast: but(0, within(-100, 100)),
  saturation: but(100, within(0, 400)),
  tone: but(0, rounded(-2, 2)),
  transparency: but(0, within(0, 100)),
  soft: but(0, within(0, 1000)),
  reflect: but(0, within(0, 1)),
  recolor: idIn(RECOLORS),
  shape: idIn(SHAPES.slice(1)),
  shadow: idIn(SHADOWS),
  glow: idIn(GLOWS),
  border: recordWith<PictureBorder>(
    {
      color: matching(/^#[0-9a-f]{6}$/i),
      width: but(0, within(0, 100)),
      dash: but('solid', among(...BORDER_DASHES)),
    },
    { width: NEEDED, color: '#000000' },
  ),
})

/** Only what changes the picture, within its bounds: looks come from files and pages, and end in style text. */
export const cleanLook = (value: unknown): PictureLook => ofFields(value) ?? {}

export function lookOf(attrs: PictureAttrs): PictureLook {
  return cleanLook(parse(attrs.fx))
}

/** The record in a text attribute; null for none, and for one that cannot be read. */
export function parse(text: unknown): unknown {
  if (typeof text !== 'string') return null
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

export function shapeOf(id: string | undefined): PictureShape | undefined {
  return SHAPES.find(shape => shape.id === id)
}

/** The colours of a look as filter functions, the same for a page and for a canvas. */
export function colorFilter(look: PictureLook): string {
  const { brightness, contrast, saturation, tone, recolor } = look
  const parts: string[] = []
  if (brightness) parts.push(`brightness(${short(1 + brightness / 100)})`)
  if (contrast) parts.push(`contrast(${short(1 + contrast / 100)})`)
  if (saturation !== undefined && saturation !== 100) parts.push(`saturate(${short(saturation / 100)})`)
  if (tone && tone > 0) parts.push(`sepia(${short(tone * 0.18)})`)
  if (tone && tone < 0) parts.push(`hue-rotate(${tone * 9}deg) saturate(${short(1 - tone * 0.06)})`)
  const row = RECOLORS.find(({ id }) => id === recolor)
  if (row) parts.push(row.filter)
  return parts.join(' ')
}

const short = (value: number) => Number(value.toFixed(6))

/** The shadows around a picture as filter functions. A canvas has more px than the page: `scale` times as many. */
export function outerShadows(look: PictureLook, scale = 1): string[] {
  const shadow = SHADOWS.find(({ id }) => id === look.shadow)
  const glow = GLOWS.find(({ id }) => id === look.glow)
  const shadows: string[] = []
  if (shadow) {
    const { x, y, blur, alpha } = shadow
    shadows.push(dropShadow(x, y, blur / 2, `rgba(0,0,0,${alpha})`, scale))
  }
  if (glow) shadows.push(dropShadow(0, 0, 7, glow.color, scale))
  return shadows
}

/** A line around a cut-out shape: four hard shadows, since a border would follow the box. */
export function outline({ border }: PictureLook, scale = 1): string[] {
  if (!border) return []
  const { width, color } = border
  const sides = [
    [width, 0],
    [-width, 0],
    [0, width],
    [0, -width],
  ]
  return sides.map(([x, y]) => dropShadow(x, y, 0, color, scale))
}

const dropShadow = (x: number, y: number, blur: number, color: string, scale: number) =>
  `drop-shadow(${x * scale}px ${y * scale}px ${blur * scale}px ${color})`
