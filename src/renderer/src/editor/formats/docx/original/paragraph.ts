// A paragraph of the file whose text was changed here: what stayed keeps its runs, what was typed gets the look of the
// text beside it.

import { matches } from '../../../../../../common/matches'
import { attribute, elementsIn, textIn, type XmlElement } from '../../../../office'
import { type EmptyLook, typedMarksOf } from '../../../schema/emptyLook'
import { marksOf } from '../../../schema/inlineFormat'
import type { MarkJson, NodeJson } from '../../../schema/json'
import { promptStart } from '../../../schema/prompts'
import { firstFont, hasRtlLetters, isRtl, textOf } from '../../cssTerms'
import { runSides } from '../../runSides'
import { TABLE_RESULT } from '../../tableResults'
import { withoutBinding } from '../boundControls'
import { elementsFrom } from '../elementOrder'
import { allNamed, child, isOn, valueIn } from '../read/elements'
import { marksLike } from '../read/revisions'
import type { Sources, Unit } from '../read/sources'
import type { BaseLook } from '../read/styles'
import { withLookOf } from '../write/addedBandText'
import { promptProperties } from '../write/blocks'
import type { Scope } from '../write/context'
import { textRun } from '../write/fields'
import { inlineRuns, withMarks } from '../write/inline'
import { runOptions } from '../write/props'
import { isHiddenMark, leadingMarks } from '../write/references'
import { answeredControl, answeredMark, holds, isAnswered, unanswered } from './answers'
import { withWordsInBookmarks } from './bookmarks'
import { changedLook, type GivenLook, ownLook, without, withSide } from './changedLooks'
import type { Comparison } from './compare'
import type { OwnBlocks } from './newBlocks'
import { canBeCut, joinFields, type Leaf, type Letter, planOf, type Step } from './textPlan'

/** Elements of a paragraph that hold others with text. */
const INSIDE = new Set(
  'r hyperlink fldSimple ins del moveFrom moveTo smartTag customXml dir bdo sdt sdtContent'.split(' '),
)
const PROPERTIES = /Pr$/
/** Marks that the text around cannot give: such text is written by itself. */
const WRAPPING = ['link', 'insertion', 'deletion', 'formatChange', 'editException']
const OBJECT = '\ufffc'

/** What a changed text is written with. */
interface WrittenText {
  leaves: readonly Leaf[]
  was: readonly Letter[]
  unit: Unit
  /** The paragraph says that it runs from the right. */
  runsRtl: boolean
  /** So does the line of today. */
  isRtlNow: boolean
  /** Of the paragraph, where that is the one that it was. */
  style?: string
  isInner?: boolean
  /** Of an empty line: what its mark says is how its letters look. */
  mark?: { properties?: XmlElement; marks: readonly MarkJson[] }
}

export interface TextSource {
  unit: Unit
  paragraph: XmlElement
  nodes: readonly NodeJson[]
  /** In a cell or a box, which have looks of their own. */
  isInner?: boolean
}

export class TextPatch {
  /** Elements of the file to be taken out, also where they stand in front of their paragraph. */
  readonly gone = new Set<XmlElement>()

  constructor(
    private readonly sources: Sources,
    private readonly comparison: Comparison,
    private readonly own: OwnBlocks,
    private readonly scope: Scope,
  ) {}

