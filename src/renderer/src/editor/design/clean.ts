// Design records from files, storage and other devices: tested before anything draws with them.
import { type Fields, inRange, oneOf, recordOf } from '../../../../common/cleaning'
import {
  cleanColorScheme,
  cleanFontScheme,
  EFFECTS,
  identity,
  isHex,
  isId,
  nameOf,
  safeFont,
  safeTokenColor,
} from '../../themes'
import type {
  DesignSettings,
  HeadingLook,
  PageBorder,
  PageFill,
  ParagraphSpacing,
  StyleSet,
  Watermark,
} from './types'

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

export const SAFE_IMAGE = /^data:image\/(png|jpeg|gif|bmp|webp);base64,[A-Za-z0-9+/=]+$/
export const MAX_IMAGE = 4 * 1024 * 1024 // characters

const isImage = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= MAX_IMAGE && SAFE_IMAGE.test(value)

const idsOf = <Id extends string>(rows: { id: Id }[]): Id[] => rows.map(row => row.id)

const spacing = ({ before, after, line }: Fields) => ({
  before: inRange(before, 0, 200, 0),
  after: inRange(after, 0, 200, 8),
  line: inRange(line, 0.5, 5, 1.15),
})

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
