// Lines that were added here: each is made like one of the file that stands near it; what the file has none like is in
// this program's form.
import { append } from '../../../../../../common/longLists'
import type { XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { elementsFrom, PARAGRAPH_ORDER, RUN_ORDER, withElements } from '../elementOrder'
import { child } from '../read/elements'
import { sectionEnd } from '../write/blocks'
import { NO_SETTINGS, withChanges, without } from './changedLooks'
import { type Line, ListInWay, type Unpatchable } from './compare'
import { type Block, type BlockChange, formOf, isParagraph } from './fileBlocks'
import type { ParagraphPatch } from './paragraphPatch'
import { NEW_SECTION } from './setup'

/** Where new lines stand. */
interface Place {
  /** The blocks of the file around it, the nearest first. */
  near: readonly Block[]
  isInner: boolean
  /** What comes after them. */
  next?: NodeJson
}

export class AddedLines {
  /** Paragraphs of the file, for new ones to be like. */
  private readonly models: Block[] = []
  /** The lists of today in which items of the file stand. */
  private readonly lists = new Map<Block, NodeJson>()

  constructor(
    private readonly given: BlockChange,
    private readonly paragraphs: ParagraphPatch,
  ) {}

  /** New lines may be like these. The lists are those in which they stand today. */
  know(blocks: readonly Block[], lists: readonly (NodeJson | undefined)[]): void {
    append(this.models, blocks)
    blocks.forEach((block, i) => {
      if (lists[i]) this.lists.set(block, lists[i])
    })
  }

  /** Lines of one list or quotation, or a single one. `isWhole` when nothing of it was in the file. */
  elements(lines: readonly Line[], isWhole: boolean, place: Place): XmlElement[] {
    const scope = { ...this.given.rooms.scopeAt(lines[0], this.given.scope), isInner: place.isInner }
    const [{ node }] = lines
    if (node.type === 'sectionBreak') {
      const { trackBlock } = node.attrs ?? {}
      return elementsFrom(sectionEnd({ properties: NEW_SECTION, trackBlock }, scope))
    }
    const models = lines.map(line => this.modelOf(line, place.near))
    // A new numbered list counts for itself, but for those that go on in the rows of a table.
    const isList = lines[0].top.type === 'orderedList' && !(place.isInner && goesOn(lines[0].top, models[0]))
    if (isWhole && (isList || models.includes(undefined)))
      return this.given.own.write([lines[0].top], scope, place.next)
    return lines.flatMap(({ node, around }, i) => {
      const model = models[i]
      if (model) return [this.paragraphs.like(model, lines[i], place.isInner)]
      const item = this.onOwnLevel(lines[i], place)
      if (item) return [item]
      const other = this.likeIn(place.near, lines[i])
      if (other) return [this.paragraphs.like(other, lines[i], place.isInner)]
      if (!around.endsWith('*')) throw this.inWay(lines[i], `the first ${formOf(node, around)}`)
      if (node.type === 'table') return this.given.own.write([node], scope, place.next)
      // One more paragraph of an item, which stands after the one with the number.
      const depth = Math.max(1, around.match(/\/\w+List/g)?.length ?? 0)
      let inner = node
      for (let i = 0; i < depth; i++) {
        const item = { type: 'listItem', content: [{ type: 'paragraph' }, inner] }
        inner = { type: 'bulletList', content: [item] }
      }
      return this.given.own.write([inner], scope).slice(depth)
    })
  }

  private inWay({ top }: Line, reason: string): Unpatchable {
    return new ListInWay(this.given.comparison.keyOf(top), reason)
  }

  /** An item below those of the file, like the one above it. */
  private onOwnLevel({ top, ...line }: Line, { near, isInner }: Place): XmlElement | undefined {
    let { around } = line
    for (let steps = 1; ; steps++) {
      const [, outer] = /^(.*)\*\/[^/]*\/listItem$/.exec(around) ?? []
      if (!outer) return undefined
      around = outer
      const model = this.modelOf({ ...line, top, around }, near)
      if (!model) continue
      const numbers = this.given.levels.below(model.unit.elements[0], steps, listsAround(line.node, top))
      if (!numbers) throw this.inWay({ top, ...line }, 'numbers of another level')
      const { numPr, looks } = numbers
      const item = this.paragraphs.like(model, { ...line, top }, isInner)
      const given = withMarkLooks(child(item, 'pPr') ?? NO_SETTINGS, looks)
      const settings = withElements(given, { numPr, ind: '' }, PARAGRAPH_ORDER)
      return { ...item, children: [settings, ...without(item, 'pPr').children] }
    }
  }

  /** For an item of a list that the file has, another one of it: others count for themselves. */
  modelOf(line: Line, near: readonly Block[]): Block | undefined {
    const own = line.around ? near.filter(block => this.lists.get(block) === line.top) : []
    return own.length ? this.likeIn(own, line, []) : this.likeIn(near, line)
  }

  private likeIn(
    near: readonly Block[],
    { node, around }: Line,
    others: readonly Block[] = this.models,
  ): Block | undefined {
    if (node.type !== 'paragraph' && node.type !== 'heading') return undefined
    const form = formOf(node, around)
    const isLike = (block: Block) =>
      isParagraph(block) && formOf(block.lines[0].node, block.lines[0].around) === form
    const { looks } = this.given
    const { one, distance } = closest(near.filter(isLike), ({ lines }) => looks.strange(lines[0].node, node))
    // Nothing of a title or the like is to be in a plain line.
    if (distance >= 1 && looks.isPlain(node) && !around) return undefined
    return one ?? others.find(isLike)
  }
}

/** The end of a paragraph looks as its number does. */
function withMarkLooks(settings: XmlElement, looks: readonly XmlElement[]): XmlElement {
  if (!looks.length) return settings
  const mark = child(settings, 'rPr') ?? { name: 'w:rPr', local: 'rPr', attributes: {}, children: [] }
  const others = without(mark, ...looks.map(({ local }) => local)).children
  // Such as its font for Latin letters alone: the one for Arabic stays.
  const changed = looks.map(look => withChanges(child(mark, look.local) ?? look, undefined, look))
  const look = withElements({ ...mark, children: [...others, ...changed] }, {}, RUN_ORDER)
  return { ...settings, children: [...without(settings, 'rPr').children, look] }
}

/** Whether a list counts on from one of the file. */
const goesOn = ({ attrs }: NodeJson, model: Block | undefined): boolean =>
  model?.lines[0].top.type === 'orderedList' && (attrs?.start ?? 1) > 1

/** The first of those with the shortest distance. */
function closest<T>(all: readonly T[], distanceOf: (one: T) => number): { one?: T; distance: number } {
  let found: { one?: T; distance: number } = { distance: Number.POSITIVE_INFINITY }
  for (const one of all) {
    const distance = distanceOf(one)
    if (distance < found.distance) found = { one, distance }
    if (!distance) break
  }
  return found
}

const listsAround = (node: NodeJson, top: NodeJson): NodeJson[] => {
  const inner = top.content?.find(child => holds(child, node))
  const lists = inner ? listsAround(node, inner) : []
  return top.type.endsWith('List') ? [top, ...lists] : lists
}
const holds = (holder: NodeJson, node: NodeJson): boolean =>
  holder === node || (holder.content ?? []).some(child => holds(child, node))