  /** The paragraph's content but for its properties; null where the file does not tell which element has which text. */
  changed(source: TextSource, now: readonly NodeJson[]): XmlElement[] | null {
    const { unit, paragraph, nodes } = source
    const after = withMarksFirst(nodes, now)
    const { first, was } = this.inFile(nodes)
    const is = lettersOf(after)
    const isKept = first.every(
      ({ node }, i) => is[i] && this.comparison.keyOf(node) === this.comparison.keyOf(is[i].node),
    )
    if (isKept) is.splice(0, first.length)
    if (!isKept) for (const { node } of first) this.gone.add(this.sources.elementOfFirst(node)!)
    const leaves = this.leavesOf(paragraph).filter(({ element }) => !this.gone.has(element))
    if (leaves.reduce((sum, { length }) => sum + length, 0) !== was.length) return null
    const plan = planOf({
      ...{ leaves, was, is, from: this.origins(was, is, leaves) },
      commentsOf: node => this.comparison.commentsOf(node),
      edge: (before, after) => this.edge(before, after),
    })
    const style = stayingStyle(source, after)
    const text = {
      leaves,
      was,
      unit,
      runsRtl: isStatedRtl(nodes),
      isRtlNow: after.some(node => isLine(node) && isRtl(node)),
      style,
      isInner: source.isInner,
      mark: markOf(source),
    }
    const written = this.written(plan, text)
    return withWordsInBookmarks(unbound(written, paragraph), after.find(isLine))
  }

  private written(plan: readonly Step[], text: WrittenText): XmlElement[] {
    const { leaves, was, unit } = text
    const out = new Output()
    const models = modelsIn(leaves, was)
    const answers: Answers = new Map()
    for (const step of plan) {
      if (step.kind === 'add') for (const element of step.elements) out.add([], element)
      else if (step.kind === 'pass') this.pass(out, step.chain, step.leaf, answers)
      else if (step.kind === 'keep') {
        const { leaf, chain, from, to } = step
        const [before, after] = [step.was, step.is].map(marksOf)
        const isSame = this.comparison.marksKey(before) === this.comparison.marksKey(after)
        const isAll = to - from === leaf.length
        const element = isAll ? leaf.element : cut(leaf.element, from - leaf.start, to - leaf.start)
        const isOther = isAnswered(step.was, step.is)
        if (isOther && element.local === 'fldChar') answers.set(leaf.field, step.is)
        out.add(
          isSame ? chain : this.withLook(step.isTurned ? unmarked(chain) : chain, before, after, unit),
          isOther ? this.answered(element, step.is) : element,
        )
      } else {
        // The text beside it, and what it was written over.
        const near = models.filter(
          ({ leaf: { start, length } }) => start + length >= step.from && start <= step.to,
        )
        for (const piece of piecesOf(step.letters))
          this.addTyped(out, piece, this.likest(piece, near.length ? near : models), text)
      }
    }
    return out.elements
  }

  private answered(element: XmlElement, control: NodeJson): XmlElement {
    if (element.local !== 'sdt') return answeredMark(element, control)
    const [written] = elementsFrom(inlineRuns([{ node: withMarks(control, []) }], this.scope))
    return answeredControl(element, written)
  }

  /** The words that a field shows come behind the mark that begins them, in the place of the old ones. */
  private pass(out: Output, chain: readonly XmlElement[], { element, field }: Leaf, answers: Answers): void {
    const control = field && answers.get(field)
    if (control?.attrs?.kind !== 'text') {
      out.add(chain, element)
      return
    }
    if (element.local === 't') return
    out.add(chain, element)
    if (attribute(element, 'fldCharType') !== 'separate') return
    const result = field!.leaves.find(leaf => leaf.element.local === 't')
    const run = (result?.chain ?? chain).at(-1)!
    const { value, placeholder } = control.attrs
    for (const own of elementsFrom(textRun(value || placeholder))) {
      const properties = withSide(propertiesOf(run), isOn(child(propertiesOf(own), 'rtl')), undefined)
      out.add(chain.slice(0, -1), withProperties(own, properties))
    }
  }

  /** What ends and begins between two nodes of the text: comments made here. */
  private edge(before: NodeJson | undefined, after?: NodeJson): XmlElement[] {
    const { comments } = this.scope
    if (!comments || before === after) return []
    return elementsFrom((before ? comments.closing(before) : '') + (after ? comments.opening(after) : ''))
  }

  private likest({ node }: TypedPiece, models: readonly Model[]): Model | null {
    const key = this.comparison.marksKey(marksOf(node))
    const isAlike = ({ marks }: Model) => this.comparison.marksKey(marks) === key
    const figures = isFigure(node.text) ? models.filter(({ leaf }) => isFigure(textIn(leaf.element))) : []
    return figures.find(isAlike) ?? models.find(isAlike) ?? figures[0] ?? models[0] ?? null
  }

