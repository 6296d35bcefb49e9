// What was set anew in a header or footer of an opened file, as the pages show it.
import type { MarkJson, NodeJson } from '../../schema/json'
import { ownSide, type Side } from '../../schema/sides'
import type { FileLook } from '../../styles/model'
import { type BandChanges, wordsFor } from '../model/bandChanges'
import { fieldPieces, hasFields, PAGE_SIGNS } from '../model/bandFields'
import {
  type BandLine,
  fillLine,
  freePlace,
  isEmpty,
  type LineSetup,
  type Shown,
  withText,
} from '../model/bandPlaces'
import { type BandKind, BETWEEN } from '../model/bands'
import {
  addedWords,
  type BandWords,
  isMixedText,
  runningIn,
  sideOfAdded,
  turnedSide,
  withChangedWords,
  withEndMark,
} from '../model/bandWords'
import { linesIn, piecesOf } from '../model/carried'

/**
 * Of other words in the place of a text. Arabic and Latin letters have fonts of their own in a file: where these words are in
 * the other script than the former, they have the font that most text there has in theirs.
 */
export function marksFor(
  { text = '', marks = [] }: NodeJson,
  now: string,
  looks: readonly FileLook[] = [],
): MarkJson[] {
  const side = turnedSide(text, now)
  if (!side) return marks
  const others = looks.find(({ kind }) => kind === 'text')?.others
  const fontFamily = (others?.side === side && others.fontFamily) || null
  const isStyle = ({ type }: MarkJson) => type === 'textStyle'
  const style = { type: 'textStyle', attrs: { ...marks.find(isStyle)?.attrs, fontFamily } }
  return [
    ...marks.filter(mark => !isStyle(mark)),
    ...(Object.values(style.attrs).some(Boolean) ? [style] : []),
  ]
}

/** A number of the page stays among the words that it has around it now. */
function aroundNumber(node: NodeJson, now: string): NodeJson[] {
  const sign = PAGE_SIGNS[node.attrs?.kind as keyof typeof PAGE_SIGNS]
  const { marks } = node
  return fieldPieces(now).map(({ text }) =>
    text === sign ? node : { type: 'text', text, ...(marks && { marks }) },
  )
}

/** What stands behind a tab is a text of its own. */
function retold(node: NodeJson, now: string, looks?: readonly FileLook[]): NodeJson[] {
  const was = node.text!.split('\t')
  return now.split('\t').map((text, i) => {
    const marks = marksFor({ ...node, text: was[i] }, text, looks)
    return { ...node, text: i ? `\t${text}` : text, marks: marks.length ? marks : undefined }
  })
}

/** As in the file: words of the other side take their line along, which stays where it stands. */
function turned({ attrs = {}, content = [] }: NodeJson, was: string, now: string): NodeJson['attrs'] {
  const side = turnedSide(was, now)
  if (!side) return attrs
  const before = attrs.dir === 'rtl' ? 'rtl' : 'ltr'
  if (side === before || content.some(({ text }) => text?.includes('\t'))) return { ...attrs, dir: before }
  const isPlaced = ['left', 'center', 'right'].includes(attrs.textAlign)
  return { ...attrs, dir: side, textAlign: isPlaced ? attrs.textAlign : before === 'rtl' ? 'right' : 'left' }
}

function withTexts(line: NodeJson, texts: readonly string[], looks?: readonly FileLook[]): NodeJson {
  const [was, now] = [piecesOf(line), texts].map(pieces => pieces.join(''))
  if (was === now) return line
  const content = line.content!.flatMap((child, i) => {
    if (child.text !== undefined) return retold(child, texts[i], looks)
    return hasFields(texts[i]) || !texts[i] ? aroundNumber(child, texts[i]) : [child]
  })
  const shown = { ...line, attrs: turned(line, was, now), content: content.filter(({ text }) => text !== '') }
  return now.includes('\t') ? withEndMarks(shown, was.split('\t'), now.split('\t')) : shown
}

