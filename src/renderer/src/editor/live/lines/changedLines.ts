// Lines that were deleted, as their user has changed their words in a card.
import { Fragment, type Node as PmNode } from '@tiptap/pm/model'
import { marksOfInserted, type Stamp } from '../../review/record'
import { OBJECT } from './letters'
import type { ReadLetter } from './readWords'

export interface ChangedLine {
  /** Which of the lines it is. One that he has joined to the line above is a part of that. */
  line: number
  block: PmNode
  /** For each letter its place in the line as it was. Missing for what he has typed. */
  was: (number | undefined)[]
}

/**
 * The letters count the line ends between the lines. What is left of them keeps its looks; with a stamp, all others are tracked as
 * new. Line ends that were typed are letters of the line in which they were, as all are in code.
 */
export function changedLines(
  olds: readonly PmNode[],
  letters: readonly ReadLetter[],
  stamp: Stamp | null,
): ChangedLine[] {
  const places = olds.flatMap(({ content }, line) =>
    Array.from({ length: content.size + 1 }, (_, at) => ({ line, at })),
  )
  const placeOf = ({ was }: ReadLetter) => (was === undefined ? undefined : places[was])

  const typed = (text: string, line: number, { type }: PmNode, at: number) => {
    const old = olds[line]
    const around = old.content.size ? old.resolve(at).marks() : []
    const marks = stamp ? marksOfInserted(around, type.schema, stamp) : around
    return Fragment.from(type.schema.text(text, type.allowedMarks(marks)))
  }

  const contentOf = (own: readonly ReadLetter[], line: number) => {
    let content = Fragment.empty
    let behind = { line, at: 0 }
    for (let from = 0, to = 1; from < own.length; from = to++) {
      const place = placeOf(own[from])
      const isNext = ({ was }: ReadLetter) => (place ? was === own[from].was! + to - from : was === undefined)
      while (to < own.length && isNext(own[to])) to++
      if (place) {
        behind = { line: place.line, at: place.at + to - from }
        content = content.append(olds[place.line].content.cut(place.at, behind.at))
      } else {
        const text = own.slice(from, to).map(({ char }) => char)
        content = content.append(typed(text.join(''), behind.line, olds[line], behind.at))
      }
    }
    return content
  }

  const changed: ChangedLine[] = []
  const end = (own: readonly ReadLetter[], line: number) => {
    const was = own.map(placeOf).map(place => (place?.line === line ? place.at : undefined))
    changed.push({ line, block: olds[line].copy(contentOf(own, line)), was })
  }
  let [own, line]: [ReadLetter[], number] = [[], 0]
  for (const letter of letters) {
    const place = placeOf(letter)
    if (place?.at === olds[place?.line ?? 0].content.size) {
      end(own, line)
      ;[own, line] = [[], place.line + 1]
    } else if (!place || place.line === line || !olds[line].type.spec.code) own.push(letter)
    else if (letter.char !== OBJECT) own.push({ char: letter.char })
  }
  end(own, line)
  return changed
}
