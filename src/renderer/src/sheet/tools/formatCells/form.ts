// What the Format Cells dialog holds while it is open, and what its OK makes of a cell's style.

import { sameValue } from '../../model/plain'
import type { BorderLine, CellRange, CellStyle, Color } from '../../model/records'
import { activeTheme } from '../../model/theme'
import { codeOf, type NumberSettings, settingsOf } from './numberFormats'

/** Left and right go by the sheet's own order of columns. */
export type Side = 'top' | 'bottom' | 'left' | 'right' | 'insideH' | 'insideV' | 'bd' | 'bu'

/** Absent: untouched. Null: removed. */
export type Sides = Partial<Record<Side, BorderLine | null>>

export interface FormatForm {
  number: NumberSettings
  ha: NonNullable<CellStyle['ha']> | ''
  va: Exclude<CellStyle['va'], 'bottom' | undefined> | ''
  indent: string
  jd: boolean
  wrap: boolean
  shrink: boolean
  merge: boolean
  dir: 'ltr' | 'rtl' | ''
  vertical: boolean
  rot: number
  font: string
  size: string
  fontStyle: '' | 'i' | 'b' | 'bi'
  underline: NonNullable<CellStyle['ul']> | 'single' | ''
  strike: boolean
  script: 'super' | 'sub' | ''
  color?: Color
  /** A line style, or "none". */
  pen: string
  penColor?: Color
  sides: Sides
  fill?: Color
  pat?: CellStyle['pat']
  grad?: CellStyle['grad']
  /** The gradient's panel is open. */
  effects: boolean
  locked: boolean
  hiddenF: boolean
}

export interface TabProps {
  form: FormatForm
  set: (patch: Partial<FormatForm>) => void
}

const STACKED = 255
export const PLAIN_SIZE = 11

/** What a cell without a font of its own is written in. */
export const plainFont = (): string => activeTheme().fonts.body

export const clamp = (n: number, least: number, most: number): number => Math.max(least, Math.min(most, n))

export function formOf(style: CellStyle, merge: boolean): FormatForm {
  const { va, rot = 0, color, fill, pat, grad } = style
  return {
    number: settingsOf(style.fmt),
    ha: style.ha ?? '',
    va: va && va !== 'bottom' ? va : '',
    indent: String(style.indent ?? 0),
    jd: !!style.jd,
    wrap: !!style.wrap,
    shrink: !!style.shrink,
    merge,
    dir: style.dir ?? '',
    vertical: rot === STACKED,
    rot: rot === STACKED ? 0 : rot,
    font: style.font ?? plainFont(),
    size: String(style.size ?? PLAIN_SIZE),
    fontStyle: `${style.b ? 'b' : ''}${style.i ? 'i' : ''}`,
    underline: style.u ? (style.ul ?? 'single') : '',
    strike: !!style.strike,
    script: style.script ?? '',
    color,
    pen: 'thin',
    sides: {},
    fill,
    pat,
    grad,
    effects: false,
    locked: !style.unlocked,
    hiddenF: !!style.hiddenF,
  }
}

/** Every key that the form speaks of but the borders; what is plain has no value. */
export function styleOf(form: FormatForm): CellStyle {
  const { ha, wrap, underline, grad } = form
  const font = form.font.trim()
  const size = Number(form.size) ? clamp(Number(form.size), 1, 409) : PLAIN_SIZE
  const style = {
    fmt: codeOf(form.number),
    ha,
    va: form.va,
    dir: form.dir,
    indent: clamp(Math.floor(Number(form.indent)), 0, 250),
    jd: ha === 'distributed' && form.jd,
    wrap,
    shrink: form.shrink && !wrap,
    rot: form.vertical ? STACKED : clamp(form.rot, -90, 90),
    font: font !== plainFont() && font,
    size: size !== PLAIN_SIZE && size,
    b: form.fontStyle.includes('b'),
    i: form.fontStyle.includes('i'),
    u: !!underline,
    ul: underline !== 'single' && underline,
    strike: form.strike,
    script: form.script,
    color: form.color,
    fill: !grad && form.fill,
    pat: !grad && form.pat,
    grad,
    unlocked: !form.locked,
    hiddenF: form.hiddenF,
  }
  return Object.fromEntries(Object.entries(style).map(([key, value]) => [key, value || undefined]))
}

/** The keys of a style that fields of the form speak of, where they bear other names. */
const KEYS_OF: Readonly<Record<string, readonly (keyof CellStyle)[]>> = {
  number: ['fmt'],
  vertical: ['rot'],
  fontStyle: ['b', 'i'],
  underline: ['u', 'ul'],
  fill: ['fill', 'pat', 'grad'],
  locked: ['unlocked'],
}

/**
 * The keys that the user changed, those to remove without a value. Compared with the form as it began and not with the
 * cell: a number format that the form cannot build stays, and so does what another device wrote meanwhile. What was
 * chosen counts even if the active cell had it: others of the selection may not.
 */
export function changedKeys(
  first: FormatForm,
  form: FormatForm,
  chosen: ReadonlySet<string> = new Set(),
): CellStyle {
  const before = styleOf(first)
  const keys = new Set([...chosen].flatMap((field): readonly string[] => KEYS_OF[field] ?? [field]))
  const changed = Object.entries(styleOf(form)).filter(
    ([key, value]) => keys.has(key) || !sameValue(value, before[key as keyof CellStyle]),
  )
  const patch: CellStyle = Object.fromEntries(changed)
  // "Custom" may have been chosen to get the very code that the first category could only come near.
  if (sameValue(first.number, form.number) && !chosen.has('number')) delete patch.fmt
  else patch.fmt = codeOf(form.number)
  return patch
}

/** A cell's style with the changed keys, and with the borders that fall to its place in the area. */
export function restyled(
  own: CellStyle | undefined,
  patch: CellStyle,
  sides: Sides,
  area: CellRange,
  r: number,
  c: number,
): CellStyle {
  const borders = {
    bt: r === area.top ? sides.top : sides.insideH,
    bb: r === area.bottom ? sides.bottom : sides.insideH,
    bl: c === area.left ? sides.left : sides.insideV,
    br: c === area.right ? sides.right : sides.insideV,
    bd: sides.bd,
    bu: sides.bu,
  }
  const touched = Object.entries(borders).filter(([, line]) => line !== undefined)
  const all = Object.entries({ ...own, ...patch, ...Object.fromEntries(touched) })
  return Object.fromEntries(all.filter(([, value]) => value !== undefined && value !== null))
}

/** Whether rows may need another height after these changes. */
export const changesHeight = (patch: CellStyle): boolean =>
  'rot' in patch ||
  !!patch.wrap ||
  [patch.ha, patch.va].some(way => way === 'justify' || way === 'distributed')