/** As in the file: between tabs, texts of the other side run by themselves. */
function withEndMarks(line: NodeJson, was: readonly string[], now: readonly string[]): NodeJson {
  const texts = textsOf(line).map((text, i) => {
    const side = turnedSide(was[i] ?? '', now[i])
    if (!side) return text
    const isMixed = isMixedText(now[i]) && [text[0], text.at(-1)].every(node => node?.text !== undefined)
    const marked = (node: NodeJson, end: 'start' | 'end') =>
      node.text === undefined ? node : { ...node, text: withEndMark(node.text, side, end, isMixed) }
    return text.map((node, at) => {
      const first = at ? node : marked(node, 'start')
      return at === text.length - 1 ? marked(first, 'end') : first
    })
  })
  const content = texts.flatMap((text, i): NodeJson[] => {
    if (!i) return text
    const [first, ...others] = text
    return first?.text === undefined
      ? [tabBefore(texts.slice(i).flat()), ...text]
      : [{ ...first, text: `\t${first.text}` }, ...others]
  })
  return { ...line, content }
}

/** As high as the words behind it. */
function tabBefore(nodes: readonly NodeJson[]): NodeJson {
  const marks = nodes.find(({ text }) => text !== undefined)?.marks
  return { type: 'text', text: '\t', ...(marks && { marks }) }
}

/** The content of a band with what was set anew in it. `width` is that of its lines, in px. */
export function reworded(
  nodes: readonly NodeJson[],
  changes: BandChanges | null,
  { kind, width, looks }: { kind: BandKind; width: number; looks?: readonly FileLook[] },
): readonly NodeJson[] {
  if (!changes) return nodes
  const lines = nodes.flatMap(linesIn)
  const pieces = lines.map(piecesOf)
  const texts = wordsFor(
    pieces.map(own => own.join('')),
    changes,
  )
  const now = withChangedWords(pieces, texts ?? [])
  const changed = new Map(lines.map((line, i) => [line, withTexts(line, now[i], looks)]))
  const visit = (node: NodeJson): NodeJson =>
    changed.get(node) ?? (node.content ? { ...node, content: node.content.map(visit) } : node)
  const added = addedWords(texts ?? [])
  const before = { nodes, side: sideOfAdded(added), width, looks }
  const band = added.reduce((own, words) => withAdded(own, words, before), nodes.map(visit))
  return withLine(band, kind, changes.hasLine).flatMap(withFields)
}

/** What was typed as a code, or came with a number of the page. */
function withFields(node: NodeJson): NodeJson[] {
  const { text, marks, content } = node
  if (content) return [{ ...node, content: content.flatMap(withFields) }]
  if (text === undefined || !hasFields(text)) return [node]
  const pieces = fieldPieces(text)
  const words = pieces.map(({ text, field }) => (field ? '' : text)).join(' ')
  const attrs = { dir: ownSide(null, words) }
  return pieces.map(({ text, field }) =>
    field
      ? { type: 'docField', attrs: { ...attrs, kind: field }, ...(marks && { marks }) }
      : { ...node, text },
  )
}

const LINE = { borderLine: '0.75 #808080' }

/** The line between a band and the text of the page stands at the paragraph that is nearest to that. */
function withLine(nodes: readonly NodeJson[], kind: BandKind, hasLine: boolean | undefined): NodeJson[] {
  if (hasLine === undefined) return [...nodes]
  const isHeader = kind === 'header'
  if (!hasLine) {
    const lined = nodes.flatMap(linesIn).filter(({ attrs }) => attrs?.border)
    const line = lined.at(isHeader ? -1 : 0)
    const visit = (node: NodeJson): NodeJson =>
      node === line
        ? { ...node, attrs: { ...node.attrs, border: null, borderLine: null } }
        : node.content
          ? { ...node, content: node.content.map(visit) }
          : node
    return line ? nodes.map(visit) : [...nodes]
  }
  const nearest = nodes.at(isHeader ? -1 : 0)
  const border = { border: isHeader ? 'bottom' : 'top', ...LINE }
  if (nearest?.type === 'paragraph')
    return nodes.map(node => (node === nearest ? { ...node, attrs: { ...node.attrs, ...border } } : node))
  const empty = { type: 'paragraph', attrs: { ...nodes.findLast(isPlain)?.attrs, ...border } }
  return isHeader ? [...nodes, empty] : [empty, ...nodes]
}

const isPlain = ({ type }: NodeJson) => type === 'paragraph'

