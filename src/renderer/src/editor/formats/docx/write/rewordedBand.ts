// What was set anew in a header or footer of an opened file: other words stand in the place of the former ones.
import { attribute, elementsIn, type XmlElement } from '../../../../office'
import type { BandKind } from '../../../pageLayout/model'
import { type BandChanges, wordsFor } from '../../../pageLayout/model/bandChanges'
import { PAGE_SIGNS } from '../../../pageLayout/model/bandFields'
import {
  addedWords,
  isMixedText,
  OBJECT,
  SIDE_MARKS,
  sideOfAdded,
  turnedSide,
  withChangedWords,
  withEndMark,
} from '../../../pageLayout/model/bandWords'
import type { Side } from '../../../schema/sides'
import { stopIn } from '../../../schema/tabStops'
import { withoutBinding } from '../boundControls'
import { elementsFrom, PARAGRAPH_ORDER, withElements } from '../elementOrder'
import { setupOfLine } from '../read/bands'
import { allNamed, child, valueIn } from '../read/elements'
import { layOver, readParaProps } from '../read/properties'
import type { StyleTable } from '../read/styles'
import { isSign, signText } from '../read/symbols'
import { withStops } from '../stops'
import { withSide } from '../tableSide'
import { type BandPage, isNumberCode, lookOn, withAddedText } from './addedBandText'
import { withBandFields } from './bandFields'
import { BAND_BORDER } from './props'

/** What a line shows, in its order, but for the lines in a text box, which are lines of their own. */
const piecesOf = (line: XmlElement): XmlElement[] =>
  line.children.flatMap(one => {
    // Paragraph settings are left out because their tab stops are elements named "tab" as well and
    // would count as tabs in the text.
    if (typeof one === 'string' || one.local === 'p' || one.local === 'pPr') return []
    // A piece is not entered. A simple field with a page number is one piece, while other simple
    // fields are opened for the text inside them.
    return PIECES.includes(one.local) || isSign(one) || isNumber(one) ? [one] : piecesOf(one)
  })

/**
 * The codes of fields are among the pieces, although they are not shown, because numbersIn reads
 * from them which fields are page numbers.
 */
const PIECES = ['t', 'tab', 'ptab', 'br', 'cr', 'fldChar', 'instrText', 'drawing', 'pict', 'object']
const BREAKS: Record<string, string> = { tab: '\t', ptab: '\t', br: '\n', cr: '\n' }

const isNumber = (one: XmlElement) => one.local === 'fldSimple' && isNumberCode(attribute(one, 'instr'))

function textOf(one: XmlElement): string {
  if (isSign(one)) return signText(one)
  // What is neither text nor a break counts as one placeholder character, so a picture keeps its
  // position when the texts of a line are joined and compared.
  return one.local === 't' ? one.children.join('') : (BREAKS[one.local] ?? OBJECT)
}

/** The pieces of a page's number, from the first to the last. */
interface NumberPieces {
  /**
   * Both are indexes into the pieces, and `to` is included. They are equal for a simple field,
   * which is a single piece.
   */
  from: number
  to: number
  sign: string
}

/**
 * NUMPAGES contains PAGES and gives the sign for the count of pages; PAGE alone lacks the S and
 * gives the other one.
 */
const signOf = (code: string) => (/PAGES\b/i.test(code) ? PAGE_SIGNS.pages : PAGE_SIGNS.page)

function numbersIn(pieces: readonly XmlElement[]): NumberPieces[] {
  // Fields can be nested, so open ones form a stack: a code belongs to the innermost, and an end
  // closes that one. The pieces begin, " PAGE ", separate, "4", end give a number from 0 to 4. A
  // field that is not closed, or whose code is no page number, gives nothing.
  const open: { from: number; code: string }[] = []
  return pieces.flatMap((piece, to) => {
    const type = attribute(piece, 'fldCharType')
    if (isNumber(piece)) return [{ from: to, to, sign: signOf(attribute(piece, 'instr')) }]
    if (type === 'begin') open.push({ from: to, code: '' })
    const field = open.at(-1)
    if (field && piece.local === 'instrText') field.code += piece.children.join('')
    if (type !== 'end' || !field) return []
    open.pop()
    return isNumberCode(field.code) ? [{ from: field.from, to, sign: signOf(field.code) }] : []
  })
}

