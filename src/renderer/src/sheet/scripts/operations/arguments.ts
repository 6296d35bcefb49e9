// The arguments of a script's calls: they come as anything that JSON can hold, and leave checked.

import { trWith } from '../../../i18n/words'
import { parseRange } from '../../model/address'
import { isRange } from '../../model/checks'
import type { CellRange, Color } from '../../model/records'
import type { Axis } from '../../model/shift'
import type { Sheet } from '../../model/workbook'
import type { Run } from '../run'

/** By the names that `guest/` calls. What one gives goes back as JSON; what it throws is thrown into the script. */
export type Operations = Record<string, (run: Run, ...args: unknown[]) => unknown>

export interface Place {
  sheet: Sheet
  range: CellRange
}

const LONGEST_TEXT = 32_767

export function refuse(template: string, ...values: (string | number)[]): never {
  throw new Error(trWith(template, ...values))
}

export const badValue = (value: unknown): never =>
  refuse('قيمة غير صالحة: {0}', String(Array.isArray(value) ? value[0] : (value ?? Number.NaN)).slice(0, 80))

export const badAddress = (address: string): never => refuse('عنوان غير صالح: {0}', address)

export function textOf(value: unknown, longest = LONGEST_TEXT): string {
  if (typeof value !== 'string') return badValue(value)
  return value.length > longest ? refuse('النص أطول من {0} حرفًا.', longest) : value
}

export const numberOf = (value: unknown, least: number, most: number): number =>
  typeof value === 'number' && value >= least && value <= most ? value : badValue(value)

export function memberOf<T>(table: Readonly<Record<string, T>>, name: unknown): T {
  return typeof name === 'string' && Object.hasOwn(table, name) ? table[name] : badValue(name)
}

export const axisOf = (value: unknown): Axis =>
  value === 'rows' || value === 'cols' ? value : badValue(value)

export const sheetOf = ({ book }: Run, id: unknown): Sheet =>
  book.sheet(textOf(id)) ?? refuse('لم تعد هذه الورقة في المصنف.')

/** A range that reaches outside the sheet is neither read nor written. */
export function placeOf(run: Run, at: unknown): Place {
  if (!Array.isArray(at)) return badValue(at)
  const [id, top, left, bottom, right] = at
  const range = { top, left, bottom, right }
  if (!isRange(range)) return badAddress(JSON.stringify(at.slice(1, 5)).slice(0, 80))
  return { sheet: sheetOf(run, id), range }
}

/** Without the empty end of whole rows and columns. */
export function clippedPlace(run: Run, at: unknown): Place {
  const { sheet, range } = placeOf(run, at)
  return { sheet, range: run.book.clip(sheet, range) }
}

/** A place as the guest holds it. */
export const packed = ({ id }: Sheet, { top, left, bottom, right }: CellRange) => [
  id,
  top,
  left,
  bottom,
  right,
]

/** A sheet's name in front of the address is not looked at. */
export const readAddress = (address: string): CellRange | null =>
  parseRange(address.slice(address.lastIndexOf('!') + 1))

let canvas: OffscreenCanvasRenderingContext2D | undefined

/** A canvas knows every way to write a colour. It keeps the one before when it is given none. */
function cssColor(text: string): string | null {
  canvas ??= new OffscreenCanvas(1, 1).getContext('2d')!
  const [first, second] = ['#000000', '#ffffff'].map(before => {
    canvas!.fillStyle = before
    canvas!.fillStyle = text
    return String(canvas!.fillStyle)
  })
  if (first !== second) return null
  const channels = /^rgba\((\d+), (\d+), (\d+)/.exec(first)?.slice(1)
  if (channels) return `#${channels.map(channel => Number(channel).toString(16).padStart(2, '0')).join('')}`
  return first.startsWith('#') ? first : null
}

/** As a workbook stores it, whatever form it came in; the empty text stays. */
export function colorOf(value: unknown): Color {
  const text = textOf(value, 100).trim()
  if (!text) return ''
  const digits = /^#?([\da-f]{6})$/i.exec(text)
  return digits ? `#${digits[1]}` : (cssColor(text) ?? badValue(text))
}
