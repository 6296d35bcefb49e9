// The words that were changed in a header or footer of an opened file stand in the place of the former ones.
import { attribute, elementsIn, type XmlElement } from '../../../../office'
import {
  addedWords,
  type BandWords,
  OBJECT,
  turnedSide,
  withChangedWords,
} from '../../../pageLayout/model/bandWords'
import type { Side } from '../../../schema/sides'
import { SIDE_MARKS } from '../../bandLines'
import { elementsFrom, PARAGRAPH_ORDER, withElements } from '../elementOrder'
import { allNamed, child, valueIn } from '../read/elements'
import { layOver, readParaProps } from '../read/properties'
import type { StyleTable } from '../read/styles'
import { type BandPage, isNumberCode, lookOn, withAddedText } from './addedBandText'

/** What a line shows, in its order, but for the lines in a text box, which are lines of their own. */
const piecesOf = (line: XmlElement): XmlElement[] =>
  line.children.flatMap(one => {
    if (typeof one === 'string' || one.local === 'p' || one.local === 'pPr') return []
    return PIECES.includes(one.local) || isNumber(one) ? [one] : piecesOf(one)
  })

const PIECES = ['t', 'tab', 'ptab', 'br', 'fldChar', 'instrText', 'drawing', 'pict', 'object']
const SIGNS: Record<string, string> = { tab: '\t', ptab: '\t', br: '\n' }

const isNumber = (one: XmlElement) => one.local === 'fldSimple' && isNumberCode(attribute(one, 'instr'))

const textOf = ({ local, children }: XmlElement) =>
  local === 't' ? children.join('') : (SIGNS[local] ?? OBJECT)

/** As `piecesOf` has them. The number that a page had when the file was saved is no text. */
function textsOfPieces(pieces: readonly XmlElement[]): string[] {
  let code = ''
  let isResult = false
  return pieces.map(piece => {
    const type = attribute(piece, 'fldCharType')
    if (piece.local === 'instrText') code += piece.children.join('')
    if (type) isResult = type === 'separate' && isNumberCode(code)
    if (type && type !== 'begin') code = ''
    return isResult ? OBJECT : textOf(piece)
  })
}

const NOT_SHOWN = ['Fallback', 'del', 'moveFrom']

const linesIn = (root: XmlElement): XmlElement[] =>
  elementsIn(root).flatMap(one => {
    if (NOT_SHOWN.includes(one.local)) return []
    return one.local === 'p' ? [one, ...linesIn(one)] : linesIn(one)
  })

export const linesOfBand = (root: XmlElement): string[] =>
  linesIn(root).map(line => textsOfPieces(piecesOf(line)).join(''))

/** `root` with other words in it. Those of the other side take their line along, which stays where it stands. */
export function withOtherWords(root: XmlElement, words: readonly BandWords[], page: BandPage): XmlElement {
  const lines = linesIn(root).map(piecesOf)
  const was = lines.map(textsOfPieces)
  const changed = new Map<XmlElement, XmlElement>()
  const change = (piece: XmlElement, text: string) => {
    const attributes = { ...piece.attributes, 'xml:space': 'preserve' }
    changed.set(piece, { ...piece, attributes, children: [text] })
  }
  const now = withChangedWords(was, words)
  now.forEach((texts, line) => {
    texts.forEach((text, i) => {
      if (text !== was[line][i]) change(lines[line][i], text)
    })
  })
  // Older programs show the copy of a text box.
  const texts = was.map(pieces => pieces.join(''))
  for (const copy of allNamed(root, 'Fallback').flatMap(linesIn)) {
    const pieces = piecesOf(copy)
    const line = texts.indexOf(textsOfPieces(pieces).join(''))
    if (line >= 0 && now[line].join('') !== texts[line])
      pieces
        .filter(({ local }) => local === 't')
        .forEach((piece, i) => {
          change(piece, i ? '' : now[line].join('').replaceAll(OBJECT, ''))
        })
  }
  const reworded = (element: XmlElement): XmlElement => {
    let isChanged = false
    const children = element.children.map(one => {
      if (typeof one === 'string') return one
      const own = changed.get(one) ?? reworded(one)
      isChanged ||= own !== one
      return own
    })
    if (!isChanged) return element
    return element.local === 'p'
      ? turned({ ...element, children }, element, page.styles)
      : { ...element, children }
  }
  return addedWords(words).reduce((band, one) => withAddedText(band, one, page), reworded(root))
}

