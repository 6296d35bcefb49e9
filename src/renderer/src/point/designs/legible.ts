// Words keep the colours that they were given, but for those that a design's ground swallows: in an opened file every
// run may name the colour that suited the file's own background.

import { contrast } from '../../themes'
import {
  bulletOf,
  bulletText,
  type CellLook,
  covers,
  mapMarks,
  type NewElement,
  type RichText,
  type SlideTable,
  type TextMark,
} from '../model'

const LEAST_CONTRAST = 4.5 // by WCAG
const LEAST_ON_PICTURE = 2 // where words stood on a picture, and could be read
const HEX = /^#[\da-f]{6}$/i // `contrast` takes any other, such as a pasted "rgb(…)", for white

/** What lies under the middle of an element that a design has placed on the slide's background. */
const groundOf = (el: NewElement, els: readonly NewElement[], bg: string): string =>
  els.findLast(area => area.deco && covers(area, el))?.fill ?? bg

const withColor = (text: RichText, color: string): RichText =>
  mapMarks(text, marks => {
    const style = marks.find(({ type }) => type === 'textStyle')
    if (style?.attrs?.color) return marks
    return [...marks.filter(mark => mark !== style), { type: 'textStyle', attrs: { ...style?.attrs, color } }]
  })

/** Bullets that lose their colour have that of their words. */
function withoutBulletColors(node: RichText, isOut: (color?: string) => boolean): RichText {
  if (node.type !== 'paragraph')
    return node.content
      ? { ...node, content: node.content.map(child => withoutBulletColors(child, isOut)) }
      : node
  const { color, ...bullet } = bulletOf(node.attrs?.bullet) ?? {}
  return isOut(color) ? { ...node, attrs: { ...node.attrs, bullet: bulletText(bullet) } } : node
}

const hasBulletColor = (node: RichText, isOut: (color?: string) => boolean): boolean =>
  isOut(bulletOf(node.attrs?.bullet)?.color) || !!node.content?.some(child => hasBulletColor(child, isOut))

/** The same text when no run and no bullet has such a colour. */
function withoutColors(text: RichText, isOut: (color?: string) => boolean): RichText {
  let isSame = !hasBulletColor(text, isOut)
  const plain = mapMarks(text, marks =>
    marks.flatMap((mark): TextMark[] => {
      if (mark.type !== 'textStyle' || !isOut(mark.attrs?.color)) return [mark]
      isSame = false
      const { color: _color, ...attrs } = mark.attrs!
      return Object.keys(attrs).length ? [{ ...mark, attrs }] : []
    }),
  )
  return isSame ? text : withoutBulletColors(plain, isOut)
}

const isFilled = ({ fill = 'none' }: CellLook) => fill !== 'none'

/** Whether all its words stand on fills. An empty corner may have none. */
function isPainted({ rows, looks }: SlideTable): boolean {
  const isOnFill = (r: number, c: number) => isFilled(looks?.[r]?.[c] ?? {})
  const places = rows.flatMap((row, r) => row.map((words, c) => ({ words, onFill: isOnFill(r, c) })))
  return places.some(({ onFill }) => onFill) && places.every(({ words, onFill }) => onFill || !words.trim())
}

/** The same table when nothing has such a colour. Cells with a fill are read on that, and so are the lines between them. */
function withoutTableColors(table: SlideTable, isOut: (color?: string) => boolean): SlideTable {
  const { line, looks, ...others } = table
  const isLineOut = isOut(line) && !isPainted(table)
  let isSame = !isLineOut
  const plain = looks?.map(row =>
    row.map(look => {
      if (isFilled(look)) return look
      const text = look.text && withoutColors(look.text, isOut)
      if (text === look.text && !isOut(look.color)) return look
      isSame = false
      const { color, ...kept } = look
      return { ...kept, ...(!isOut(color) && color && { color }), ...(text && { text }) }
    }),
  )
  if (isSame) return table
  return { ...others, ...(line && !isLineOut && { line }), ...(plain && { looks: plain }) }
}

/** `before` are the elements as they stood on the background `bgBefore`, if it was no picture. A colour that the design gave stays. */
export function legible<El extends NewElement>(
  els: readonly El[],
  bg: string,
  before: readonly NewElement[],
  bgBefore?: string,
): El[] {
  const least = (color: string) =>
    bgBefore ? Math.min(LEAST_CONTRAST, contrast(color, bgBefore) / 2) : LEAST_ON_PICTURE
  const colors = new Map(before.map(({ id, color }) => [id, color]))
  return els.map(el => {
    if ((el.kind !== 'text' && !el.table?.bare) || (el.fill && el.fill !== 'none')) return el
    const ground = groundOf(el, els, bg)
    const fades = (color = '') => HEX.test(color) && contrast(color, ground) < least(color)
    const isOwn = el.color === colors.get(el.id)
    const color = isOwn && fades(el.color) ? undefined : el.color
    const text = el.text && withoutColors(el.text, fades)
    // Words that lose their colour take the theme's, not the one that others have from the box.
    if (isOwn && color && text && text !== el.text)
      return { ...el, color: undefined, text: withoutColors(withColor(el.text!, color), fades) }
    return { ...el, color, text, ...(el.table && { table: withoutTableColors(el.table, fades) }) }
  })
}
