// Design records from files, storage and other devices: tested before anything draws with them.
import { isHex, safeTokenColor } from './colors'
import type {
  ColorScheme,
  DesignSettings,
  EffectId,
  FontScheme,
  HeadingLook,
  PageBorder,
  PageFill,
  ParagraphSpacing,
  StyleSet,
  Watermark,
} from './types'

/** The effects that a design puts on drawings. */
export const EFFECTS: { id: EffectId; name: string }[] = [
  { id: 'none', name: 'بدون' },
  { id: 'subtle', name: 'ظل خفيف' },
  { id: 'shadow', name: 'ظل قوي' },
  { id: 'glow', name: 'توهج' },
  { id: 'bevel', name: 'بارز' },
  { id: 'soft', name: 'حواف ناعمة' },
]

export const BORDER_STYLES = [
  { id: 'single', name: 'خط متصل' },
  { id: 'dotted', name: 'منقط' },
  { id: 'dashed', name: 'متقطع' },
  { id: 'dotDash', name: 'نقطة وشرطة' },
  { id: 'double', name: 'مزدوج' },
  { id: 'triple', name: 'ثلاثي' },
  { id: 'thickThin', name: 'سميك ورفيع' },
  { id: 'thinThick', name: 'رفيع وسميك' },
  { id: 'wave', name: 'متموج' },
]

export const BORDER_ARTS = [
  { id: 'stars', name: 'نجوم' },
  { id: 'hearts', name: 'قلوب' },
  { id: 'basicBlackDots', name: 'نقاط' },
  { id: 'basicBlackSquares', name: 'مربعات' },
  { id: 'triangles', name: 'مثلثات' },
]

export const SAFE_ID = /^[a-z0-9_-]{1,40}$/i
export const SAFE_FONT = /^[\p{L}\p{N} _-]{1,60}$/u
export const SAFE_IMAGE = /^data:image\/(png|jpeg|gif|bmp|webp);base64,[A-Za-z0-9+/=]+$/
const MAX_IMAGE = 4 * 1024 * 1024 // characters

type Fields = Record<string, unknown>

function recordOf(value: unknown): Fields | null {
  return value && typeof value === 'object' && !Array.isArray(value) ? (value as Fields) : null
}

export function safeFont(value: unknown, fallback: string): string {
  return typeof value === 'string' && SAFE_FONT.test(value) ? value : fallback
}

const isId = (value: unknown): value is string => typeof value === 'string' && SAFE_ID.test(value)

const isImage = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= MAX_IMAGE && SAFE_IMAGE.test(value)

/** A number outside its range is not trusted at all, so it isn't brought to the bound. */
function inRange(value: unknown, least: number, most: number, fallback: number): number {
  return typeof value === 'number' && value >= least && value <= most ? value : fallback
}

function nameOf(value: unknown, fallback: string): string {
  const name = typeof value === 'string' || typeof value === 'number' ? String(value).slice(0, 60) : ''
  return name.replace(/[\ud800-\udbff]$/, '') || fallback
}

function oneOf<Id extends string>(value: unknown, ids: readonly Id[], fallback: Id): Id {
  return ids.includes(value as Id) ? (value as Id) : fallback
}

const idsOf = <Id extends string>(rows: { id: Id }[]): Id[] => rows.map(row => row.id)

const identity = ({ id, name }: Fields) => ({
  id: isId(id) ? id : 'custom',
  name: nameOf(name, 'مخصص'),
})

const spacing = ({ before, after, line }: Fields) => ({
  before: inRange(before, 0, 200, 0),
  after: inRange(after, 0, 200, 8),
  line: inRange(line, 0.5, 5, 1.15),
})

export function cleanColorScheme(value: unknown): ColorScheme | null {
  const record = recordOf(value)
  if (!record) return null
  const { dk2, lt2, hlink, folHlink, soft } = record
  const accents = Array.isArray(record.accents) ? record.accents.slice(0, 6) : []
  if (!isHex(dk2) || !isHex(lt2) || accents.length < 6 || !accents.every(isHex)) return null
  return {
    ...identity(record),
    dk2,
    lt2,
    accents,
    hlink: isHex(hlink) ? hlink : '#0563C1',
    folHlink: isHex(folHlink) ? folHlink : '#954F72',
    ...(isHex(soft) ? { soft } : {}),
  }
}

export function cleanFontScheme(value: unknown): FontScheme | null {
  const record = recordOf(value)
  if (!record) return null
  return {
    ...identity(record),
    heading: safeFont(record.heading, 'Calibri'),
    body: safeFont(record.body, 'Calibri'),
  }
}

export function cleanSpacing(value: unknown): ParagraphSpacing | null {
  const record = recordOf(value)
  return record && { ...identity(record), ...spacing(record) }
}

