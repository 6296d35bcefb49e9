// Bullets of files that look otherwise than those here: kept with their paragraph as one word, such as "■#c55a11 60%".

import type { LevelLook } from './records'

const FORM = /^([^\s#\d])?(#[0-9a-f]{6})?(?: (\d{2,3})%)?$/iu

export interface Bullet {
  sign?: string
  color?: string
  /** Of the letters beside it. Where there is a sign it is that one's: a number in its place is as large as its words. */
  percent?: number
}

/** Of a bullet that says nothing of its own. */
export const usualSign = (level: number): string => ['•', '◦', '▪'][Math.min(level, 2)]

/** Undefined for what is none. */
export function bulletOf(text: unknown): Bullet | undefined {
  const [whole, sign, color, percent] = (typeof text === 'string' && FORM.exec(text)) || []
  return whole ? { sign, color, percent: percent ? Number(percent) : undefined } : undefined
}

export const bulletText = ({ sign = '', color = '', percent }: Bullet): string | undefined =>
  sign + color + (percent ? ` ${percent}%` : '') || undefined

/** Of letters in a box that says nothing, in points. */
export const PLAIN_SIZE = 18

/** The size of an item's letters in a box of that size, in tenths of a point. */
export const levelSize = (size: number, level?: LevelLook): number =>
  Math.round(10 * size * (level?.scale ?? 1)) / 10