  private withLook(
    chain: readonly XmlElement[],
    before: readonly MarkJson[],
    after: readonly MarkJson[],
    { base }: Unit,
  ): readonly XmlElement[] {
    const run = chain.at(-1)
    if (run?.local !== 'r') return chain
    const properties = this.withStyle(changedLook(propertiesOf(run), before, after, base), before, after)
    return [...chain.slice(0, -1), withProperties(run, properties)]
  }

  /** Links and code have styles, which the file may have under other ids. */
  private withStyle(
    properties: XmlElement | undefined,
    before: readonly MarkJson[],
    after: readonly MarkJson[],
  ): XmlElement | undefined {
    const isNew = runOptions(after).rStyle !== runOptions(before).rStyle
    return properties && isNew ? this.own.styled(properties) : properties
  }

  /** In the place of the text beside it, and with its look but for what was set otherwise. */
  private addTyped(
    out: Output,
    { node: piece, rtl }: TypedPiece,
    model: Model | null,
    { unit: { base }, runsRtl, isRtlNow, style, isInner, mark }: Omit<WrittenText, 'leaves' | 'was'>,
  ): void {
    const marks = marksOf(piece)
    const wrapping = (all: readonly MarkJson[]) =>
      this.comparison.marksKey(all.filter(({ type }) => WRAPPING.includes(type)))
    const isInside = model !== null && wrapping(marks) === wrapping(model.marks)
    const run = model?.leaf.chain.at(-1)
    // What a table's style says of its letters shows in those beside.
    const given = (side: boolean) =>
      style === undefined || isInner ? undefined : this.own.lookOf(style, side)
    const look = (own: XmlElement) => {
      const text = elementsIn(own).map(textIn).join('')
      // Arabic and Latin letters have looks of their own: what the one has set says nothing of the other.
      const beside = model ? textIn(model.leaf.element) : ''
      const isMarked = isOn(child(run && propertiesOf(run), 'rtl'))
      const isNumber = isFigure(text) && isFigure(beside)
      const isBesideRtl = isMarked || hasRtlLetters(beside)
      const side = isNumber ? isMarked && (isRtlNow || rtl === true) : (rtl ?? hasRtlLetters(text))
      const isLike = model && run && side === isBesideRtl
      // Digits of an Arabic line have the look of Arabic letters, which Latin ones get here from them.
      const isBesideDigits = runsRtl && !HAS_LETTER.test(beside) && HAS_LETTER.test(text)
      const properties =
        isLike && !isBesideDigits
          ? this.withStyle(changedLook(propertiesOf(run), model.marks, marks, base), model.marks, marks)
          : model && run && isInner && style !== undefined
            ? this.withStyle(this.inOtherLetters(model, marks, base, { style, side }), model.marks, marks)
            : mark && isInner && style !== undefined
              ? this.withStyle(this.inEmptyCell(mark, marks, base, { style, side }), mark.marks, marks)
              : this.withStyle(ownLook(marks, base, given(side)), [], marks)
      const former = elementsIn(propertiesOf(own) ?? own).find(({ local }) => local === 'rPrChange')
      // Where the file has Arabic letters that nothing marks as such, they look as Latin ones do: new ones stay like them.
      const isUnmarked = isLike && !runsRtl && !isMarked
      const settled = withSide(properties, side && !isUnmarked, former)
      // Some programs give numbers in a line from the right the look of Arabic letters, whatever their run says.
      return withProperties(own, settled && isNumber && rtl ? withLookOf(settled, true) : settled)
    }
    const styled = (element: XmlElement): XmlElement => {
      if (piece.type === 'noteRef') return this.own.styled(element)
      if (piece.attrs?.omml) return element // its runs have properties of their own
      if (element.local === 'r') return look(element)
      return {
        ...element,
        children: element.children.map(one => (typeof one === 'string' ? one : styled(one))),
      }
    }
    const inner = marks.filter(({ type }) => !WRAPPING.includes(type))
    const plain = isInside ? withMarks(piece, inner) : piece
    const chain =
      isInside && piece.type !== 'bookmark'
        ? model.leaf.chain.filter(({ local }) => local !== 'r' && local !== 'fldSimple')
        : []
    for (const element of elementsFrom(inlineRuns([{ node: plain }], this.scope)))
      out.add(chain, styled(element))
  }

