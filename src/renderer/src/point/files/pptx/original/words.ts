// The words of a box with what was changed in them: paragraphs and runs that stayed keep their XML, typed letters take the
// looks of those that they stand beside, and letters that were made to look otherwise keep all else that the file says.
import { matches } from '../../../../../../common/matches'
import {
  type Edit,
  escapeXml,
  isSameRecord,
  keyOf,
  parseXml,
  type Span,
  spansOf,
  tag,
  textIn,
  type XmlElement,
} from '../../../../office'
import { bulletOf, type Direction, plainText, type RichText, roomOf } from '../../../model'
import { cellDirection, lineDirection } from '../../../text/direction'
import { attr, child, children, flag } from '../read/nodes'
import { colorXml } from '../write/paint'
import { type Letters, lettersOf, lettersTold, restyled, withLook } from './changedLooks'
import { Unpatchable } from './unpatchable'

interface Paragraph {
  node: RichText
  /** The lists that hold it, the outermost first. */
  lists: readonly RichText[]
  /** The kinds of these. */
  list: string
}

/** What a box says for the words that say nothing of their own. */
export interface BoxWords {
  text: RichText
  letters?: Letters
  align?: string
  dir?: Direction
  isCell?: boolean
}

export interface WordsPart {
  source: string
  spans: ReadonlyMap<XmlElement, Span>
  /** A paragraph that the file has none like. */
  write(paragraph: RichText): string
  /** Of lengths on the stage to those of the file. */
  scale?: number
}

function paragraphsIn(parent: RichText, lists: readonly RichText[] = []): Paragraph[] {
  return (parent.content ?? []).flatMap(node => {
    if (node.type === 'listItem') return paragraphsIn(node, lists)
    if (node.type !== 'paragraph') return paragraphsIn(node, [...lists, node])
    return [{ node, lists, list: lists.map(({ type, attrs }) => `/${type}${attrs?.type ?? ''}`).join('') }]
  })
}

/** The paragraph alone, at its level. */
const inItsLists = ({ node, lists }: Paragraph): RichText =>
  lists.reduceRight<RichText>(
    (content, { type, attrs }) => ({ type, attrs, content: [{ type: 'listItem', content: [content] }] }),
    node,
  )

/** The editor may give the marks of the same letters in another order. */
const marksKey = ({ marks = [] }: RichText) =>
  keyOf(Object.fromEntries(marks.map(({ type, attrs = {} }) => [type, attrs])))

const paragraphKey = ({ node, list }: Paragraph) =>
  keyOf([list, node.attrs ?? {}, node.content?.map(one => [one.type, one.text, marksKey(one)]) ?? []])

const BREAK = 'break'

interface Look {
  key: string
  marks?: RichText['marks']
  /** Nothing for links and other marks that are more than a look. */
  letters?: Letters
}

interface Letter {
  text: string
  look: Look
  run?: XmlElement
  /** That of the run, where the letter is to look otherwise. */
  was?: Look
}

function lettersIn({ content = [] }: RichText, box: Letters = {}, scale?: number): Letter[] {
  return content.flatMap(node => {
    if (node.text === undefined) return [{ text: '\n', look: { key: BREAK } }]
    const own = lettersOf(node.marks, scale)
    const look = { key: keyOf([marksKey(node), box]), marks: node.marks, letters: own && { ...box, ...own } }
    return [...node.text].map(text => ({ text, look: text === '\n' ? { key: BREAK } : look }))
  })
}

/** Words, blanks and breaks, each in one look. */
function wordsOf(letters: readonly Letter[]): Letter[][] {
  const words: Letter[][] = []
  for (const letter of letters) {
    const [before] = words.at(-1) ?? []
    const isSame = before?.look.key === letter.look.key && /\s/.test(before.text) === /\s/.test(letter.text)
    if (isSame) words.at(-1)!.push(letter)
    else words.push([letter])
  }
  return words
}

const textKeys = (words: readonly Letter[][]) => words.map(word => word.map(({ text }) => text).join(''))