/** As `piecesOf` has them. The number that a page had when the file was saved is no text. */
function textsOfPieces(pieces: readonly XmlElement[]): string[] {
  const numbers = numbersIn(pieces)
  // The result has one text for each piece, so indexes fit both. "Page " before a number of five
  // pieces gives "Page ", the sign, and four empty texts.
  return pieces.map((piece, i) => {
    const number = numbers.find(({ from, to }) => from <= i && i <= to)
    if (!number) return textOf(piece)
    return number.from === i ? number.sign : ''
  })
}

/**
 * A fallback repeats a text box that is already there in its newer form, and would give its lines
 * twice. The other two hold text that tracked changes took away.
 */
const NOT_SHOWN = ['Fallback', 'del', 'moveFrom']

const linesIn = (root: XmlElement): XmlElement[] =>
  elementsIn(root).flatMap(one => {
    if (NOT_SHOWN.includes(one.local)) return []
    // The search goes on inside a paragraph, since a text box in it has paragraphs of its own;
    // they follow the one that holds them.
    return one.local === 'p' ? [one, ...linesIn(one)] : linesIn(one)
  })

export const linesOfBand = (root: XmlElement): string[] =>
  linesIn(root).map(line => textsOfPieces(piecesOf(line)).join(''))

/** In a run, where a number stands alone in its line. */
function textPiece(text: string, like: XmlElement): XmlElement[] {
  if (!text) return []
  const [piece] = elementsFrom('<w:t xml:space="preserve"/>')
  const words = { ...piece, children: [text] }
  // Next to a field character the text can stand in the same run. A simple field stands outside of
  // runs, so its text needs one, with the look of the first run in the field.
  if (like.local !== 'fldSimple') return [words]
  const [run] = elementsFrom('<w:r/>')
  const look = child(allNamed(like, 'r')[0], 'rPr')
  return [{ ...run, children: [...(look ? [look] : []), words] }]
}

/** What the pieces of a line give way to where they have other texts now. */
function changedPieces(
  pieces: readonly XmlElement[],
  was: readonly string[],
  now: readonly string[],
): [XmlElement, XmlElement[]][] {
  const numbers = numbersIn(pieces)
  return pieces.flatMap((piece, i): [XmlElement, XmlElement[]][] => {
    if (now[i] === was[i]) return []
    if (piece.local === 't' && !numbers.some(({ from }) => from === i)) {
      // Without this attribute Word drops spaces at the ends of the text, and "Page " would run
      // into its number.
      const attributes = { ...piece.attributes, 'xml:space': 'preserve' }
      return [[piece, [{ ...piece, attributes, children: [now[i]] }]]]
    }
    // Other pieces cannot hold text, so new words go around them. The sign tells where the piece
    // stands in the new text: "p. ", sign, " of 9" puts "p. " before it and " of 9" behind it.
    const { from, to, sign } = numbers.find(number => number.from === i) ?? { from: i, to: i, sign: was[i] }
    const [before, ...behind] = now[i].split(sign)
    // An empty run keeps the texts between the tabs of a line apart.
    const rest = piece.local === 'fldSimple' ? elementsFrom('<w:r/>') : []
    // The sign is gone from the new text, so the piece goes too, and for a number the whole
    // stretch up to its end. Words that came instead take the place of its first piece.
    if (!behind.length)
      return pieces
        .slice(from, to + 1)
        .map((one, at) => [one, at ? [] : [...textPiece(before, one), ...rest]])
    const [start, end] = [textPiece(before, piece), textPiece(behind.join(sign), piece)]
    // A number of several pieces gets its texts at two elements: one before the field begins, the
    // other behind its end. Inside the field they would be lost when Word updates it.
    return from === to
      ? [[piece, [...start, piece, ...end]]]
      : [
          [piece, [...start, piece]],
          [pieces[to], [pieces[to], ...end]],
        ]
  })
}

/** Words in the middle and at the end of a line, which was so long, stay there in one of another length; px. */
export function inLine(
  holder: XmlElement,
  styles: StyleTable,
  { was, is }: { was: number; is: number },
): XmlElement {
  if (Math.abs(is - was) < 1) return holder
  let isChanged = false
  const children = holder.children.map(one => {
    if (typeof one === 'string' || one.local === 'tbl') return one
    const now = one.local === 'p' ? lineIn(one, styles, was, is) : inLine(one, styles, { was, is })
    // Elements that stay as they were are returned as the same object, and this comparison relies
    // on it.
    isChanged ||= now !== one
    return now
  })
  return isChanged ? { ...holder, children } : holder
}