/** Between the tabs of a line. */
function textsOf({ content = [] }: NodeJson): NodeJson[][] {
  const texts: NodeJson[][] = [[]]
  for (const child of content)
    (child.text?.split('\t') ?? [undefined]).forEach((text, i) => {
      if (i) texts.push([])
      if (text !== '') texts.at(-1)!.push(text === undefined ? child : { ...child, text })
    })
  return texts
}

function shownIn(text: readonly NodeJson[]): Shown {
  if (text.some(({ type, attrs }) => type === 'docField' && ['page', 'pages'].includes(attrs?.kind)))
    return 'number'
  if (text.some(({ type, text = '' }) => text.trim() || type === 'docField')) return 'text'
  return text.some(isInLine) ? 'picture' : null
}

const isInLine = ({ type, attrs }: NodeJson) => type === 'image' && !attrs?.posX

function setupOf({ attrs = {} }: NodeJson): LineSetup {
  const rtl = attrs.dir === 'rtl'
  const isAtEnd = attrs.textAlign === (rtl ? 'left' : 'right')
  const align = attrs.textAlign === 'center' ? 'center' : isAtEnd ? 'end' : 'start'
  return { rtl, align, stops: attrs.stops ?? [] }
}

function bandLineOf(line: NodeJson, width: number): BandLine {
  const { type, content = [] } = line
  const isOneRow = type === 'paragraph' && !content.some(({ type }) => type === 'hardBreak')
  const pictures = content.filter(isInLine).map(({ attrs }) => Number(attrs?.width) || 0)
  return {
    setup: setupOf(line),
    shown: isOneRow ? textsOf(line).map(shownIn) : null,
    isFull: fillLine(pictures, width),
  }
}

const textsIn = (node: NodeJson) =>
  linesIn(node).flatMap(({ content = [] }) => content.filter(({ text }) => text?.trim()))

const FACING: Record<string, string> = { left: 'right', right: 'left' }

/** A line that shows nothing turns to the side of what comes into it. */
function lineFor(line: NodeJson, { side, width }: Before): NodeJson {
  const band = bandLineOf(line, width)
  if (!side || !isEmpty(band) || band.setup.rtl === (side === 'rtl')) return line
  const { textAlign } = line.attrs ?? {}
  return { ...line, attrs: { ...line.attrs, dir: side, textAlign: FACING[textAlign] ?? textAlign } }
}

/** The band as the file has it, and the side of all texts that are added. */
interface Before {
  nodes: readonly NodeJson[]
  side: Side | null
  width: number
  looks?: readonly FileLook[]
}

function withAdded(nodes: readonly NodeJson[], added: BandWords, before: Before): NodeJson[] {
  const { now } = added
  const free = freePlace(
    nodes.map(node => bandLineOf(node, before.width)),
    added,
  )
  const last = nodes.findLast(isPlain)
  const place: NodeJson = nodes[free.line] ?? { type: 'paragraph', attrs: { ...last?.attrs } }
  const line = lineFor(place, before)
  // Words that are gone leave their look to those in their place.
  const were = before.nodes.slice(free.line, free.line + 1)
  const model = [[line], were, nodes, before.nodes].flatMap(some => some.flatMap(textsIn).at(-1) ?? [])[0]
  const marks = model && marksFor(model, now, before.looks)
  const words = (text: string): NodeJson => ({ type: 'text', text, ...(marks?.length && { marks }) })
  // Words of the other side turn no line in which others stand.
  const dir = line.attrs?.dir === 'rtl' ? 'rtl' : 'ltr'
  const own = runningIn(now, dir)
  const { texts, stops } = withText(
    bandLineOf(line, before.width),
    textsOf(line),
    free.place,
    [words(free.hasNumber ? own + BETWEEN : own)],
    before.width,
  )
  const content = texts.flatMap((text, i) => (i ? [words('\t'), ...text] : text))
  const placed = stops && { stops, textAlign: dir === 'rtl' ? 'right' : 'left' }
  const other = { ...line, attrs: { ...line.attrs, dir, ...placed }, content }
  if (nodes.includes(place)) return nodes.map(node => (node === place ? other : node))
  // Paragraphs with the same border share it: it stands above the first, or under the last.
  const isUnder = last?.attrs?.border === 'bottom'
  const bare = (node: NodeJson): NodeJson => ({ ...node, attrs: { ...node.attrs, border: null } })
  return [...nodes.map(node => (node === last && isUnder ? bare(node) : node)), isUnder ? other : bare(other)]
}
