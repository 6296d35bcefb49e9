// Design records from files, storage and other devices: tested before anything draws with them.
import {
  among,
  type Cleaner,
  type Cleaners,
  filledWith,
  flag,
  inRange,
  matching,
  NEEDED,
  ofKind,
  recordOf,
  recordWith,
  text,
} from '../../../../common/cleaning'
import {
  cleanColorScheme,
  cleanFontScheme,
  EFFECTS,
  HEX,
  IDENTITY,
  safeFont,
  safeTokenColor,
  schemeId,
  schemeName,
} from '../../themes'
import type {
  DesignSettings,
  HeadingLook,
  PageBorder,
  PageFill,
  ParagraphSpacing,
  PictureWatermark,
  Spacing,
  StyleSet,
  TextWatermark,
  Watermark,
} from './types'

/**
 * The ids are also the list that borderOf accepts, so a new row here is let through there without
 * another change.
 */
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

/**
 * The pattern is anchored at both ends and allows only base64 characters after the comma, so no
 * quote or bracket can follow the data and end the CSS or markup around it. SVG is not among the
 * types, and a prefix without data does not match.
 */
export const SAFE_IMAGE = /^data:image\/(png|jpeg|gif|bmp|webp);base64,[A-Za-z0-9+/=]+$/
/**
 * Counts the whole data URL, prefix included. Base64 spends 4 characters on 3 bytes, so 4194304
 * characters hold a picture of just under 3 MiB.
 */
export const MAX_IMAGE = 4 * 1024 * 1024 // characters

/**
 * The length is tested first, so the pattern never runs over a longer string.
 */
const image: Cleaner<string> = value =>
  typeof value === 'string' && value.length <= MAX_IMAGE && SAFE_IMAGE.test(value) ? value : undefined

/**
 * Takes no scheme names, unlike the cleaner below: watermarks, fills and borders hold their
 * colours outright.
 */
const hex = matching(HEX)
/** Also a colour's name in the scheme. What is none of both is the usual one. */
const color = (usual: string) => (value: unknown) => (value ? safeTokenColor(value, usual) : undefined)
/**
 * A missing font stays undefined, so that a heading without one goes on using the heading font of
 * the design. Only a name that was given is replaced when it is bad.
 */
const font = (value: unknown) => (value ? safeFont(value, 'Calibri') : undefined)

const idsOf = <Id extends string>(rows: { id: Id }[]): Id[] => rows.map(row => row.id)

const SPACING: Cleaners<Spacing> = {
  before: inRange(0, 200),
  after: inRange(0, 200),
  line: inRange(0.5, 5),
}
const USUAL_SPACING: Spacing = { before: 0, after: 8, line: 1.15 }

const cleanSpacing = recordWith<ParagraphSpacing>(
  { id: schemeId, name: schemeName, ...SPACING },
  { ...IDENTITY, ...USUAL_SPACING },
)

/**
 * Repairs field by field and never refuses, so even null or a number comes out as a plain 12 point
 * heading in dk2.
 */
const cleanHeading = filledWith<HeadingLook>(
  {
    size: inRange(4, 96),
    color: color('dk2'),
    bold: Boolean,
    italic: Boolean,
    caps: Boolean,
    underline: () => undefined, // only from a changed style, as are other alignments
    align: among('center'),
    line: among('top', 'bottom', 'both'),
    lineColor: color('dk2'),
    shade: color('lt2'),
    before: inRange(0, 200),
    after: inRange(0, 200),
    lineSpacing: inRange(0.5, 10),
    font,
  },
  { size: 12, color: 'dk2', bold: false, italic: false, caps: false, before: 0, after: 0 },
)

/**
 * Whatever id a record brings, it leaves with 'custom', the one id for which designOf looks at
 * customStyleSet. A set from a file therefore cannot stand in for a built-in row.
 */
export const cleanStyleSet = recordWith<StyleSet>(
  {
    id: among('custom'),
    name: schemeName,
    body: filledWith(SPACING, USUAL_SPACING),
    // The count is the only reason to refuse the headings, as cleanHeading repairs the entries.
    // Five of them give undefined, and since headings are needed the whole set is dropped.
    headings: value => (Array.isArray(value) && value.length === 6 ? value.map(cleanHeading) : undefined),
  },
  { headings: NEEDED, id: 'custom', name: 'من الملف', body: USUAL_SPACING },
)

/**
 * Blank text is refused. The cut at 120 counts UTF-16 units and can split a pair, as with an emoji
 * at units 120 and 121; the half left at the end is then removed, which leaves 119.
 */