function lineIn(line: XmlElement, styles: StyleTable, was: number, is: number): XmlElement {
  // Only plain tabs depend on the tab stops. A "ptab" is placed from the margins or indents and
  // needs no move.
  if (!piecesOf(line).some(({ local }) => local === 'tab')) return line
  const settings = child(line, 'pPr')
  const moved = withStops(settings, styles, (stop, all) => stopIn(stop, all, was, is).at)
  return moved && moved !== settings ? withSettings(line, moved) : line
}

/** `root` with what was set anew in it. Words of the other side take their line along, which stays where it stands. */
export function withBandChanges(
  root: XmlElement,
  kind: BandKind,
  changes: BandChanges,
  page: BandPage,
): XmlElement {
  // These lists share their indexes: line i has its pieces here, their former texts in `was` and
  // their new ones in `now`.
  const lines = linesIn(root).map(piecesOf)
  const was = lines.map(textsOfPieces)
  const texts = was.map(pieces => pieces.join(''))
  const words = wordsFor(texts, changes) ?? []
  const now = withChangedWords(was, words)
  // The keys are the elements of `root` themselves, so they are found only while the tree has not
  // been copied.
  const changed = new Map(lines.flatMap((line, i) => changedPieces(line, was[i], now[i])))
  // Older programs show the copy of a text box.
  for (const copy of allNamed(root, 'Fallback').flatMap(linesIn)) {
    const pieces = piecesOf(copy)
    const own = textsOfPieces(pieces)
    // A copy is matched with a shown line by its whole text, since the two may be cut into
    // different pieces.
    const line = texts.indexOf(own.join(''))
    if (line < 0 || now[line].join('') === texts[line]) continue
    const isAlike = own.every((text, i) => text === was[line][i])
    const [first, ...others] = pieces.filter(one => one.local === 't' || isSign(one))
    const plain = now[line].join('').replace(/[\ufffa-\ufffc]/g, '')
    // Where the cuts differ, the first text takes all new words and the others are emptied. With
    // "Dr" and "aft" in the copy and "Draft" in the box, "Final" goes into the first and the
    // second becomes empty. Placeholders are removed before, because the copy keeps its own pieces
    // for them.
    const copied = own.map((text, i) =>
      pieces[i] === first ? plain : others.includes(pieces[i]) ? '' : text,
    )
    for (const [piece, given] of changedPieces(pieces, own, isAlike ? now[line] : copied))
      changed.set(piece, given)
  }
  const reworded = (element: XmlElement): XmlElement => {
    let isChanged = false
    const children = element.children.flatMap((one): (XmlElement | string)[] => {
      if (typeof one === 'string') return [one]
      // A replaced element is not searched further. An empty list removes it, which counts as a
      // change too, as its first entry is then missing.
      const own = changed.get(one) ?? [reworded(one)]
      isChanged ||= own[0] !== one || own.length > 1
      return own
    })
    if (!isChanged) return element
    const now = { ...element, children }
    // Children are done first, so the line can be compared with its former state to see whether
    // its direction has changed.
    if (element.local === 'p') return turned(now, element, page.styles)
    return element.local === 'tbl' ? withSide(now) : withoutBinding(now)
  }
  const added = addedWords(words)
  const side = sideOfAdded(added)
  // The changed words come first, as they are found by elements of the given tree. Each added text
  // then goes into the result of the one before it.
  const band = added.reduce((own, one) => withAddedText(own, one, side, page), reworded(root))
  const isRtl = (line: XmlElement) => setupOfLine(line, page.styles).rtl
  return withBandFields(withBandLine(band, kind, changes.hasLine), page.title, isRtl)
}

/**
 * Finds the element by identity, below `element` only, and copies every other element on the way.
 * References into the former tree do not fit the result, so a further replacement has to look up
 * its element anew.
 */
const withOther = (element: XmlElement, one: XmlElement, other: XmlElement): XmlElement => ({
  ...element,
  children: element.children.map(inner => {
    if (typeof inner === 'string') return inner
    return inner === one ? other : withOther(inner, one, other)
  }),
})

const hasBorder = (line: XmlElement) => {
  const border = child(child(line, 'pPr'), 'pBdr')
  // A side that is set to "nil" or "none" draws nothing, so a paragraph with only such sides has
  // no border.
  return !!border && elementsIn(border).some(one => !['nil', 'none'].includes(attribute(one, 'val')))
}

