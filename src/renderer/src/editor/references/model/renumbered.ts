// The list of sources of a received file, in the numbers that its text has by now. Other programs leave both as they are where a
// paragraph that cites is moved, but citations are counted anew here, and every number would name another work.

import { latinDigits } from '../../../../../common/digits'
import type { DocumentJson, NodeJson } from '../../schema'
import { isNumeric, styleNamed } from './citationStyles'
import { worksOf } from './citedTogether'
import { formatNumber } from './notes'
import { tableSpecOf } from './tables'

const NUMBER = /^[^\p{L}\p{Nd}]*(\p{Nd}{1,3})[^\p{L}\p{Nd}]*$/u
const NUMBER_IN_FRONT = /^([^\p{L}\p{Nd}]*)(\p{Nd}{1,3})(?!\p{Nd})/u

/** Of a citation that shows nothing else. */
function numberIn(shown: unknown): number | null {
  const [, number] = NUMBER.exec(String(shown)) ?? []
  return number ? Number(latinDigits(number)) : null
}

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

/** Null where the numbers are the same, or one cannot be told. */
function renumberingOf(doc: DocumentJson): Renumbering | null {
  const citations = citationsIn(doc).map(({ attrs = {} }) => ({
    was: numberIn(attrs.cached),
    tags: worksOf(attrs).map(({ tag }) => tag),
  }))
  const cited = [...new Set(citations.flatMap(({ tags }) => tags))]
  const single = citations.filter(({ was, tags }) => was !== null && tags.length === 1)
  const numbers = new Map(single.map(({ was, tags: [tag] }) => [was!, cited.indexOf(tag) + 1]))
  const isTold = new Set(single.map(({ tags: [tag] }) => tag)).size === cited.length
  const isChanged = [...numbers].some(([was, is]) => was !== is)
  return isTold && isChanged ? { numbers, count: cited.length } : null
}

const textOf = ({ text = '', content = [] }: NodeJson): string => text + content.map(textOf).join('')

function numberInFront(entry: NodeJson): number | null {
  const [, , number] = NUMBER_IN_FRONT.exec(textOf(entry)) ?? []
  return number ? Number(latinDigits(number)) : null
}

function withNumber(entry: NodeJson, number: number): NodeJson {
  const content = [...(entry.content ?? [])]
  const at = content.findIndex(({ text = '' }) => /\p{Nd}/u.test(text))
  const write = (_all: string, before: string, was: string) =>
    before + formatNumber(number, /[٠-٩]/.test(was) ? 'arabic' : 'decimal')
  content[at] = { ...content[at], text: content[at].text!.replace(NUMBER_IN_FRONT, write) }
  return { ...entry, content }
}

/** What the text does not cite any more stands at the end. */
export function withNumbersOfText(doc: DocumentJson, citationStyle: unknown): DocumentJson {
  const isEntry = ({ attrs }: NodeJson) => tableSpecOf(attrs ?? {})?.kind === 'bibliography'
  if (!isNumeric(styleNamed(citationStyle)) || !doc.content.some(isEntry)) return doc
  const renumbering = renumberingOf(doc)
  if (!renumbering) return doc
  let last = renumbering.count
  const entries = new Map<NodeJson, number>()
  for (const block of doc.content) {
    const was = isEntry(block) ? numberInFront(block) : null
    if (was !== null) entries.set(block, renumbering.numbers.get(was) ?? ++last)
  }
  const sorted = [...entries].sort(([, a], [, b]) => a - b)
  const content = doc.content.map(block => {
    if (!entries.has(block)) return block
    const [entry, number] = sorted.shift()!
    return withNumber(entry, number)
  })
  return { ...doc, content }
}
