// The list of sources of a received file, in the numbers that its text has by now. Other programs leave both as they are where a
// paragraph that cites is moved, but citations are counted anew here, and every number would name another work.

import { latinDigits } from '../../../../../common/digits'
import type { DocumentJson, NodeJson } from '../../schema'
import { isNumeric, styleNamed } from './citationStyles'
import { worksOf } from './citedTogether'
import { formatNumber } from './notes'
import { tableSpecOf } from './tables'

const NUMBER_IN_FRONT = /^([^\p{L}\p{Nd}]*)(\p{Nd}{1,3})(?!\p{Nd})/u

/** That of a work, with which its entry and a citation of it begin: "[3, p. 5]". */
export function numberInFront(text: string): number | null {
  const [, , number] = NUMBER_IN_FRONT.exec(text) ?? []
  return number ? Number(latinDigits(number)) : null
}

/** In the same digits. */
export const withNumberInFront = (text: string, number: number): string =>
  text.replace(
    NUMBER_IN_FRONT,
    (_all, before: string, was: string) =>
      before + formatNumber(number, /[٠-٩]/.test(was) ? 'arabic' : 'decimal'),
  )

const isStruck = ({ marks = [] }: NodeJson) => marks.some(({ type }) => type === 'deletion')

function citationsIn({ content = [] }: NodeJson): NodeJson[] {
  return content.flatMap(node => {
    if (node.type !== 'citation') return citationsIn(node)
    return isStruck(node) ? [] : [node]
  })
}

interface Renumbering {
  /** The numbers of now by those that the file shows. */
  numbers: ReadonlyMap<number, number>
  /** How many works are cited. */
  count: number
}

/** What a citation says of its works, in their order: with pages among the numbers only the first can be told. */
function numbersIn(shown: string, works: number): number[] {
  const first = numberInFront(shown)
  if (first === null) return []
  const all = latinDigits(shown).match(/\d+/g)!
  return all.length === works ? all.map(Number) : [first]
}

/** Null where the numbers are the same, or one cannot be told. */
function renumberingOf(doc: DocumentJson): Renumbering | null {
  const cited = new Set<string>()
  const told = new Map<string, number>()
  for (const { attrs = {} } of citationsIn(doc)) {
    const tags = worksOf(attrs).map(({ tag }) => tag)
    for (const tag of tags) cited.add(tag)
    for (const [i, was] of numbersIn(String(attrs.cached), tags.length).entries()) told.set(tags[i], was)
  }
  if (new Set(told.values()).size < cited.size) return null
  const numbers = new Map([...cited].map((tag, i) => [told.get(tag)!, i + 1]))
  const isChanged = [...numbers].some(([was, is]) => was !== is)
  return isChanged ? { numbers, count: cited.size } : null
}

const textOf = ({ text = '', content = [] }: NodeJson): string => text + content.map(textOf).join('')

function withNumber(entry: NodeJson, number: number): NodeJson {
  const content = [...(entry.content ?? [])]
  const at = content.findIndex(({ text = '' }) => /\p{Nd}/u.test(text))
  content[at] = { ...content[at], text: withNumberInFront(content[at].text!, number) }
  return { ...entry, content }
}

/** What the text does not cite any more stands at the end of its list. */
export function withNumbersOfText(doc: DocumentJson, citationStyle: unknown): DocumentJson {
  const listOf = ({ attrs }: NodeJson) => {
    const spec = tableSpecOf(attrs ?? {})
    return spec?.kind === 'bibliography' ? spec.id : null
  }
  const lists = new Set(doc.content.map(listOf).filter(id => id !== null))
  const renumbering = lists.size && isNumeric(styleNamed(citationStyle)) ? renumberingOf(doc) : null
  if (!renumbering) return doc
  const content = [...doc.content]
  for (const id of lists) {
    let last = renumbering.count
    const places: number[] = []
    const entries = doc.content.flatMap((block, i) => {
      const was = listOf(block) === id ? numberInFront(textOf(block)) : null
      if (was === null) return []
      places.push(i)
      return [{ block, number: renumbering.numbers.get(was) ?? ++last }]
    })
    entries.sort((a, b) => a.number - b.number)
    for (const [i, { block, number }] of entries.entries()) content[places[i]] = withNumber(block, number)
  }
  return { ...doc, content }
}