const words: Cleaner<string> = value =>
  text(value)?.trim()
    ? text(value)!
        .slice(0, 120)
        .replace(/[\ud800-\udbff]$/, '')
    : undefined

/**
 * The kind decides which fields are read. Without its picture or its words a watermark is dropped,
 * while other bad fields take their usual values.
 */
export const cleanWatermark = ofKind<Watermark>({
  picture: recordWith<PictureWatermark>(
    { kind: among('picture'), src: image, scale: inRange(0, 500), washout: flag },
    { kind: NEEDED, src: NEEDED, scale: 0, washout: true },
  ),
  text: recordWith<TextWatermark>(
    {
      kind: among('text'),
      text: words,
      font,
      size: inRange(0, 300),
      color: hex,
      semitransparent: flag,
      layout: among('diagonal', 'horizontal'),
    },
    {
      kind: NEEDED,
      text: NEEDED,
      font: 'Calibri',
      size: 0,
      color: '#C0C0C0',
      semitransparent: true,
      layout: 'diagonal',
    },
  ),
})

export const cleanPageFill = ofKind<PageFill>({
  gradient: recordWith<Extract<PageFill, { kind: 'gradient' }>>(
    { kind: among('gradient'), from: hex, to: hex, angle: inRange(0, 360) },
    { kind: NEEDED, from: NEEDED, to: NEEDED, angle: 180 },
  ),
  picture: recordWith<Extract<PageFill, { kind: 'picture' }>>(
    { kind: among('picture'), src: image },
    { kind: NEEDED, src: NEEDED },
  ),
})

/**
 * Fills the gaps in a sides record that was given; the default in borderOf serves where there is
 * none. So { top: true } draws the top alone, while a border without sides gets all four.
 */
const NO_SIDES = { top: false, right: false, bottom: false, left: false }

const borderOf = recordWith<PageBorder>(
  {
    setting: among('box', 'shadow', '3d', 'custom'),
    style: among(...idsOf(BORDER_STYLES)),
    art: among('', ...idsOf(BORDER_ARTS)),
    color: hex,
    width: inRange(0.25, 31),
    sides: filledWith({ top: Boolean, right: Boolean, bottom: Boolean, left: Boolean }, NO_SIDES),
    applyTo: among('all', 'first', 'exceptFirst'),
    offsetFrom: among('page', 'text'),
    offset: inRange(0, 31),
  },
  {
    setting: 'box',
    style: 'single',
    art: '',
    color: '#000000',
    width: 1,
    sides: { top: true, right: true, bottom: true, left: true },
    applyTo: 'all',
    offsetFrom: 'page',
    offset: 24,
  },
)

/**
 * A border with no side left would draw nothing, so it counts as a bad record and becomes null in
 * cleanDesign.
 */
export const cleanPageBorder: Cleaner<PageBorder> = value => {
  const border = borderOf(value)
  return border && Object.values(border.sides).includes(true) ? border : undefined
}

/**
 * The fields whose bad values turn into null. Because satisfies keeps the exact keys, a field
 * added here also leaves the type of cleanOthers below.
 */
const RECORDS = {
  colorScheme: cleanColorScheme,
  fontScheme: cleanFontScheme,
  customStyleSet: cleanStyleSet,
  paragraphSpacing: cleanSpacing,
  watermark: cleanWatermark,
  pageFill: cleanPageFill,
  pageBorder: cleanPageBorder,
} satisfies Partial<Cleaners<DesignSettings>>

const cleanOthers = recordWith<Partial<Omit<DesignSettings, keyof typeof RECORDS>>>({
  themeId: schemeId,
  styleSet: schemeId,
  effect: among(...idsOf(EFFECTS)),
  // A number out of range becomes 11, but something that is no number is left out: 200 gives 11,
  // '12' gives nothing.
  bodySize: value => (typeof value === 'number' ? (inRange(4, 96)(value) ?? 11) : undefined),
})

/**
 * The design fields among a document's settings. A bad record comes out as null, so that it also takes away
 * what it is laid over; a bad id, effect or size is left out.
 */
export function cleanDesign(value: unknown): Partial<DesignSettings> {
  const input = recordOf(value) ?? {}
  // A field that is absent stays absent, so spreading the result over other settings leaves theirs
  // in place; a null would replace them.
  const records = Object.entries(RECORDS).flatMap(([name, clean]) =>
    input[name] === undefined ? [] : [[name, clean(input[name]) ?? null]],
  )
  return { ...cleanOthers(input), ...Object.fromEntries(records) }
}
