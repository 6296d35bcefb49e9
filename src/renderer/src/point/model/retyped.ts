// Typing in a plain field, such as one of the outline: only the letters that it changes become others in the box.

import { cleanText } from './cleanText'
import { difference, runsOf, textFrom } from './letters'
import type { RichText } from './records'
import { type Attributes, cutRuns, type Run } from './runs'

const withoutNewList = ({ lists, ...others }: Attributes = {}): Attributes => ({
  ...others,
  lists: typeof lists === 'string' ? lists.replaceAll('*', '') : '',
})

/** As in the box itself: letters look like those that they replace, else like their neighbours. */
function marksFor(runs: readonly Run[], head: number, end: number): Attributes | undefined {
  const letterAt = (at: number) => {
    const run = at < 0 ? undefined : cutRuns(runs, at, at + 1)[0]
    return run && run.insert !== '\n' ? run.attributes : undefined
  }
  const look = (head < end ? letterAt(head) : undefined) ?? letterAt(head - 1) ?? letterAt(end)
  if (look) return look
  const above = runs
    .map(({ insert }) => insert)
    .join('')
    .slice(0, head)
    .trimEnd()
  const { link: _link, ...marks } = letterAt(above.length - 1) ?? {}
  return marks
}

/**
 * The text after it was edited in a plain field, which shows one sign for each letter and line end: `shown` before, `typed`
 * now. What was not touched keeps its look, its list and its level; new lines go on as the line that they part from.
 */
export function retyped(text: RichText | undefined, shown: string, typed: string, caret?: number): RichText {
  const runs = runsOf(cleanText(text ?? {})!)
  const before = runs.map(({ insert }) => insert).join('')
  const { head, tail } = difference(shown, typed, { caret })
  const end = shown.length - tail
  const lineEnd = before.indexOf('\n', end)
  const endAfter = (at: number) => cutRuns(runs, before.indexOf('\n', at), Infinity)[0]?.attributes
  const [first, last] = [endAfter(head), endAfter(end)]
  const marks = marksFor(runs, head, end)
  const parts = typed.slice(head, typed.length - tail).split(/(\n)/)
  const added = parts.flatMap((insert, i): Run[] => {
    if (insert !== '\n') return insert ? [{ insert, attributes: marks }] : []
    return [{ insert, attributes: i === 1 ? first : withoutNewList(first) }]
  })
  const isWholeLine = (!head || before[head - 1] === '\n') && end < lineEnd
  const rest = parts.length > 1 && first === last ? withoutNewList(last) : last
  return textFrom([
    ...cutRuns(runs, 0, head),
    ...added,
    ...cutRuns(runs, end, lineEnd),
    { insert: '\n', attributes: parts.length > 1 || isWholeLine ? rest : first },
    ...cutRuns(runs, lineEnd + 1, Infinity),
  ])
}
