// The words of a box with what was changed in them: paragraphs and runs that stayed keep their XML, typed letters take the
// looks of those that they stand beside.
import { matches } from '../../../../../../common/matches'
import { type Edit, escapeXml, keyOf, type Span, textIn, type XmlElement } from '../../../../office'
import type { RichText } from '../../../model'
import { child, children } from '../read/nodes'
import { Unpatchable } from './unpatchable'

interface Paragraph {
  node: RichText
  /** What it is an item of. */
  list: string
}

function paragraphsIn(parent: RichText, list = ''): Paragraph[] {
  return (parent.content ?? []).flatMap(node => {
    if (node.type === 'paragraph') return [{ node, list }]
    return paragraphsIn(
      node,
      node.type === 'listItem' ? list : `${list}/${node.type}${node.attrs?.type ?? ''}`,
    )
  })
}

interface Letter {
  text: string
  looks: string
  run?: XmlElement
  /** Where there is none: a field that looks the same. */
  like?: XmlElement
}

/** The editor may give the marks of the same letters in another order. */
const marksKey = ({ marks = [] }: RichText) =>
  keyOf(Object.fromEntries(marks.map(({ type, attrs = {} }) => [type, attrs])))

const paragraphKey = ({ node, list }: Paragraph) =>
  keyOf([list, node.attrs ?? {}, node.content?.map(one => [one.type, one.text, marksKey(one)]) ?? []])

const lettersOf = ({ content = [] }: RichText): Letter[] =>
  content.flatMap(node =>
    node.text === undefined
      ? [{ text: '\n', looks: 'break' }]
      : [...node.text].map(letter => ({ text: letter, looks: letter === '\n' ? 'break' : marksKey(node) })),
  )

/** Words, blanks and breaks, each in one look. */
function wordsOf(letters: readonly Letter[]): Letter[][] {
  const words: Letter[][] = []
  for (const letter of letters) {
    const [before] = words.at(-1) ?? []
    const isSame = before?.looks === letter.looks && /\s/.test(before.text) === /\s/.test(letter.text)
    if (isSame) words.at(-1)!.push(letter)
    else words.push([letter])
  }
  return words
}

const wordKeys = (words: readonly Letter[][]) =>
  words.map(word => `${word[0].looks} ${word.map(({ text }) => text).join('')}`)

export interface WordsPart {
  source: string
  spans: ReadonlyMap<XmlElement, Span>
  /** A paragraph that the file has none like. */
  write(paragraph: RichText): string
}

const looksOf = ({ node, list }: Paragraph) =>
  list + keyOf(node.attrs ?? {}) + keyOf([...new Set(lettersOf(node).map(({ looks }) => looks))].slice(0, 1))

export function wordsEdits(body: XmlElement, was: RichText, is: RichText, part: WordsPart): Edit[] {
  const { source, spans } = part
  const elements = children(body, 'p')
  const [before, after] = [paragraphsIn(was), paragraphsIn(is)]
  if (before.length !== elements.length) throw new Unpatchable('paragraphs')
  const xmlOf = (element: XmlElement) => source.slice(spans.get(element)!.start, spans.get(element)!.end)
  const pairs = [
    ...matches(before.map(paragraphKey), after.map(paragraphKey)),
    [before.length, after.length] as const,
  ]
  const now: string[] = []
  let [a, b] = [0, 0]
  for (const [endA, endB] of pairs) {
    // Between two that stayed: one after the other, as long as they are of one kind.
    for (; b < endB; b++) {
      const old = a < endA && before[a].list === after[b].list ? a++ : -1
      if (old >= 0) now.push(changedParagraph(elements[old], before[old].node, after[b].node, part))
      else {
        const near = [a - 1, a].find(i => before[i] && looksOf(before[i]) === looksOf(after[b]))
        now.push(
          near === undefined
            ? part.write(after[b].node)
            : changedParagraph(elements[near], before[near].node, after[b].node, part),
        )
      }
    }
    if (endB < after.length) now.push(xmlOf(elements[endA]))
    ;[a, b] = [endA + 1, endB + 1]
  }
  if (!now.length) throw new Unpatchable('no paragraph left')
  const [start, end] = [spans.get(elements[0])!.start, spans.get(elements.at(-1)!)!.end]
  return [{ start, end, xml: now.join('') }]
}