  /** Like the text beside it, but for font and size: letters of that side have their own. */
  private inOtherLetters(
    { leaf, marks: before }: Model,
    marks: readonly MarkJson[],
    base: BaseLook,
    { style, side }: { style: string; side: boolean },
  ): XmlElement | undefined {
    const [was, is] = [before, marks].map(withoutFonts)
    const properties = changedLook(propertiesOf(leaf.chain.at(-1)!), was, is, base)
    const { fontFamily = base.font, fontSize = `${base.size}pt` } = fontsIn(marks)
    const shown = this.own.lookOf(style, side, properties)
    const own = {
      ...(firstFont(fontFamily) !== (shown.font ?? base.font) && { fontFamily }),
      ...(Number.parseFloat(fontSize) !== shown.size && { fontSize }),
    }
    return changedLook(properties, [], [...notSaid(marks, shown), { type: 'textStyle', attrs: own }], base)
  }

  private inEmptyCell(
    { properties, marks: before }: NonNullable<WrittenText['mark']>,
    marks: readonly MarkJson[],
    base: BaseLook,
    { style, side }: { style: string; side: boolean },
  ): XmlElement | undefined {
    const own = changedLook(properties, before, marks, base)
    return side ? changedLook(own, [], notSaid(marks, this.own.lookOf(style, side, own)), base) : own
  }

  /** What begins the paragraph only here, apart from the letters as the file has them. */
  private inFile(nodes: readonly NodeJson[]): { first: Letter[]; was: Letter[] } {
    const letters = lettersOf(nodes)
    const isFirst = ({ node }: Letter) => this.sources.elementOfFirst(node) !== undefined
    return { first: letters.filter(isFirst), was: letters.filter(letter => !isFirst(letter)) }
  }

  /** The content of a new paragraph, in the looks of one that is there. */
  typed(source: TextSource, after: NodeJson): XmlElement[] {
    const { unit, paragraph, nodes: before } = source
    const out = new Output()
    // Nothing around the other text holds here.
    const models = modelsIn(this.leavesOf(paragraph), this.inFile(before).was)
      .filter(({ marks }) => !marks.some(({ type }) => WRAPPING.includes(type)))
      .map(({ leaf, marks }) => ({ marks, leaf: { ...leaf, chain: leaf.chain.slice(-1) } }))
    const { nodes, words } = withPromptApart(after)
    const letters = lettersOf([{ ...after, content: nodes }])
    const style = stayingStyle(source, [after])
    const text = {
      ...{ unit, style, isInner: source.isInner, mark: markOf(source) },
      ...{ runsRtl: isStatedRtl(before), isRtlNow: isRtl(after) },
    }
    const prompt = new Output()
    nodes.forEach((node, i) => {
      const isPrompt = words.includes(node)
      if (node === words[0]) out.add([], this.promptAround(prompt.elements))
      const holder = isPrompt ? prompt : out
      for (const element of this.edge(nodes[i - 1], node)) holder.add([], element)
      for (const piece of piecesOf(letters.filter(letter => letter.node === node)))
        this.addTyped(holder, piece, this.likest(piece, models), text)
    })
    for (const element of this.edge(nodes.at(-1))) out.add([], element)
    return withWordsInBookmarks(out.elements, after)
  }

  /** A control that goes with the first letter typed; its words are still to come. */
  private promptAround(words: XmlElement[]): XmlElement {
    const [control] = elementsFrom(`<w:sdt>${promptProperties(this.scope)}<w:sdtContent/></w:sdt>`)
    const [properties, content] = elementsIn(control)
    return { ...control, children: [properties, { ...content, children: words }] }
  }

