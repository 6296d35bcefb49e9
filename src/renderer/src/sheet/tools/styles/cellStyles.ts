// Cell styles: the built-in ones, and what applying one makes of a cell's style.

import type { CellStyle, Color } from '../../model/records'
import { MONEY } from '../../model/text/formats'

/**
 * Holds the table of built-in cell styles and the rule for laying one over the style that a cell
 * already has. The gallery draws its groups from the table, and a picked style reaches withLook
 * together with the cell's own style. Styles are partial: a property that is left out counts as
 * absent, which is what lets withLook tell a style that changes the look from one that sets only a
 * number format.
 */
export interface BuiltInStyle {
  id: string
  label: string
  en?: string
  style: CellStyle
}

const line = (style: string, color: Color) => ({ style, color })

/**
 * All four sides point to one and the same object, and spreading the result into a style copies
 * only the references. Replace a side, never change it in place, or the other three change too.
 */
function framed(style: string, color: Color): CellStyle {
  const side = line(style, color)
  return { bt: side, bb: side, bl: side, br: side }
}

/** Each accent's tints of 20, 40 and 60 %, then the accent itself. */
const ACCENTS = [
  ['#d9e1f2', '#b4c6e7', '#8ea9db', '#4472c4'],
  ['#fce4d6', '#f8cbad', '#f4b084', '#ed7d31'],
  ['#ededed', '#dbdbdb', '#c9c9c9', '#a5a5a5'],
  ['#fff2cc', '#ffe699', '#ffd966', '#ffc000'],
  ['#ddebf7', '#bdd7ee', '#9bc2e6', '#5b9bd5'],
  ['#e2efda', '#c6e0b4', '#a9d08e', '#70ad47'],
]

/**
 * Each row of tints yields four styles, numbered from 1: the first gives the ids a120, a140, a160
 * and a1. The gallery uses ids as keys, so they must stay distinct. The two stronger fills also
 * set white text, the two lighter ones leave the text colour out.
 */
const THEMED = ACCENTS.flatMap(([tint20, tint40, tint60, strong], i): BuiltInStyle[] => {
  const n = i + 1
  return [
    { id: `a${n}20`, label: `20% - تمييز ${n}`, en: `20% - Accent ${n}`, style: { fill: tint20 } },
    { id: `a${n}40`, label: `40% - تمييز ${n}`, en: `40% - Accent ${n}`, style: { fill: tint40 } },
    {
      id: `a${n}60`,
      label: `60% - تمييز ${n}`,
      en: `60% - Accent ${n}`,
      style: { fill: tint60, color: '#ffffff' },
    },
    { id: `a${n}`, label: `تمييز ${n}`, style: { fill: strong, color: '#ffffff' } },
  ]
})

/**
 * Spread first into the four numbered headings, so that what follows it adds to or overrides the
 * shared bold and colour.
 */
const HEADING: CellStyle = { b: true, color: '#44546a' }

// biome-ignore format: one style, one line
export const CELL_STYLES: readonly { group: string; items: readonly BuiltInStyle[] }[] = [
  {
    group: 'جيد وسيء ومحايد',
    items: [
      { id: 'normal', label: 'عادي', style: {} },
      { id: 'bad', label: 'سيء', style: { fill: '#ffc7ce', color: '#9c0006' } },
      { id: 'good', label: 'جيد', style: { fill: '#c6efce', color: '#006100' } },
      { id: 'neutral', label: 'محايد', style: { fill: '#ffeb9c', color: '#9c5700' } },
    ],
  },
  {
    group: 'البيانات والنموذج',
    items: [
      { id: 'calc', label: 'حساب', en: 'Calculation', style: { fill: '#f2f2f2', color: '#fa7d00', b: true, ...framed('thin', '#7f7f7f') } },
      { id: 'check', label: 'تحقق من خلية', style: { fill: '#a5a5a5', color: '#ffffff', b: true, ...framed('double', '#3f3f3f') } },
      { id: 'explain', label: 'نص توضيحي', style: { color: '#7f7f7f', i: true } },
      { id: 'input', label: 'إدخال', en: 'Input', style: { fill: '#ffcc99', color: '#3f3f76', ...framed('thin', '#7f7f7f') } },
      { id: 'linked', label: 'خلية مرتبطة', style: { color: '#fa7d00', bb: line('double', '#ff8001') } },
      { id: 'note', label: 'ملاحظة', style: { fill: '#ffffcc', ...framed('thin', '#b2b2b2') } },
      { id: 'output', label: 'إخراج', style: { fill: '#f2f2f2', color: '#3f3f3f', b: true, ...framed('thin', '#3f3f3f') } },
      { id: 'warning', label: 'نص تحذير', style: { color: '#ff0000' } },
    ],
  },
  {
    group: 'العناوين',
    items: [
      { id: 'title', label: 'العنوان الرئيسي', style: { size: 18, color: '#44546a' } },
      { id: 'h1', label: 'عنوان 1', style: { ...HEADING, size: 15, bb: line('thick', '#4472c4') } },
      { id: 'h2', label: 'عنوان 2', style: { ...HEADING, size: 13, bb: line('thick', '#a2b8e1') } },
      { id: 'h3', label: 'عنوان 3', style: { ...HEADING, bb: line('medium', '#a2b8e1') } },
      { id: 'h4', label: 'عنوان 4', style: { ...HEADING, i: true } },
      { id: 'total', label: 'الإجمالي', style: { b: true, bt: line('thin', '#4472c4'), bb: line('double', '#4472c4') } },
    ],
  },
  { group: 'أنماط ذات سمة', items: THEMED },
  {
    group: 'تنسيق الأرقام',
    items: [
      { id: 'comma', label: 'فاصلة', style: { fmt: '#,##0.00' } },
      { id: 'comma0', label: 'فاصلة [0]', style: { fmt: '#,##0' } },
      { id: 'currency', label: 'عملة', style: { fmt: MONEY } },
      { id: 'currency0', label: 'عملة [0]', style: { fmt: MONEY.replace(/\.0+/, '') } },
      { id: 'percent', label: 'نسبة مئوية', style: { fmt: '0%' } },
    ],
  },
]

/** A cell style replaces these as a whole; with the fill go the pattern and gradient that would cover the new one. */
// biome-ignore format: the look, then what belongs to its fill and its underline
const LOOK_KEYS: readonly string[] = [
  'fill', 'color', 'b', 'i', 'u', 'strike', 'size', 'font', 'bt', 'bb', 'bl', 'br',
  'pat', 'grad', 'ul',
]

/**
 * Builds a new object and leaves both arguments as they are. Over a bold cell with the format 0%,
 * a look of fill and colour keeps the format but drops the bold; over the same cell, a look of
 * only another format keeps the bold and swaps the format.
 */
export function withLook(own: CellStyle, look: CellStyle): CellStyle {
  const keys = Object.keys(look)
  // The empty style is the reset: it clears number formats and the rest too, not just the look.
  if (!keys.length) return {}
  // One look key is enough to drop all the look keys of the cell, including those that the new
  // style doesn't mention.
  const replacesLook = keys.some(key => LOOK_KEYS.includes(key))
  const kept = Object.entries(own).filter(([key]) => !replacesLook || !LOOK_KEYS.includes(key))
  // The look is spread last, so it wins where both have a key, such as fmt.
  return { ...Object.fromEntries(kept), ...look }
}
