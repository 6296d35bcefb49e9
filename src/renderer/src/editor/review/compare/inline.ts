// Comparing the content of two paragraphs word by word.

import { matches } from '../../../../../common/matches'
import { pictureSize, readDataUrl } from '../../../office'
import { displayValue, type MarkJson, type NodeJson, REVISION_MARKS } from '../../schema'
import { shownSize } from '../../schema/shownSize'
import type { Stamp } from '../record'
import { targetOf } from './referenceTargets'

interface Token {
  sig: string // what it is compared by
  pieces: NodeJson[] // an object, or the runs of a word
  /** Signs at the ends of a word, which only turn what stands beside it: no change by themselves. */
  opening: NodeJson[]
  closing: NodeJson[]
  /** Bookmarks before it, which nobody sees. */
  places: NodeJson[]
  deleted: boolean
}

export const hasMark = ({ marks }: NodeJson, name: string): boolean =>
  !!marks?.some(({ type }) => type === name)

/** Who may edit a text, and what language it is checked in. */
const UNSEEN = ['editException', 'proofLanguage']
const NO_LOOKS: readonly string[] = ['comment', ...UNSEEN, ...REVISION_MARKS]

const looksOf = ({ marks = [] }: NodeJson): MarkJson[] => marks.filter(({ type }) => !NO_LOOKS.includes(type))

export function withMark(node: NodeJson, type: string, attrs: Stamp & { before?: string }): NodeJson {
  return { ...node, marks: [...(node.marks ?? []), { type, attrs }] }
}

/** As a file gives it back: both sides, in whole px. */
function sizeOf(attrs: Record<string, any>): { width: number; height: number } {
  const data = attrs.width && attrs.height ? null : readDataUrl(String(attrs.src))
  const natural = data && pictureSize(data.type, data.bytes)
  const { width, height } = natural ? shownSize(attrs, natural) : attrs
  return { width: Math.round(width), height: Math.round(height) }
}

/** An object's look is told by its marks, and a note has another id at every reading of its file. */
export function objectSignature(node: NodeJson): string {
  const { type, attrs } = node
  const { format: _format, marks: _marks, ...own } = attrs ?? {}
  const latex = type === 'image' && /"latex":"((?:[^"\\]|\\.)*)"/.exec(String(own.drawing))?.[1]
  if (latex) return `formula ${latex.replace(/[{}\s]/g, '')}` // a file gives it another picture, and braces of its own
  if (type === 'image') Object.assign(own, sizeOf(own), { z: null }) // each program counts its layers from another number
  // Other programs drop its name, and write its date as words.
  if (type === 'contentControl') {
    const { kind, value } = own
    return JSON.stringify({ t: type, kind, says: kind === 'picture' ? value : displayValue(own) })
  }
  if (type === 'crossRef') own.target = targetOf(node)
  if (type === 'noteRef') Object.assign(own, { id: null, content: wordsOfNote(own.content) })
  return JSON.stringify({ t: type, a: own })
}

/** Other programs part the same words into other runs. */
function wordsOfNote(content: unknown): string {
  const wordsOf = ({ type, text, content = [] }: NodeJson): string =>
    text ?? `${content.map(wordsOf).join('')}${type === 'paragraph' ? '\n' : ''}`
  try {
    return wordsOf(JSON.parse(String(content))).trim()
  } catch {
    return ''
  }
}

/** Files have them at the ends of lines that run otherwise than their letters. */
const [OPENING_TURN, CLOSING_TURN] = [/^[\u200e\u200f\u202a-\u202c]+/, /[\u200e\u200f\u202a-\u202c]+$/]

export const withoutTurns = (line: string): string => line.replace(OPENING_TURN, '').replace(CLOSING_TURN, '')

function takeTurnsApart(word: Token): void {
  const { pieces } = word
  const taken = (at: number, turn: RegExp): NodeJson[] => {
    const node = pieces.at(at)
    const [text] = (node?.text && turn.exec(node.text)) || []
    if (!text) return []
    const rest = node!.text!.replace(turn, '')
    pieces.splice(at, 1, ...(rest ? [{ ...node!, text: rest }] : []))
    return [{ ...node!, text }]
  }
  word.opening = taken(0, OPENING_TURN)
  word.closing = taken(-1, CLOSING_TURN)
  if (word.opening.length || word.closing.length) word.sig = pieces.map(({ text }) => text).join('')
}

const allOf = ({ opening, pieces, closing }: Token): NodeJson[] => [...opening, ...pieces, ...closing]

const isOnPage = ({ type, attrs }: NodeJson): boolean => type === 'image' && typeof attrs?.posX === 'number'

/** Files may tie a picture that has its place on the page to any letter of its paragraph. */
const withPlacedFirst = (content: readonly NodeJson[]): readonly NodeJson[] =>
  content.some(isOnPage) ? [...content.filter(isOnPage), ...content.filter(node => !isOnPage(node))] : content

/** Words are cut from the whole text: where a run ends inside one says nothing. `rest` are the bookmarks at its end. */
function tokensOf(content: readonly NodeJson[]): { tokens: Token[]; rest: NodeJson[] } {
  const tokens: Token[] = []
  let places: NodeJson[] = []
  const add = (sig: string, piece: NodeJson, deleted: boolean) => {
    tokens.push({ sig, pieces: [piece], opening: [], closing: [], places, deleted })
    places = []
  }
  for (const node of withPlacedFirst(content)) {
    const deleted = hasMark(node, 'deletion')
    if (node.type === 'bookmark') {
      places.push(node)
      continue
    }
    if (!node.text) {
      add(objectSignature(node), node, deleted)
      continue
    }
    for (const text of node.text.match(/\s+|\S+/g)!) {
      const piece = { ...node, text }
      const last = tokens.at(-1)
      const isText = last?.deleted === deleted && !!last.pieces[0].text
      if (isText && /^\s/.test(last.sig) === /^\s/.test(text)) {
        last.sig += text
        last.pieces.push(piece)
        last.places.push(...places)
        places = []
      } else add(text, piece, deleted)
    }
  }
  for (const token of tokens) takeTurnsApart(token)
  return { tokens, rest: places }
}