  /** For each letter the place that it had before; -1 for a new one. */
  private origins(was: readonly Letter[], is: readonly Letter[], leaves: readonly Leaf[]): number[] {
    const [before, after] = [this.wordsOf(was), this.wordsOf(is)]
    const from = new Array<number>(is.length).fill(-1)
    const keys = (words: readonly Word[]) => words.map(({ key }) => key)
    for (const [a, b] of matches(keys(before), keys(after))) {
      for (let i = 0; i < after[b].length; i++) from[after[b].start + i] = before[a].start + i
    }
    for (const { element, start, length } of leaves) {
      const own = length ? from.indexOf(start) : -1
      if (own >= 0 && isAnswered(was[start].node, is[own].node) && !holds(element, is[own].node))
        from[own] = -1
    }
    return from
  }

  private wordsOf(letters: readonly Letter[]): Word[] {
    const words: Word[] = []
    let text = ''
    let around = ''
    // A blank or sign between words of the other side is another one.
    const push = (word: string, start: number) =>
      words.push({ key: `${around}${letters[start].rtl ? 'r' : 'l'}${word}`, start, length: word.length })
    const end = (at: number) => {
      for (const { 0: word, index } of text.matchAll(/[\p{L}\p{M}\p{N}]+|./gsu))
        push(word, at - text.length + index)
      text = ''
    }
    let node: NodeJson | undefined
    letters.forEach((letter, i) => {
      if (letter.node !== node) {
        node = letter.node
        const wrapping = marksOf(node).filter(({ type }) => WRAPPING.includes(type))
        const key = this.comparison.marksKey(wrapping) + this.comparison.commentsOf(node)
        if (key !== around) end(i)
        around = key
      }
      if (letter.text !== OBJECT) text += letter.text
      else {
        end(i)
        words.push({
          key: `${around}${OBJECT}${this.comparison.keyOf(withMarks(unanswered(letter.node), []))}`,
          start: i,
          length: 1,
        })
      }
    })
    end(letters.length)
    return words
  }

  private leavesOf(paragraph: XmlElement): Leaf[] {
    const leaves: Leaf[] = []
    let start = this.sources.lengthOf(paragraph)
    const visit = (holder: XmlElement, chain: readonly XmlElement[]) => {
      for (const element of elementsIn(holder)) {
        if (PROPERTIES.test(element.local)) continue
        if (INSIDE.has(element.local) && !this.sources.isObject(element)) {
          visit(element, [...chain, element])
          continue
        }
        const length = this.lengthBelow(element)
        leaves.push({ element, chain, length, start })
        start += length
      }
    }
    visit(paragraph, [])
    joinFields(leaves, leaf => this.sources.isObject(leaf.element))
    return leaves
  }

  private lengthBelow(element: XmlElement): number {
    if (element.local === 'txbxContent') return 0 // paragraphs of their own
    return elementsIn(element).reduce(
      (sum, inner) => sum + this.lengthBelow(inner),
      this.sources.lengthOf(element),
    )
  }
}

/** What is typed at the very start of a line belongs to the words that its hidden bookmarks enclose. */
function withMarksFirst(before: readonly NodeJson[], after: readonly NodeJson[]): readonly NodeJson[] {
  const names = leadingMarks(before.find(isLine)?.content ?? [])
  const isFirst = (node: NodeJson) => isHiddenMark(node) && names.includes(node.attrs!.name)
  return after.map(node => {
    const { content } = node
    if (!content || !isLine(node) || !names.length) return node
    return { ...node, content: [...content.filter(isFirst), ...content.filter(one => !isFirst(one))] }
  })
}

