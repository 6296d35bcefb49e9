// The words that were changed in a header or footer of an opened file, as the pages show them.
import type { NodeJson } from '../../schema/json'
import { type BandLine, freePlace, type LineSetup, type Shown, withText } from '../model/bandPlaces'
import { BETWEEN } from '../model/bands'
import { addedWords, type BandWords, turnedSide, withChangedWords } from '../model/bandWords'
import { linesIn, piecesOf } from '../model/carried'

/** Of other words in the place of a text. Arabic and Latin letters have fonts of their own in a file: it shows that of the former. */
export const marksFor = ({ text = '', marks }: NodeJson, now: string): NodeJson['marks'] =>
  turnedSide(text, now)
    ? marks?.map(mark =>
        mark.type === 'textStyle' ? { ...mark, attrs: { ...mark.attrs, fontFamily: null } } : mark,
      )
    : marks

/** What stands behind a tab is a text of its own. */
function retold(node: NodeJson, now: string): NodeJson[] {
  const was = node.text!.split('\t')
  return now.split('\t').map((text, i) => {
    const marks = marksFor({ ...node, text: was[i] }, text)
    return { ...node, text: i ? `\t${text}` : text, ...(marks && { marks }) }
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

function withTexts(line: NodeJson, texts: readonly string[]): NodeJson {
  const [was, now] = [piecesOf(line), texts].map(pieces => pieces.join(''))
  if (was === now) return line
  const content = line.content!.flatMap((child, i) =>
    child.text === undefined ? [child] : retold(child, texts[i]),
  )
  return { ...line, attrs: turned(line, was, now), content: content.filter(({ text }) => text !== '') }
}

/** A band's content with the words that were changed here. `width` is that of its lines, in px. */
export function reworded(
  nodes: readonly NodeJson[],
  texts: readonly BandWords[],
  width: number,
): readonly NodeJson[] {
  if (!texts.length) return nodes
  const lines = nodes.flatMap(linesIn)
  const now = withChangedWords(lines.map(piecesOf), texts)
  const changed = new Map(lines.map((line, i) => [line, withTexts(line, now[i])]))
  const visit = (node: NodeJson): NodeJson =>
    changed.get(node) ?? (node.content ? { ...node, content: node.content.map(visit) } : node)
  return addedWords(texts).reduce((band, words) => withAdded(band, words, width), nodes.map(visit))
}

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
  return text.some(({ type, attrs }) => type === 'image' && !attrs?.posX) ? 'picture' : null
}

function setupOf({ attrs = {} }: NodeJson): LineSetup {
  const rtl = attrs.dir === 'rtl'
  const isAtEnd = attrs.textAlign === (rtl ? 'left' : 'right')
  const align = attrs.textAlign === 'center' ? 'center' : isAtEnd ? 'end' : 'start'
  return { rtl, align, stops: attrs.stops ?? [] }
}

function bandLineOf(line: NodeJson): BandLine {
  const isOneRow = line.type === 'paragraph' && !line.content?.some(({ type }) => type === 'hardBreak')
  return { setup: setupOf(line), shown: isOneRow ? textsOf(line).map(shownIn) : null }
}

const textsIn = (node: NodeJson) =>
  linesIn(node).flatMap(({ content = [] }) => content.filter(({ text }) => text?.trim()))

function withAdded(nodes: readonly NodeJson[], { place, now }: BandWords, width: number): NodeJson[] {
  const free = freePlace(nodes.map(bandLineOf), place)
  const last = nodes.findLast(({ type }) => type === 'paragraph')
  const line: NodeJson = nodes[free.line] ?? { type: 'paragraph', attrs: { ...last?.attrs } }
  const model = textsIn(line).at(-1) ?? nodes.flatMap(textsIn).at(-1)
  const marks = model && marksFor(model, now)
  const words = (text: string): NodeJson => ({ type: 'text', text, ...(marks && { marks }) })
  const { texts, stops } = withText(
    bandLineOf(line),
    textsOf(line),
    free.place,
    [words(free.hasNumber ? now + BETWEEN : now)],
    width,
  )
  const content = texts.flatMap((text, i) => (i ? [words('\t'), ...text] : text))
  // Words of the other side turn no line in which others stand.
  const dir = line.attrs?.dir === 'rtl' ? 'rtl' : 'ltr'
  const placed = stops && { stops, textAlign: dir === 'rtl' ? 'right' : 'left' }
  const added = { ...line, attrs: { ...line.attrs, dir, ...placed }, content }
  return nodes.includes(line) ? nodes.map(node => (node === line ? added : node)) : [...nodes, added]
}