const looksOf = ({ node, list }: Paragraph) =>
  list +
  keyOf(node.attrs ?? {}) +
  keyOf(
    lettersIn(node)
      .map(({ look }) => look.key)
      .slice(0, 1),
  )

/** What a new paragraph takes after: one beside it that looks the same, else the nearest item, of its level if any is. */
function modelOf(paragraphs: readonly Paragraph[], at: number, one: Paragraph): number | undefined {
  const beside = [at - 1, at].find(i => paragraphs[i] && looksOf(paragraphs[i]) === looksOf(one))
  if (beside !== undefined || !one.list) return beside
  const items = [...paragraphs.keys()].sort((a, b) => Math.abs(a - at) - Math.abs(b - at))
  const kindOf = ({ lists }: Paragraph) => keyOf([lists.at(-1)?.type, lists.at(-1)?.attrs?.type])
  return (
    items.find(i => paragraphs[i].list === one.list) ?? items.find(i => kindOf(paragraphs[i]) === kindOf(one))
  )
}

/** Paragraphs that stayed, and between these the ones with the same words. */
function pairsOf(before: readonly Paragraph[], after: readonly Paragraph[]): [number, number][] {
  const pairs: [number, number][] = []
  const wordsFrom = (all: readonly Paragraph[], name: string, from: number, to: number) =>
    all.slice(from, to).map(({ node }, i) => plainText(node) || `${name}${i}`)
  let [a, b] = [0, 0]
  const same = matches(before.map(paragraphKey), after.map(paragraphKey))
  for (const [endA, endB] of [...same, [before.length, after.length] as const]) {
    const retained = matches(wordsFrom(before, '\n', a, endA), wordsFrom(after, '\r', b, endB))
    pairs.push(...retained.map(([i, k]): [number, number] => [a + i, b + k]), [endA, endB])
    ;[a, b] = [endA + 1, endB + 1]
  }
  return pairs
}

export function wordsEdits(body: XmlElement, was: BoxWords, is: BoxWords, part: WordsPart): Edit[] {
  const { source, spans } = part
  const elements = children(body, 'p')
  const [before, after] = [paragraphsIn(was.text), paragraphsIn(is.text)]
  if (before.length !== elements.length) throw new Unpatchable('paragraphs')
  const xmlOf = (element: XmlElement) => source.slice(spans.get(element)!.start, spans.get(element)!.end)
  const isSameBox = keyOf([was.letters, was.align]) === keyOf([is.letters, is.align])
  const changed = (from: number, to: Paragraph) =>
    changedParagraph(elements[from], before[from], to, was, is, part)
  const now: string[] = []
  let [a, b] = [0, 0]
  for (const [endA, endB] of pairsOf(before, after)) {
    // Between two that stayed: one after the other, as long as they are of one kind.
    for (; b < endB; b++) {
      const old = a < endA && before[a].list === after[b].list ? a++ : -1
      const near = old >= 0 ? old : modelOf(before, a, after[b])
      now.push(near === undefined ? part.write(inItsLists(after[b])) : changed(near, after[b]))
    }
    const isSame =
      isSameBox && endB < after.length && paragraphKey(before[endA]) === paragraphKey(after[endB])
    if (endB < after.length) now.push(isSame ? xmlOf(elements[endA]) : changed(endA, after[endB]))
    ;[a, b] = [endA + 1, endB + 1]
  }
  if (!now.length) throw new Unpatchable('no paragraph left')
  const [start, end] = [spans.get(elements[0])!.start, spans.get(elements.at(-1)!)!.end]
  return [{ start, end, xml: now.join('') }]
}

const ALIGNMENTS: Record<string, string> = { left: 'l', center: 'ctr', right: 'r', justify: 'just' }

