// The notes of a page. One that finds no room is cut between its lines, and goes on wherever later pages have room.

import { NOTE_RULE, type NoteLine, type NotePart } from '../model/cut'
import type { FlowOptions, MeasuredNote } from '../model/flow'
import { type Debt, type Foot, ROUNDING } from './values'

type Heights = readonly { height: number }[]

/** What notes take of their page, with others there. */
export function noteRoom(notes: Heights, others: Heights = []): number {
  if (!notes.length && !others.length) return 0
  const add = (sum: number, { height }: { height: number }) => sum + height
  return others.reduce(add, notes.reduce(add, NOTE_RULE))
}

export const owedBy = (debts: readonly Debt[]): number =>
  debts.reduce((sum, { lines, next }) => sum + lines.at(-1)!.top - lines[next].top, 0)

/** What long notes still need once their first lines stand. */
export const owedAfter = (notes: readonly MeasuredNote[], { longNotes }: FlowOptions): number =>
  notes.reduce((sum, { id }) => {
    const lines = longNotes?.get(id)
    return lines ? sum + lines.at(-1)!.top - lines[1].top : sum
  }, 0)

/**
 * The foot of a page whose text leaves it so much height: the notes of that text, then what earlier pages owe. One that
 * holds nothing else takes a line however high it is.
 */
export function footOf(
  notes: readonly MeasuredNote[],
  before: readonly Debt[],
  room: number,
  { longNotes, noteLines }: Pick<FlowOptions, 'longNotes' | 'noteLines'>,
  isEmpty = false,
): Foot {
  const ids: string[] = []
  const parts = new Map<string, NotePart>()
  const open: Debt[] = [...before]
  let height = 0
  const take = (id: string, lines: readonly NoteLine[], from: number, to: number) => {
    parts.set(id, { from: parts.get(id)?.from ?? lines[from], to: lines[to] })
    height += lines[to].top - lines[from].top + (height ? 0 : NOTE_RULE)
  }
  const fitting = (lines: readonly NoteLine[], from: number) => {
    const free = room - height - (height ? 0 : NOTE_RULE)
    return lines.findLastIndex(({ top }) => top - lines[from].top <= free + ROUNDING)
  }
  for (const { id, height: own } of notes) {
    const long = longNotes?.get(id)
    const isWhole = !noteLines || (height || NOTE_RULE) + own <= room + ROUNDING
    const lines = isWhole ? long : noteLines(id)
    const next = isWhole ? 1 : Math.max(0, lines ? fitting(lines, 0) : 0)
    if (lines && next) take(id, lines, 0, next)
    else if (isWhole) height += own + (height ? 0 : NOTE_RULE)
    if (isWhole || next) ids.push(id)
    if (lines) open.push({ id, lines, next })
  }
  const own = height
  const debts: Debt[] = []
  const continued: string[] = []
  for (const { id, lines, next } of open) {
    const most = debts.length ? next : fitting(lines, next) // one after the other
    const end = Math.max(most, isEmpty && !height ? next + 1 : next)
    if (end > next) {
      if (!parts.has(id)) continued.push(id)
      take(id, lines, next, end)
    }
    if (end < lines.length - 1) debts.push({ id, lines, next: end })
  }
  return { ids: [...continued, ...ids], height, late: height - own, parts, debts }
}