/** Word would put the bound value of a control back in the place of its new words. */
function unbound(elements: readonly XmlElement[], paragraph: XmlElement): XmlElement[] {
  const was = new Map(allNamed(paragraph, 'sdt').map(one => [child(one, 'sdtPr'), wordsIn(one)]))
  const settled = (one: XmlElement): XmlElement => {
    if (one.local === 'sdtPr') return one
    const children = one.children.map(inner => (typeof inner === 'string' ? inner : settled(inner)))
    const words = one.local === 'sdt' ? was.get(child(one, 'sdtPr')) : undefined
    const isOther = words !== undefined && words !== wordsIn(one)
    return isOther ? withoutBinding({ ...one, children }) : { ...one, children }
  }
  return was.size ? elements.map(settled) : [...elements]
}

const wordsIn = (element: XmlElement) => allNamed(element, 't').map(textIn).join('')

/** The nodes of a line, and those of them that are words to be written over. */
function withPromptApart(line: NodeJson): { nodes: NodeJson[]; words: readonly NodeJson[] } {
  const { attrs, content = [] } = line
  const isPlain = content.every(({ type }) => type === 'text' || type === 'bookmark')
  if (!attrs?.prompt || !isPlain || attrs.prompt !== textOf(line)) return { nodes: content, words: [] }
  const words: NodeJson[] = []
  let label = promptStart(attrs.prompt) // letters of it that are still to come
  const nodes = content.flatMap(node => {
    const { text = '' } = node
    const parts = [text.slice(0, Math.max(0, label)), text.slice(Math.max(0, label))]
    label -= text.length
    if (!text) return [node]
    const [before, behind] = parts.map(part => ({ ...node, text: part }))
    if (behind.text) words.push(behind)
    return [before, behind].filter(({ text }) => text)
  })
  return { nodes, words }
}

/** What was answered in the fields of Word's older forms. */
type Answers = Map<Leaf['field'], NodeJson>

/** Text of the file whose look new text takes. */
interface Model {
  leaf: Leaf
  marks: readonly MarkJson[]
}

const modelsIn = (leaves: readonly Leaf[], letters: readonly Letter[]): Model[] =>
  leaves
    .filter(({ element, length, start }) => length && canBeCut(element, length) && letters[start])
    .map(leaf => ({ leaf, marks: marksOf(letters[leaf.start].node) }))

/** An object of the text, or letters of one node that run from one side. */
interface TypedPiece {
  node: NodeJson
  rtl?: boolean // of letters
}

function piecesOf(letters: readonly Letter[]): TypedPiece[] {
  const pieces: TypedPiece[] = []
  let last: Letter | undefined
  for (const letter of letters) {
    const { text, node, rtl } = letter
    if (node.type === TABLE_RESULT) pieces.push({ node, rtl })
    else if (node.text === undefined) pieces.push({ node })
    else if (node === last?.node && rtl === last.rtl) pieces.at(-1)!.node.text += text
    else pieces.push({ node: { ...node, text }, rtl })
    last = letter
  }
  return pieces
}

interface Word {
  key: string
  start: number
  length: number
}

const isLine = ({ type }: NodeJson) => type === 'paragraph' || type === 'heading'

function lettersOf(nodes: readonly NodeJson[]): Letter[] {
  const line = nodes.find(isLine)
  const letters = textLetters(nodes)
  const sides = runSides(letters.map(({ text }) => text).join(''), line !== undefined && isRtl(line))
  return letters.map((letter, i) => ({ ...letter, rtl: sides[i] }))
}

function textLetters(nodes: readonly NodeJson[]): Letter[] {
  return nodes.flatMap(node => {
    if (node.type === 'textBox' || node.type === 'sectionBreak') return []
    if (!isLine(node)) {
      const marks = marksLike(node.attrs?.trackBlock)
      return [{ text: OBJECT, node: marks.length ? { ...node, marks } : node }]
    }
    return (node.content ?? []).flatMap((child): Letter[] =>
      child.text === undefined
        ? [{ text: OBJECT, node: child }]
        : child.text.split('').map(text => ({ text, node: child })),
    )
  })
}

const cut = (element: XmlElement, from: number, to: number): XmlElement => ({
  ...element,
  attributes: { ...element.attributes, 'xml:space': 'preserve' },
  children: [textIn(element).slice(from, to)],
})