function changedParagraph(
  element: XmlElement,
  { node: was, lists: listsBefore, list: listBefore }: Paragraph,
  to: Paragraph,
  boxBefore: BoxWords,
  box: BoxWords,
  part: WordsPart,
): string {
  const { source, spans, scale } = part
  const { node: is, lists } = to
  const paragraph = spans.get(element)!
  const before = lettersIn(was, boxBefore.letters, scale)
  if (children(element, 'AlternateContent').length) throw new Unpatchable('alternate words')
  const runs = children(element).filter(({ local }) => ['r', 'br', 'fld'].includes(local))
  let at = 0
  for (const run of runs) {
    const text = run.local === 'br' ? '\n' : textIn(child(run, 't') ?? { ...run, children: [] })
    for (const letter of text) {
      if (before[at]?.text !== letter) throw new Unpatchable('letters')
      before[at++].run = run
    }
  }
  if (at !== before.length) throw new Unpatchable('letters')
  const after = lettersIn(is, box.letters, scale)
  const last = child(element, 'endParaRPr')
  const blank = runs.length ? undefined : { element: last, letters: boxBefore.letters ?? {} }
  const isEmptied = !after.length && !last
  const words = isEmptied
    ? lookOfNone(runs[0], part)
    : joined(before, after)
        .map(piece => runXml(piece, part, blank))
        .join('')
  // An item begins at its own side, another line at that of its box.
  const around = to.list ? { ...box, dir: undefined } : box
  const alike = paragraphSettings(element, was, is, boxBefore, around, part)
  const isListed = kindIn(listBefore) !== kindIn(to.list)
  // Where the file says all of an item's place, the items above it may come and go.
  const staysInPlace = roomOf(is.attrs?.room)?.start !== undefined && isSameRecord(was.attrs!, is.attrs!)
  const deeper = staysInPlace ? 0 : lists.length - listsBefore.length
  // Its new level may say nothing in the file, as in those of LibreOffice.
  const isPlaced = deeper !== 0 && roomOf(is.attrs?.room)?.start !== undefined
  const settings =
    isListed || isPlaced ? listedAs(alike, to, part) : withBulletColor(atLevel(alike, deeper), was, is)
  const own = child(element, 'pPr')
  if (paragraph.from === paragraph.end) return `<a:p>${settings}${words}</a:p>`
  const head = source.slice(paragraph.start, own ? spans.get(own)!.start : paragraph.from) + settings
  const [first, end] = runs.length
    ? [spans.get(runs[0])!.start, spans.get(runs.at(-1)!)!.end]
    : Array<number>(2).fill(last ? spans.get(last)!.start : paragraph.to)
  return (
    head +
    source.slice(own ? spans.get(own)!.end : paragraph.from, first) +
    words +
    source.slice(end, paragraph.end)
  )
}

/** What is typed there later looks like what stood there. */
function lookOfNone(run: XmlElement | undefined, { source, spans }: WordsPart): string {
  const own = child(run, 'rPr')
  const xml = own ? source.slice(spans.get(own)!.start, spans.get(own)!.end) : ''
  return /hlink/.test(xml) ? '' : xml.replaceAll(/(<\/?\w*:?)rPr\b/g, '$1endParaRPr')
}

const BULLET = ['buClrTx', 'buClr', 'buSzTx', 'buSzPct', 'buSzPts', 'buFontTx', 'buFont', 'buChar', 'buBlip']

/** That of the innermost list. */
const kindIn = (list: string) => list.slice(list.lastIndexOf('/'))

const LIST_MARKS = [...BULLET, 'buNone', 'buAutoNum']
const SETTINGS_ORDER = ['lnSpc', 'spcBef', 'spcAft', ...LIST_MARKS, 'tabLst', 'defRPr', 'extLst']