/** The line between a band and the text of the page stands at the paragraph that is nearest to that. */
function withBandLine(root: XmlElement, kind: BandKind, hasLine: boolean | undefined): XmlElement {
  if (hasLine === undefined) return root
  const isHeader = kind === 'header'
  // The text of the page is below a header and above a footer, so the last line counts in the one
  // and the first in the other.
  const at = isHeader ? -1 : 0
  const bordered = (line: XmlElement, pBdr: string): XmlElement =>
    withSettings(line, withElements(settingsOf(line, 'pPr'), { pBdr }, PARAGRAPH_ORDER))
  if (!hasLine) {
    const line = linesIn(root).filter(hasBorder).at(at)
    return line ? withOther(root, line, bordered(line, '')) : root
  }
  const border = `<w:pBdr><w:${isHeader ? 'bottom' : 'top'} ${BAND_BORDER}/></w:pBdr>`
  const blocks = elementsIn(root)
  const nearest = blocks.at(at)
  if (nearest?.local === 'p') return withOther(root, nearest, bordered(nearest, border))
  const settings = child(
    blocks.findLast(({ local }) => local === 'p'),
    'pPr',
  )
  // When a table or nothing stands there, an empty paragraph carries the border, with the settings
  // of the last paragraph of the band if it has some.
  const [empty] = elementsFrom('<w:p/>')
  const line = bordered({ ...empty, children: settings ? [settings] : [] }, border)
  return { ...root, children: isHeader ? [...root.children, line] : [line, ...root.children] }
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
  // Paragraph settings have to stay first in their paragraph, so a mark at the start goes behind
  // them.
  const start = text.findIndex(({ local }) => local !== 'pPr')
  const words = text.slice(start)
  const ends = [atEnd(words[0]), atEnd(words.at(-1))]
  // An end that is a field got a run with a mark; an end with words takes its mark into the text
  // itself.
  const marked = withEndMarks(words, side, { start: !ends[0].length, end: !ends[1].length })
  return [...text.slice(0, start), ...ends[0], ...marked, ...ends[1]]
}

function withEndMarks(
  text: readonly XmlElement[],
  side: Side,
  isWord: Record<'start' | 'end', boolean>,
): readonly XmlElement[] {
  const isMixed = isWord.start && isWord.end && isMixedText(text.map(wordsOf).join(''))
  const marked = (all: readonly XmlElement[], end: 'start' | 'end') => {
    const piece = all
      .flatMap(piecesOf)
      .filter(({ local }) => local === 't')
      .at(end === 'start' ? 0 : -1)
    if (!isWord[end] || !piece) return all
    const now = { ...piece, children: [withEndMark(piece.children.join(''), side, end, isMixed)] }
    return all.map(one => withOther(one, piece, now))
  }
  // The second call searches the result of the first, so a text that is both first and last gets
  // both marks.
  return marked(marked(text, 'start'), 'end')
}

/** The elements of a line in the texts that its tabs part. A run with a tab stands alone. */
function textsOf(line: XmlElement): XmlElement[][] {
  const hasTab = (one?: XmlElement) => !!one && piecesOf(one).some(({ local }) => local.endsWith('tab'))
  const texts: XmlElement[][] = []
  for (const one of elementsIn(line)) {
    const last = texts.at(-1)
    // A line of title, tab, word and number gives three texts: the title, the tab alone, and the
    // word with its number. Two tabs in a row leave no text between them.
    if (last && !hasTab(one) && !hasTab(last[0])) last.push(one)
    else texts.push([one])
  }
  return texts
}

function turned(line: XmlElement, before: XmlElement, styles: StyleTable): XmlElement {
  // Texts at tab stops keep their places, and each runs by itself, with its page number.
  if (piecesOf(line).some(({ local }) => local.endsWith('tab'))) {
    // Texts are compared by index, which needs as many of them before as after the change.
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
  // Later layers win: the defaults of the document, then the style, then the settings of the line
  // itself.
  const { jc, bidi } = layOver(layOver({ ...styles.docPara }, para), readParaProps(settings))
  // If the line already runs that way, turning its runs is enough, and its alignment must not be
  // swapped.
  if ((side === 'rtl') === Boolean(bidi)) return now
  // Start and end trade places when the direction turns. A left-to-right line at the left gets
  // "end", which is the left edge of a right-to-left line. A centred one needs no swap.
  const isAtEnd = jc === 'right' || jc === 'end'
  const elements = {
    bidi: `<w:bidi w:val="${side === 'rtl' ? 1 : 0}"/>`,
    ...(jc !== 'center' && { jc: `<w:jc w:val="${isAtEnd ? 'start' : 'end'}"/>` }),
  }
  return withSettings(now, withElements(settings, elements, PARAGRAPH_ORDER))
}