function changedParagraph(element: XmlElement, was: RichText, is: RichText, part: WordsPart): string {
  const { source, spans } = part
  const paragraph = spans.get(element)!
  const before = lettersOf(was)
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
  if (!runs.length && is.content?.length) return filledParagraph(element, is, part)
  const [old, now] = [wordsOf(before), wordsOf(lettersOf(is))]
  const pairs = [...matches(wordKeys(old), wordKeys(now)), [old.length, now.length] as const]
  const letters: Letter[] = []
  let [a, b] = [0, 0]
  for (const [endA, endB] of pairs) {
    const near = [...old.slice(a, endA).flat(), letters.at(-1), ...(old[endA] ?? [])]
    for (const letter of now.slice(b, endB).flat()) {
      const alike = near.filter(one => one?.run && one.looks === letter.looks).map(one => one!.run!)
      const like = alike.find(({ local }) => local === 'fld')
      letters.push({ ...letter, run: alike.find(({ local }) => local === 'r'), like })
    }
    letters.push(...(old[endA] ?? []))
    ;[a, b] = [endA + 1, endB + 1]
  }
  const pieces: Letter[] = []
  for (const letter of letters) {
    const last = pieces.at(-1)
    if (last && last.run === letter.run && last.looks === letter.looks && letter.looks !== 'break')
      last.text += letter.text
    else pieces.push({ ...letter })
  }
  const runXml = ({ run, like, text, looks }: Letter): string => {
    const span = run && spans.get(run)
    const words = run && child(run, 't')
    if (!span && like && looks !== 'break') return runLike(child(like, 'rPr'), text, part)
    if (!run || !span) {
      const marks = is.content?.find(node => node.text && marksKey(node) === looks)?.marks
      const own = part.write({
        type: 'paragraph',
        content: [looks === 'break' ? { type: 'hardBreak' } : { type: 'text', text, marks }],
      })
      return /<a:(r|br)>[\s\S]*<\/a:\1>/.exec(own)?.[0] ?? ''
    }
    if (!words) return source.slice(span.start, span.end)
    const { from, to } = spans.get(words)!
    return source.slice(span.start, from) + escapeXml(text) + source.slice(to, span.end)
  }
  const middle = pieces.map(runXml).join('')
  const [first, last] = [spans.get(runs[0])!, spans.get(runs.at(-1)!)!]
  return source.slice(paragraph.start, first.start) + middle + source.slice(last.end, paragraph.end)
}

/** Letters with the looks that another run, or the end of an empty paragraph, has in the file. */
function runLike(look: XmlElement | undefined, text: string, { source, spans }: WordsPart): string {
  const span = look && spans.get(look)
  const own = span ? source.slice(span.start, span.end).replaceAll(/(<\/?\w*:?)endParaRPr\b/g, '$1rPr') : ''
  return `<a:r>${own}<a:t>${escapeXml(text)}</a:t></a:r>`
}

/** An empty one gets words that look as it said. */
function filledParagraph(element: XmlElement, is: RichText, part: WordsPart): string {
  const { content = [] } = is
  const { source, spans } = part
  const words = content.map(({ text }) => text ?? '\n').join('')
  if (content.some(({ marks }) => marks?.length) || words.includes('\n')) return part.write(is)
  const { start, end, from, to } = spans.get(element)!
  const last = child(element, 'endParaRPr')
  const run = runLike(last, words, part)
  if (from === end) return `<a:p>${run}</a:p>`
  const at = last ? spans.get(last)!.start : to
  return source.slice(start, at) + run + source.slice(at, end)
}