/** With the place and the bullet that it has here now: it was no item, one of another kind, or is none any more. */
function listedAs(settings: string, to: Paragraph, part: WordsPart): string {
  const written = part.write(inItsLists({ ...to, node: { ...to.node, content: [] } }))
  const paragraph = parseXml(written)
  const spans = spansOf(written, paragraph)
  const own = child(paragraph, 'pPr')
  const markOf = (name: string) => {
    const mark = spans.get(child(own, name)!)
    return mark ? written.slice(mark.start, mark.end) : ''
  }
  return withLook(
    settings || '<a:pPr/>',
    {
      attributes: { lvl: attr(own, 'lvl'), marL: attr(own, 'marL'), indent: attr(own, 'indent') },
      children: Object.fromEntries(LIST_MARKS.map(name => [name, markOf(name)])),
    },
    SETTINGS_ORDER,
  )
}

/** Where it is another by now; without one, a bullet has that of its words. */
function withBulletColor(settings: string, was: RichText, is: RichText): string {
  const [before, now] = [was, is].map(({ attrs }) => bulletOf(attrs?.bullet)?.color)
  if (before === now) return settings
  const children = {
    buClr: now ? `<a:buClr>${colorXml(now)}</a:buClr>` : '',
    buClrTx: now ? '' : '<a:buClrTx/>',
  }
  return withLook(settings || '<a:pPr/>', { children }, SETTINGS_ORDER)
}

/** With the indents and the bullet that the box has for another level. */
function atLevel(settings: string, deeper: number): string {
  if (!deeper) return settings
  const level = Number(/\blvl="(\d)"/.exec(settings)?.[1] ?? 0) + deeper
  return withLook(settings || '<a:pPr/>', {
    attributes: { lvl: level > 0 ? Math.min(level, 8) : undefined, marL: undefined, indent: undefined },
    children: Object.fromEntries(BULLET.map(name => [name, ''])),
  })
}

/** Reads the same from both sides. */
const ONE_NUMBER = /^[\p{Nd}.,:]*$/u

/** Where the paragraph stands and runs, in what the file says of it. Its words may be in another language by now. */
function paragraphSettings(
  element: XmlElement,
  was: RichText,
  is: RichText,
  boxBefore: BoxWords,
  box: BoxWords,
  { source, spans }: WordsPart,
): string {
  const own = child(element, 'pPr')
  const xml = own ? source.slice(spans.get(own)!.start, spans.get(own)!.end) : ''
  // Cells stand as their words run.
  const usual = box.isCell ? undefined : 'start'
  const alignOf = (node: RichText, { align = usual }: BoxWords) => node.attrs?.textAlign ?? align
  const [from, to] = [alignOf(was, boxBefore), alignOf(is, box)]
  const text = plainText(is)
  const figures = box.isCell && !lineDirection(is) && !ONE_NUMBER.test(text) ? cellDirection(text) : undefined
  const dir = lineDirection(is) ?? figures
  const said = flag(own, 'rtl')
  const inherited = lineDirection(was) ?? boxBefore.dir ?? 'ltr'
  const written = said === undefined ? inherited : said ? 'rtl' : 'ltr'
  const turned = dir !== undefined && dir !== written
  if (from === to && !turned) return xml
  const isRtl = (box.dir ?? dir) === 'rtl'
  const sides: Record<string, string> = isRtl ? { start: 'r', end: 'l' } : { start: 'l', end: 'r' }
  const side = ALIGNMENTS[to] ?? sides[to] ?? (figures && (written === 'rtl' ? 'r' : 'l'))
  // A paragraph that turns round stays at the side where it is shown, also where only its master says which.
  const isToldNowhere = turned && side && !attr(own, 'algn')
  const attributes = {
    ...((from !== to || isToldNowhere) && { algn: side }),
    ...(turned && { rtl: Number(dir === 'rtl') }),
  }
  return withLook(xml || '<a:pPr/>', { attributes })
}