/** The same letters on both sides, cut wherever a run ends on either. */
function alike(old: Token, now: Token): [old: NodeJson, now: NodeJson][] {
  if (old.pieces[0] && !old.pieces[0].text) return [[old.pieces[0], now.pieces[0]]]
  const pairs: [NodeJson, NodeJson][] = []
  let [i, j, atOld, atNow] = [0, 0, 0, 0]
  while (i < old.pieces.length && j < now.pieces.length) {
    const [a, b] = [old.pieces[i], now.pieces[j]]
    const length = Math.min(a.text!.length - atOld, b.text!.length - atNow)
    const text = a.text!.slice(atOld, atOld + length)
    pairs.push([
      { ...a, text },
      { ...b, text },
    ])
    atOld += length
    atNow += length
    if (atOld === a.text!.length) [i, atOld] = [i + 1, 0]
    if (atNow === b.text!.length) [j, atNow] = [j + 1, 0]
  }
  return pairs
}

function merge(nodes: readonly NodeJson[]): NodeJson[] {
  const joined: NodeJson[] = []
  for (const node of nodes) {
    const last = joined.at(-1)
    const isAlike = last?.marks === node.marks || JSON.stringify(last?.marks) === JSON.stringify(node.marks)
    if (last?.text && node.text && isAlike) last.text += node.text
    else joined.push({ ...node })
  }
  return joined
}

/** What both sides say about the same words. */
function withCommentsOf(node: NodeJson, old: NodeJson, next: NodeJson): NodeJson {
  const comments = new Map(
    [...(old.marks ?? []), ...(next.marks ?? [])]
      .filter(({ type }) => type === 'comment')
      .map(mark => [mark.attrs?.id, mark]),
  )
  if (!comments.size) return node
  const others = node.marks?.filter(({ type }) => type !== 'comment') ?? []
  return { ...node, marks: [...others, ...comments.values()] }
}

/** Of blanks nobody sees more. */
const ON_BLANKS = ['underline', 'strike', 'highlight']
/** Colours and fonts may be named in capitals by one side. */
const seenLook = (node: NodeJson): string =>
  JSON.stringify(
    looksOf(node).filter(({ type }) => node.text?.trim() !== '' || ON_BLANKS.includes(type)),
  ).toLowerCase()

function restyled(old: NodeJson, next: NodeJson, who: Stamp): NodeJson {
  if (seenLook(old) === seenLook(next)) return old
  const before = JSON.stringify(looksOf(old))
  const others = old.marks?.filter(({ type }) => type === 'insertion' || UNSEEN.includes(type)) ?? []
  return withMark({ ...next, marks: [...looksOf(next), ...others] }, 'formatChange', { ...who, before })
}

const nameOf = ({ type, attrs }: NodeJson): unknown => (type === 'bookmark' ? attrs?.name : undefined)

/** Both are text blocks. What the first has deleted already stays where it stands, and is paired with nothing. */
export function compareInline(a: NodeJson, b: NodeJson, who: Stamp): NodeJson[] {
  if (JSON.stringify(a.content) === JSON.stringify(b.content)) return merge(b.content ?? [])
  const { tokens: all, rest: restOfOld } = tokensOf(a.content ?? [])
  const live = all.filter(({ deleted }) => !deleted)
  const { tokens: next, rest } = tokensOf(b.content ?? [])
  const names = new Set(b.content?.map(nameOf))
  const lacking = (places: readonly NodeJson[]) => places.filter(place => !names.has(nameOf(place)))
  const hasLooks = b.type !== 'codeBlock'
  const out: NodeJson[] = []
  let [i, j, read] = [0, 0, 0]
  const flush = (until?: Token) => {
    while (read < all.length && all[read] !== until) {
      const token = all[read++]
      out.push(...lacking(token.places), ...allOf(token))
    }
    out.push(...lacking(until?.places ?? restOfOld))
    read++
  }
  const deleteUpTo = (end: number) => {
    for (; i < end; i++) {
      flush(live[i])
      if (live[i].sig) out.push(...allOf(live[i]).map(node => withMark(node, 'deletion', who)))
    }
  }
  const insertUpTo = (end: number) => {
    for (; j < end; j++) {
      const word = allOf(next[j])
      out.push(
        ...next[j].places,
        ...(next[j].sig ? word.map(node => withMark(node, 'insertion', who)) : word),
      )
    }
  }
  for (const [x, y] of matches(
    live.map(({ sig }) => sig),
    next.map(({ sig }) => sig),
  )) {
    deleteUpTo(x)
    insertUpTo(y)
    const [old, now] = [live[i++], next[j++]]
    flush(old)
    // Programs drop them: that is no change either.
    const [opening, closing] = (['opening', 'closing'] as const).map(end =>
      now[end].length ? now[end] : old[end],
    )
    out.push(...now.places, ...opening)
    for (const [a, b] of alike(old, now)) out.push(withCommentsOf(hasLooks ? restyled(a, b, who) : a, a, b))
    out.push(...closing)
  }
  deleteUpTo(live.length)
  flush()
  insertUpTo(next.length)
  return merge([...out, ...rest])
}