export function cleanStyleSet(value: unknown): StyleSet | null {
  const record = recordOf(value)
  const headings = record?.headings
  if (!record || !Array.isArray(headings) || headings.length !== 6) return null
  return {
    id: 'custom',
    name: nameOf(record.name, 'من الملف'),
    body: spacing(recordOf(record.body) ?? {}),
    headings: headings.map(cleanHeading),
  }
}

function cleanHeading(value: unknown): HeadingLook {
  const heading = recordOf(value) ?? {}
  const { line, lineColor, shade, font } = heading
  return {
    size: inRange(heading.size, 4, 96, 12),
    color: safeTokenColor(heading.color, 'dk2'),
    bold: !!heading.bold,
    italic: !!heading.italic,
    caps: !!heading.caps,
    ...(heading.align === 'center' ? { align: 'center' } : {}),
    ...(line === 'top' || line === 'bottom' || line === 'both' ? { line } : {}),
    ...(lineColor ? { lineColor: safeTokenColor(lineColor, 'dk2') } : {}),
    ...(shade ? { shade: safeTokenColor(shade, 'lt2') } : {}),
    before: inRange(heading.before, 0, 200, 0),
    after: inRange(heading.after, 0, 200, 0),
    ...(font ? { font: safeFont(font, 'Calibri') } : {}),
  }
}

export function cleanWatermark(value: unknown): Watermark | null {
  const record = recordOf(value)
  if (record?.kind === 'picture') {
    const { src, scale, washout } = record
    if (!isImage(src)) return null
    return { kind: 'picture', src, scale: inRange(scale, 0, 500, 0), washout: washout !== false }
  }
  if (record?.kind !== 'text') return null
  const { text, font, size, color, semitransparent, layout } = record
  if (typeof text !== 'string' || !text.trim()) return null
  return {
    kind: 'text',
    text: text.slice(0, 120).replace(/[\ud800-\udbff]$/, ''),
    font: safeFont(font, 'Calibri'),
    size: inRange(size, 0, 300, 0),
    color: isHex(color) ? color : '#C0C0C0',
    semitransparent: semitransparent !== false,
    layout: layout === 'horizontal' ? 'horizontal' : 'diagonal',
  }
}

export function cleanPageFill(value: unknown): PageFill | null {
  const record = recordOf(value)
  if (record?.kind === 'gradient') {
    const { from, to, angle } = record
    return isHex(from) && isHex(to)
      ? { kind: 'gradient', from, to, angle: inRange(angle, 0, 360, 180) }
      : null
  }
  return record?.kind === 'picture' && isImage(record.src) ? { kind: 'picture', src: record.src } : null
}

export function cleanPageBorder(value: unknown): PageBorder | null {
  const record = recordOf(value)
  if (!record) return null
  const { top, right, bottom, left } = (record.sides ?? { top: 1, right: 1, bottom: 1, left: 1 }) as Fields
  const sides = { top: !!top, right: !!right, bottom: !!bottom, left: !!left }
  if (!Object.values(sides).includes(true)) return null
  return {
    setting: oneOf(record.setting, ['shadow', '3d', 'custom'], 'box' as PageBorder['setting']),
    style: oneOf(record.style, idsOf(BORDER_STYLES), 'single'),
    art: oneOf(record.art, idsOf(BORDER_ARTS), ''),
    color: isHex(record.color) ? record.color : '#000000',
    width: inRange(record.width, 0.25, 31, 1),
    sides,
    applyTo: oneOf(record.applyTo, ['first', 'exceptFirst'], 'all' as PageBorder['applyTo']),
    offsetFrom: record.offsetFrom === 'text' ? 'text' : 'page',
    offset: inRange(record.offset, 0, 31, 24),
  }
}

const RECORDS = {
  colorScheme: cleanColorScheme,
  fontScheme: cleanFontScheme,
  customStyleSet: cleanStyleSet,
  paragraphSpacing: cleanSpacing,
  watermark: cleanWatermark,
  pageFill: cleanPageFill,
  pageBorder: cleanPageBorder,
}

/**
 * The design fields among a document's settings. A bad record comes out as null, so that it also takes away
 * what it is laid over; a bad id, effect or size is left out.
 */
export function cleanDesign(value: unknown): Partial<DesignSettings> {
  const input = recordOf(value) ?? {}
  const design: Fields = {}
  for (const key of ['themeId', 'styleSet']) {
    if (isId(input[key])) design[key] = input[key]
  }
  if (EFFECTS.some(effect => effect.id === input.effect)) design.effect = input.effect
  if (typeof input.bodySize === 'number') design.bodySize = inRange(input.bodySize, 4, 96, 11)
  for (const [key, clean] of Object.entries(RECORDS)) {
    if (input[key] !== undefined) design[key] = clean(input[key])
  }
  return design as Partial<DesignSettings>
}
