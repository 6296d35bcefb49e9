// What becomes of a paragraph's text when it is written again: which elements of the file stay, and where letters that were
// typed here stand between them.
import { attribute, elementsIn, type XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'

/** The smallest element with text, or with something else at its place. */
export interface Leaf {
  element: XmlElement
  /** What it stands in, from the paragraph down. */
  chain: readonly XmlElement[]
  length: number
  start: number // in the text of the paragraph
  /** The field that it belongs to. */
  field?: Field
}

interface Field {
  leaves: Leaf[]
  /** The document has an object in its place. */
  isObject: boolean
  /** Of a form: its words are typed, and Word leaves them as they are. */
  isFilledIn?: boolean
}

/** A letter of the text; an object counts as one. */
export interface Letter {
  text: string
  node: NodeJson
  /** It runs from the right in its line. */
  rtl?: boolean
}

export type Step =
  /** A leaf without letters. */
  | { kind: 'pass'; leaf: Leaf; chain: readonly XmlElement[] }
  /** Some of a leaf's letters, from one to before another. */
  | {
      kind: 'keep'
      leaf: Leaf
      chain: readonly XmlElement[]
      from: number
      to: number
      was: NodeJson
      is: NodeJson
      /** Its letters, such as figures, ran from the right and now all run from the left. */
      isTurned: boolean
    }
  /** New letters, written in the place of the old ones between two that stayed. */
  | { kind: 'type'; letters: readonly Letter[]; from: number; to: number }
  | { kind: 'add'; elements: readonly XmlElement[] }

export interface TextChange {
  leaves: readonly Leaf[]
  was: readonly Letter[]
  is: readonly Letter[]
  /** For each letter of today its place before; -1 for a new one. */
  from: readonly number[]
  /** Of the file. */
  commentsOf: (node: NodeJson | undefined) => readonly number[]
  /** What ends and begins between two nodes. */
  edge: (before: NodeJson | undefined, after?: NodeJson) => readonly XmlElement[]
}

export function planOf({ leaves, was, is, from, commentsOf, edge }: TextChange): Step[] {
  const steps: Step[] = []
  const kept = new Set(from)
  const isIntact = intactFields(from, was.length)
  const isWhole = ({ start, length, element }: Leaf) =>
    canBeCut(element, length) || Array.from({ length }, (_, i) => kept.has(start + i)).every(Boolean)
  const simple = simpleFields(leaves)
  const chainOf = ({ chain }: Leaf) =>
    chain.filter(one => {
      const field = simple.get(one)
      return !field || isIntact(field)
    })

  let next = 0 // leaf
  let typed: Letter[] = []
  let last = 0 // of the old letters that stayed
  const passTo = (end: number) => {
    for (; next < end; next++) {
      const leaf = leaves[next]
      if (!leaf.length && (!leaf.field || isIntact(leaf.field)))
        steps.push({ kind: 'pass', leaf, chain: chainOf(leaf) })
    }
  }
  const type = (end: number) => {
    if (!typed.length) return
    passTo(closedBefore(typed[0].node, next, end))
    steps.push({ kind: 'type', letters: typed, from: last, to: end })
    typed = []
  }
  /** What was written over words behind a bookmark stands behind it, too. */
  const isLeft = ({ local }: XmlElement, end: number) => local === 'bookmarkEnd' && end > last
  /** What was written over an answer stands behind the mark that begins it. */
  const isAnswer = ({ element, field, start }: Leaf, end: number) =>
    isSeparator(element) && start === last && end > start && field?.isFilledIn === true && isIntact(field)
  /** Where letters that are written before an old one stand among the leaves without any. */
  const closedBefore = (node: NodeJson, first: number, end: number) => {
    // What is typed right behind a field or a comment is no part of it.
    const own = commentsOf(node)
    let closed = first
    for (let i = first; i < leaves.length && !leaves[i].length; i++)
      if (
        closes(leaves[i].element, own.length > 0) ||
        isLeft(leaves[i].element, end) ||
        isAnswer(leaves[i], end)
      )
        closed = i + 1
    // What was written over the beginning or the end of a comment's text belongs to it as its marks say.
    for (let i = first; i < leaves.length && leaves[i].start <= end; i++) {
      const { element, start } = leaves[i]
      const [before, after] = [was[start - 1], was[start]].map(letter => commentsOf(letter?.node))
      const opened = after.filter(one => !before.includes(one))
      const isOwn = opened.length > 0 && opened.every(one => own.includes(one))
      const isClosed = own.length
        ? isOwn && element.local === 'commentRangeStart'
        : COMMENT_ENDS.includes(element.local)
      if (isClosed) closed = Math.max(closed, i + 1)
    }
    return closed
  }

  for (let i = 0; i < is.length; ) {
    const place = from[i]
    const elements = edge(is[i - 1]?.node, is[i].node)
    if (elements.length) {
      type(Math.max(place, last))
      steps.push({ kind: 'add', elements })
    }
    const index =
      place < 0 ? -1 : leaves.findIndex(({ start, length }) => start <= place && place < start + length)
    const leaf = leaves[index]
    if (!leaf || !isWhole(leaf)) {
      const comments = ({ node }: Letter) => commentsOf(node).join()
      if (typed.length && comments(typed[0]) !== comments(is[i]))
        type(from.slice(i).find(one => one >= 0) ?? was.length)
      typed.push(is[i++])
      continue
    }
    type(place)
    passTo(index)
    let to = place + 1
    const goesOn = () =>
      from[i + to - place] === to &&
      to < leaf.start + leaf.length &&
      is[i + to - place].node === is[i].node &&
      was[to].node === was[place].node
    while (i + to - place < is.length && goesOn()) to++
    const [before, now] = [was[place].node, is[i].node]
    const isTurned = was[place].rtl === true && is.slice(i, i + to - place).every(({ rtl }) => rtl === false)
    steps.push({ kind: 'keep', leaf, chain: chainOf(leaf), from: place, to, was: before, is: now, isTurned })
    last = to
    i += to - place
    if (to >= leaf.start + leaf.length) next = Math.max(next, index + 1)
  }
  type(was.length)
  steps.push({ kind: 'add', elements: edge(is.at(-1)?.node) })
  passTo(leaves.length)
  return steps
}

/** Of a field that was changed only the words stay: Word would bring back the old ones. */
function intactFields(from: readonly number[], length: number): (field: Field) => boolean {
  const known = new Map<Field, boolean>()
  const isIntact = ({ leaves: [first, ...rest], isObject, isFilledIn }: Field) => {
    const last = rest.at(-1) ?? first
    const [start, end] = [first.start, last.start + last.length]
    if (start === end) return true
    const at = from.indexOf(start)
    if (at < 0 && isFilledIn) return isWrittenOver([...from, length], start, end)
    return (
      at >= 0 &&
      (isObject ||
        isFilledIn ||
        Array.from({ length: end - start }, (_, i) => from[at + i] === start + i).every(Boolean))
    )
  }
  return field => {
    const answer = known.get(field) ?? isIntact(field)
    known.set(field, answer)
    return answer
  }
}

/** Whether new letters stand where those from one place on did, and replace none from another on. */
function isWrittenOver(from: readonly number[], start: number, end: number): boolean {
  const first = start ? from.indexOf(start - 1) + 1 : 0
  if ((start && !first) || from[first] !== -1) return false
  const next = from.slice(first).find(place => place >= 0)!
  return next > start && next <= end
}

/** Ties the marks of each field together; one that ends in another paragraph stays as it is. */
export function joinFields(leaves: readonly Leaf[], isObject: (leaf: Leaf) => boolean): void {
  const open: number[] = []
  leaves.forEach((leaf, i) => {
    if (leaf.element.local !== 'fldChar') return
    const type = attribute(leaf.element, 'fldCharType')
    if (type === 'begin') open.push(i)
    if (type !== 'end') return
    const begin = open.pop()
    if (begin === undefined) return
    const inside = leaves.slice(begin, i + 1)
    const isFilledIn = elementsIn(inside[0].element).some(({ local }) => local === 'ffData')
    const field = { leaves: inside, isObject: inside.some(isObject), isFilledIn }
    for (const one of inside) {
      const isCode = ['fldChar', 'instrText', 'delInstrText'].includes(one.element.local)
      if (field.isObject || (isCode && !one.field)) one.field = field
    }
  })
}

/** Fields that are one element with their words in it. */
function simpleFields(leaves: readonly Leaf[]): Map<XmlElement, Field> {
  const fields = new Map<XmlElement, Field>()
  for (const leaf of leaves) {
    for (const one of leaf.chain) {
      if (one.local !== 'fldSimple') continue
      const field = fields.get(one) ?? { leaves: [], isObject: false }
      field.leaves.push(leaf)
      fields.set(one, field)
    }
  }
  return fields
}

const COMMENT_ENDS = ['commentRangeEnd', 'commentReference']

const isSeparator = ({ local, attributes }: XmlElement) =>
  local === 'fldChar' && attributes['w:fldCharType'] === 'separate'

const closes = ({ local, attributes }: XmlElement, isCommented: boolean) =>
  (local === 'fldChar' && attributes['w:fldCharType'] === 'end') ||
  (!isCommented && COMMENT_ENDS.includes(local)) ||
  local === 'permEnd'

export const canBeCut = ({ local, children }: XmlElement, length: number): boolean =>
  (local === 't' || local === 'delText') && children.join('').length === length