/** Letters one after the other that take the same run, each run with the look that it is to have. */
function joined(before: readonly Letter[], after: readonly Letter[]): Letter[] {
  const [old, now] = [wordsOf(before), wordsOf(after)]
  const pairs = [...matches(textKeys(old), textKeys(now)), [old.length, now.length] as const]
  const letters: Letter[] = []
  let [a, b] = [0, 0]
  for (const [endA, endB] of pairs) {
    const near = [...old.slice(a, endA).flat(), letters.at(-1), ...(old[endA] ?? [])].filter(one => one?.run)
    for (const letter of now.slice(b, endB).flat()) {
      const fits = near.filter(one => one!.run!.local !== 'br' && letter.look.key !== BREAK)
      const like = fits.find(one => one!.look.key === letter.look.key) ?? fits[0]
      letters.push({ ...letter, run: like?.run, was: like?.was ?? like?.look })
    }
    for (const [i, letter] of (now[endB] ?? []).entries())
      letters.push({ ...letter, run: old[endA][i].run, was: old[endA][i].look })
    ;[a, b] = [endA + 1, endB + 1]
  }
  const pieces: Letter[] = []
  for (const letter of letters) {
    const last = pieces.at(-1)
    const isSame = last?.run === letter.run && last?.look.key === letter.look.key
    if (last && isSame && letter.look.key !== BREAK) last.text += letter.text
    else pieces.push({ ...letter })
  }
  return pieces
}

const SCRIPTS = [
  { face: 'latin', letters: /\p{Script=Latin}/u },
  { face: 'cs', letters: /[\p{Script=Arabic}\p{Script=Hebrew}]/u },
]

/** A file names a font for each script. Letters in another one than the run had are shown in the font that it had. */
function inBothScripts(look: string, text: string, before: string): string {
  const missing = SCRIPTS.find(({ letters }) => letters.test(text) && !letters.test(before))
  const own = missing && look ? parseXml(look) : undefined
  const other = SCRIPTS.find(script => script !== missing)!
  const font = attr(child(own, other.face), 'typeface')
  if (!missing || !font || font[0] === '+' || child(own, missing.face)) return look
  return withLook(look, { children: { [missing.face]: tag(`a:${missing.face}`, { typeface: font }) } })
}

/** An empty paragraph says how words in it look. */
interface Blank {
  element?: XmlElement
  letters: Letters
}

function runXml({ run, was, text, look }: Letter, part: WordsPart, blank?: Blank): string {
  const { source, spans } = part
  const xmlOf = (one?: XmlElement) => (one ? source.slice(spans.get(one)!.start, spans.get(one)!.end) : '')
  const runWith = (letters: string) => `<a:r>${letters}<a:t>${escapeXml(text)}</a:t></a:r>`
  if (run?.local === 'br') return xmlOf(run)
  if (!run && blank && look.letters) {
    const own = xmlOf(blank.element).replaceAll(/(<\/?\w*:?)endParaRPr\b/g, '$1rPr')
    const letters = { ...blank.letters, ...lettersTold(own) }
    const isSame = keyOf(letters) === keyOf(look.letters)
    return runWith(isSame ? own : restyled(own || '<a:rPr/>', letters, look.letters))
  }
  const isSame = was?.key === look.key
  if (!run || !(isSame || (was?.letters && look.letters))) {
    const node = look.key === BREAK ? { type: 'hardBreak' } : { type: 'text', text, marks: look.marks }
    const own = part.write({ type: 'paragraph', content: [node] })
    return /<a:(r|br)>[\s\S]*<\/a:\1>/.exec(own)?.[0] ?? ''
  }
  const words = child(run, 't')
  if (isSame && words && textIn(words) === text) return xmlOf(run)
  const own = child(run, 'rPr')
  const styled = isSame ? xmlOf(own) : restyled(xmlOf(own) || '<a:rPr/>', was!.letters!, look.letters!)
  const letters = inBothScripts(styled, text, words ? textIn(words) : '')
  if (run.local === 'fld' || !words) return runWith(letters)
  const place = own ? spans.get(own)! : { start: spans.get(run)!.from, end: spans.get(run)!.from }
  const { from, to } = spans.get(words)!
  return [
    source.slice(spans.get(run)!.start, place.start) + letters,
    source.slice(place.end, from) + escapeXml(text),
    source.slice(to, spans.get(run)!.end),
  ].join('')
}
