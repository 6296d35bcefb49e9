// A paragraph of the file whose line was changed here, or that a new line is made like: its own settings with what differs.
import { elementsIn, elementXml, type XmlElement } from '../../../../office'
import { emptyLookText } from '../../../schema/emptyLook'
import type { NodeJson } from '../../../schema/json'
import { ownSide } from '../../../schema/sides'
import { isRtl, textOf } from '../../cssTerms'
import { besideMark } from '../../listSides'
import { elementsFrom, PARAGRAPH_ORDER, RUN_ORDER, withElements } from '../elementOrder'
import { child } from '../read/elements'
import { markXml, numberLookXml, paragraphSettings } from '../write/blocks'
import type { Scope } from '../write/context'
import { changedSettings, NO_SETTINGS, without } from './changedLooks'
import { asInFile, type Line } from './compare'
import type { Block } from './fileBlocks'
import type { LineEnds } from './lineEnds'
import type { OwnBlocks } from './newBlocks'
import type { TextPatch } from './paragraph'

const isText = ({ type }: NodeJson) => type === 'paragraph' || type === 'heading'
const isSectionBreak = ({ type }: NodeJson) => type === 'sectionBreak'

const REVISIONS = ['ins', 'del', 'moveFrom', 'moveTo']

export class ParagraphPatch {
  constructor(
    private readonly text: TextPatch,
    private readonly own: OwnBlocks,
    private readonly scope: Scope,
    private readonly ends: LineEnds,
  ) {}

  /** With new content and the settings that its lines have now. */
  changed(
    element: XmlElement,
    content: readonly XmlElement[],
    { unit, lines }: Block,
    now: readonly Line[],
  ): XmlElement {
    const was = lines.map(asInFile).find(isText)
    const is = withSide(now.map(asInFile).find(isText), was, [lines[0], now[0]])
    const settingsThere = child(element, 'pPr')
    const given = this.ends.moved(settingsThere, lines[0], now[0])
    const [old, next] = [was, is].map(node => (node ? paragraphSettings(node, this.scope) : {}))
    // The distances of its former numbers may have been those of their list.
    const { ind, ...rest } = old
    const said = old.numPr !== next.numPr && ind === next.ind ? rest : old
    const changed = was && is ? changedSettings(given, said, next, unit.base) : given
    const styled = changed && old.pStyle !== next.pStyle ? this.own.styled(changed) : changed
    // Without text, the mark tells of the end of the section alone.
    const [before, after] =
      was && is ? [was, is] : [lines, now].map(all => all.map(asInFile).find(isSectionBreak))
    const numbered = was && is ? withNumberLook(styled, was, is) : styled
    const marked = before && after ? this.withMark(numbered, before, after) : numbered
    const isDecided = was?.attrs?.formerLook && !is?.attrs?.formerLook
    const settings = marked && isDecided ? without(marked, 'pPrChange') : marked
    return { ...element, children: [...(settings ? [settings] : []), ...content] }
  }

  /** A new one for a line that the file does not have. */
  like(model: Block, line: Line, isInner: boolean): XmlElement {
    const { unit, lines } = model
    const [element] = unit.elements
    const source = { unit, paragraph: element, nodes: lines.map(asInFile), isInner }
    const [text] = textsIn(lines, [line])
    const content = this.text.typed(source, text)
    const settings = child(element, 'pPr')
    const plain: XmlElement = {
      ...element,
      attributes: {},
      children: settings ? [without(settings, 'sectPr', 'framePr', 'pPrChange')] : [],
    }
    return this.changed(plain, content, model, [line])
  }

  /** Who inserted or deleted the end of the paragraph, and the look of an empty one, stand at its mark. */
  private withMark(settings: XmlElement | undefined, was: NodeJson, is: NodeJson): XmlElement | undefined {
    const isSame = (name: string) => (was.attrs?.[name] ?? null) === (is.attrs?.[name] ?? null)
    const isNewLook = !is.content?.length && lookOf(was) !== lookOf(is)
    if (isSame('trackBlock') && !isNewLook) return settings
    const own = elementsFrom(markXml(this.scope, is)).filter(
      ({ local }) => isNewLook || REVISIONS.includes(local),
    )
    const given = child(settings, 'rPr')
    const kept = given && !isNewLook ? elementsIn(without(given, ...REVISIONS)) : []
    const mark = elementXml({ ...MARK, children: [...own, ...kept] })
    return withElements(
      settings ?? NO_SETTINGS,
      { rPr: own.length + kept.length ? mark : '' },
      PARAGRAPH_ORDER,
    )
  }
}

const MARK: XmlElement = { name: 'w:rPr', local: 'rPr', attributes: {}, children: [] }

/** Once it is another one. The mark of a line without words tells how these will look. */
function withNumberLook(
  settings: XmlElement | undefined,
  was: NodeJson,
  is: NodeJson,
): XmlElement | undefined {
  const [old, now] = [was, is].map(numberLookXml)
  if (old === now || !is.content?.length) return settings
  const looks = [
    ...elementsFrom(old).map(({ local }) => [local, '']),
    ...elementsFrom(now).map(one => [one.local, elementXml(one)]),
  ]
  const mark = withElements(child(settings, 'rPr') ?? MARK, Object.fromEntries(looks), RUN_ORDER)
  return withElements(
    settings ?? NO_SETTINGS,
    { rPr: mark.children.length ? elementXml(mark) : '' },
    PARAGRAPH_ORDER,
  )
}

/** Of the mark: an empty line that is made like another looks as the letters there do. */
function lookOf({ attrs, content = [] }: NodeJson): string | null {
  const marks = content.find(({ text }) => text !== undefined)?.marks ?? []
  return attrs?.emptyLook ?? emptyLookText(marks)
}

/** The lines as their paragraph is to have them, in the place of others: words of an item keep their order beside its mark. */
export function textsIn(lines: readonly Line[], now: readonly Line[]): NodeJson[] {
  const model = lines.map(asInFile).find(isText)
  return now.map(line => {
    const { node, isRight } = line
    const side = isRight !== undefined && isText(node) && withSide(node, model, [lines[0], line])?.attrs?.dir
    return asInFile(side ? { ...line, node: besideMark(node, side) } : line)
  })
}

/**
 * A line of digits or none runs like the one that it is made from, and so does an item, whose paragraph tells the side of
 * its mark, whatever its letters are: unless its list runs the other way now.
 */
function withSide(
  node: NodeJson | undefined,
  model: NodeJson | undefined,
  [was, is]: readonly [was: Line, is: Line],
): NodeJson | undefined {
  if (!node || !model) return node
  const own = ownSide(node.attrs?.dir, textOf(node))
  const isItem = is.isRight !== undefined
  if (own && !isItem) return node
  const isRight = isItem && was.isRight !== is.isRight ? is.isRight : isRtl(model)
  return { ...node, attrs: { ...node.attrs, dir: isRight ? 'rtl' : 'ltr' } }
}