const settingsOf = (holder: XmlElement, name: string): XmlElement =>
  child(holder, name) ?? { name: `w:${name}`, local: name, attributes: {}, children: [] }

const withSettings = (holder: XmlElement, settings: XmlElement): XmlElement => ({
  ...holder,
  children: [
    settings,
    ...holder.children.filter(one => typeof one === 'string' || one.local !== settings.local),
  ],
})

const wordsOf = (one: XmlElement) => piecesOf(one).map(textOf).join('')

const turnedRun = (run: XmlElement, side: Side): XmlElement =>
  withSettings(run, lookOn(settingsOf(run, 'rPr'), side === 'rtl'))

/** Those of a page number too: what surrounds it would stand at its other side. */
const turnedRuns = (elements: readonly XmlElement[], side: Side): XmlElement[] =>
  elements.map(one => (one.local === 'r' ? turnedRun(one, side) : one))

/** LibreOffice takes the side of a number at the end of a text from the line, which may run the other way. */
function withMarks(text: readonly XmlElement[], side: Side): XmlElement[] {
  const mark = elementsFrom(`<w:r><w:t>${SIDE_MARKS[side]}</w:t></w:r>`).map(run => turnedRun(run, side))
  const atEnd = (one?: XmlElement) =>
    one && (one.local === 'fldSimple' || child(one, 'fldChar')) ? mark : []
  const start = text.findIndex(({ local }) => local !== 'pPr')
  const words = text.slice(start)
  return [...text.slice(0, start), ...atEnd(words[0]), ...words, ...atEnd(words.at(-1))]
}

/** The elements of a line in the texts that its tabs part. A run with a tab stands alone. */
function textsOf(line: XmlElement): XmlElement[][] {
  const hasTab = (one?: XmlElement) => !!one && piecesOf(one).some(({ local }) => local.endsWith('tab'))
  const texts: XmlElement[][] = []
  for (const one of elementsIn(line)) {
    const last = texts.at(-1)
    if (last && !hasTab(one) && !hasTab(last[0])) last.push(one)
    else texts.push([one])
  }
  return texts
}

function turned(line: XmlElement, before: XmlElement, styles: StyleTable): XmlElement {
  // Texts at tab stops keep their places, and each runs by itself, with its page number.
  if (piecesOf(line).some(({ local }) => local.endsWith('tab'))) {
    const was = textsOf(before)
    const children = textsOf(line).flatMap((text, i) => {
      const side = turnedSide(...([was[i], text].map(ones => ones.map(wordsOf).join('')) as [string, string]))
      return side ? withMarks(turnedRuns(text, side), side) : text
    })
    return { ...line, children }
  }
  const side = turnedSide(wordsOf(before), wordsOf(line))
  if (!side) return line
  const now = { ...line, children: turnedRuns(elementsIn(line), side) }
  const settings = settingsOf(line, 'pPr')
  const { para } = styles.resolve(valueIn(settings, 'pStyle') || styles.defaultPara)
  const { jc, bidi } = layOver(layOver({ ...styles.docPara }, para), readParaProps(settings))
  if ((side === 'rtl') === Boolean(bidi)) return now
  const isAtEnd = jc === 'right' || jc === 'end'
  const elements = {
    bidi: `<w:bidi w:val="${side === 'rtl' ? 1 : 0}"/>`,
    ...(jc !== 'center' && { jc: `<w:jc w:val="${isAtEnd ? 'start' : 'end'}"/>` }),
  }
  return withSettings(now, withElements(settings, elements, PARAGRAPH_ORDER))
}