const propertiesOf = (run: XmlElement) => elementsIn(run).find(({ local }) => local === 'rPr')

const withProperties = (run: XmlElement, properties: XmlElement | undefined): XmlElement => ({
  ...run,
  children: [...(properties ? [properties] : []), ...elementsIn(run).filter(({ local }) => local !== 'rPr')],
})

/** Without the mark of Arabic letters, whose font Word would take. */
function unmarked(chain: readonly XmlElement[]): readonly XmlElement[] {
  const run = chain.at(-1)
  if (run?.local !== 'r') return chain
  const properties = propertiesOf(run)
  const plain = withSide(properties, false, child(properties, 'rPrChange'))
  return [...chain.slice(0, -1), withProperties(run, plain)]
}

const styleOf = (paragraph: XmlElement) => valueIn(child(paragraph, 'pPr'), 'pStyle')

function markOf({ nodes, paragraph }: TextSource): WrittenText['mark'] {
  const line = nodes.find(isLine)
  if (!line || line.content?.length) return undefined
  const given = child(child(paragraph, 'pPr'), 'rPr')
  const look = given && without(given, 'ins', 'del', 'moveFrom', 'moveTo', 'rPrChange')
  return {
    properties: look?.children.length ? { ...look } : undefined,
    marks: typedMarksOf(line.attrs?.emptyLook),
  }
}

const stayingStyle = ({ nodes, paragraph }: TextSource, after: readonly NodeJson[]) =>
  haveSameStyle(nodes, after) ? styleOf(paragraph) : undefined

/** Those that are set, and not left to the style. */
const fontsIn = (marks: readonly MarkJson[]): EmptyLook => {
  const { fontFamily, fontSize } = marks.find(({ type }) => type === 'textStyle')?.attrs ?? {}
  return { ...(fontFamily && { fontFamily }), ...(fontSize && { fontSize }) }
}

/** What a table's style may say of the letters of the other side alone, such as bold. */
const notSaid = (marks: readonly MarkJson[], { bold, italic }: GivenLook): MarkJson[] =>
  marks.filter(({ type }) => (type === 'bold' && !bold) || (type === 'italic' && !italic))

const withoutFonts = (marks: readonly MarkJson[]): MarkJson[] =>
  marks.map(mark =>
    mark.type === 'textStyle'
      ? { ...mark, attrs: { ...mark.attrs, fontFamily: null, fontSize: null } }
      : mark,
  )

function haveSameStyle(some: readonly NodeJson[], others: readonly NodeJson[]): boolean {
  const [was, is] = [some, others].map(nodes => nodes.find(isLine))
  const same = (name: string) => (was?.attrs?.[name] ?? null) === (is?.attrs?.[name] ?? null)
  return was?.type === is?.type && same('level') && same('namedStyle')
}

const HAS_LETTER = /\p{L}/u

/** Word files have numbers of Arabic lines among Latin text or Arabic: a new one stays where the old one was. */
const isFigure = (text = '') => /\p{N}/u.test(text) && !HAS_LETTER.test(text)

const isStatedRtl = (nodes: readonly NodeJson[]) => nodes.some(({ attrs }) => attrs?.dir === 'rtl')

/** Elements put together again: neighbours from the same holder stand in one. */
class Output {
  readonly elements: XmlElement[] = []
  private open: { from: XmlElement; children: (XmlElement | string)[] }[] = []

  add(chain: readonly XmlElement[], element: XmlElement): void {
    let depth = 0
    while (depth < this.open.length && this.open[depth].from === chain[depth]) depth++
    this.open.length = depth
    for (const from of chain.slice(depth)) {
      const children: (XmlElement | string)[] = elementsIn(from).filter(({ local }) => PROPERTIES.test(local))
      const copy = { ...from, children }
      const holder = this.open.at(-1)?.children ?? this.elements
      holder.push(copy)
      this.open.push({ from, children })
    }
    const holder = this.open.at(-1)?.children ?? this.elements
    holder.push(element)
  }
}
