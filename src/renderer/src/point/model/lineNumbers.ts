// Numbers of lines: an animation that moves single lines of a text names them by the numbers that they had when it was
// made. Each line end of the shared letters bears its own, so lines keep theirs wherever others come and go. A new line
// has that of the line that it was begun in, and so moves with it.

import type * as Y from 'yjs'
import { sameEnds } from '../../../../common/matches'
import type { SlideAnimation } from './records'

/** Of a line end, counted from 1: an attribute of 0 counts as none. */
export const NUMBER = 'number'

interface Run {
  insert: string
  attributes?: Record<string, unknown>
}
interface Line {
  text: string
  number: number
}

/** None while no animation needs them. */
function numberedLines(letters: Y.Text): Line[] | undefined {
  const lines: Line[] = []
  let text = ''
  let isNumbered = false
  for (const { insert, attributes } of letters.toDelta() as Run[]) {
    const [first, ...others] = String(insert).split('\n')
    text += first
    const number = Number(attributes?.[NUMBER]) || 0
    isNumbered ||= number > 0 && others.length > 0
    for (const next of others) {
      // An earlier version of the program leaves new lines without one.
      lines.push({ text, number: number || (lines.at(-1)?.number ?? 1) })
      text = next
    }
  }
  return isNumbered ? lines : undefined
}

export function numberLines(letters: Y.Text): void {
  if (numberedLines(letters)) return
  let number = 0
  const steps = Array.from(letters.toString().matchAll(/([^\n]*)\n/g), ([, { length }]) => [
    ...(length ? [{ retain: length }] : []),
    { retain: 1, attributes: { [NUMBER]: ++number } },
  ])
  letters.applyDelta(steps.flat())
}

/** The runs of a changed text, whose lines have the numbers that they had in the letters. */
export function withNumbers(runs: readonly Run[], letters: Y.Text): readonly Run[] {
  const before = numberedLines(letters)
  if (!before?.length) return runs
  const now = runs
    .map(({ insert }) => insert)
    .join('')
    .split('\n')
    .slice(0, -1)
  const { head, tail } = sameEnds(
    before.map(({ text }) => text),
    now,
  )
  const changed = before.slice(head, before.length - tail)
  const left = [...changed]
  const numbers = now.map((text, i) => {
    if (i < head) return before[i].number
    if (i >= now.length - tail) return before[i - now.length + before.length].number
    const moved = text ? left.findIndex(line => line.text === text) : -1
    if (moved >= 0) return left.splice(moved, 1)[0].number
    return (changed[Math.min(i - head, changed.length - 1)] ?? before[head - 1] ?? before[0]).number
  })
  let line = 0
  return runs.map(run =>
    run.insert === '\n' ? { ...run, attributes: { ...run.attributes, [NUMBER]: numbers[line++] } } : run,
  )
}

/** The animation with the places that its lines have now; none once all of them are deleted. */
export function placed(anim: SlideAnimation, letters: Y.Text | null): SlideAnimation[] {
  const lines = anim.points && letters && numberedLines(letters)
  if (!lines) return [anim]
  const [from, to] = anim.points!
  const isIn = ({ number }: Line) => number > from && number <= to + 1
  const points = [lines.findIndex(isIn), lines.findLastIndex(isIn)]
  return points[0] < 0 ? [] : [{ ...anim, points }]
}

/** The other way: as it is stored. */
export function numbered(anim: SlideAnimation, letters: Y.Text | null): SlideAnimation {
  const lines = anim.points && letters && numberedLines(letters)
  if (!lines) return anim
  const [from, to] = anim.points!
  const numbers = lines.slice(from, to + 1).map(({ number }) => number - 1)
  return numbers.length ? { ...anim, points: [Math.min(...numbers), Math.max(...numbers)] } : anim
}
