// Telling whether a part of the document is still what the file made of it: by texts that leave out what the program
// sets by itself, such as ids, standard values and what fields show.
import { commentsOn, documentSchema, KEPT_IN, type MarkJson, type NodeJson } from '../../../schema'
import { marksOf } from '../../../schema/inlineFormat'
import { REFERRED_NUMBERS } from '../../../schema/lineNumbers'
import { isSide, isSublist } from '../../../schema/sides'
import { runsRtl } from '../../cssTerms'
import { TABLE_RESULT } from '../../tableResults'
import { TASK_MARKS } from '../names'

type Attrs = Record<string, any>

/** New with each reading, or worked out from the rest. */
const OWN: Record<string, readonly string[]> = {
  noteRef: ['id', 'cached'],
  docField: ['cached'],
  [TABLE_RESULT]: ['range', 'counted'],
  orderedList: ['type'],
  tableOfContents: ['boldFirst', 'spaceBefore'],
  paragraph: ['prompt'],
  heading: ['prompt'],
}

const SHOWN_WORDS = ['text', 'labelNumber', 'captionText', 'noteNumber', ...REFERRED_NUMBERS]

/** There is no way here to write a change into the file: all of it is written anew. */
export class Unpatchable extends Error {}

/** The text can be written only together with these comments, by Word's numbers. */
export class CommentsInWay extends Unpatchable {
  constructor(readonly comments: readonly string[]) {
    super('comments in a changed text')
  }
}

/** This list or quotation, told by its key, can be written only as a whole, in the program's own form. */
export class ListInWay extends Unpatchable {
  constructor(
    readonly list: string,
    reason: string,
  ) {
    super(reason)
  }
}

/** A line of the text with what stands around it: the lists and quotations. */
export interface Line {
  node: NodeJson
  around: string
  /** What stands outermost of them: the line itself when there is none. */
  top: NodeJson
  /** Whether its list runs from the right, and its mark stands there. */
  isRight?: boolean
  /** The box that its paragraph begins with in the file, where it is a task. */
  mark?: string
  /** How the number or bullet of its item looks, which the paragraph says in the file. */
  numberLook?: string
  key: string
}

/** The line as its paragraph in the file has it. */
export function asInFile({ node, mark, numberLook }: Line): NodeJson {
  if (!mark && !numberLook) return node
  const { attrs, content = [] } = node
  return {
    ...node,
    ...(mark && { content: [{ type: 'text', text: mark }, ...content] }),
    ...(numberLook && { attrs: { ...attrs, numberLook } }),
  }
}

export const isHolder = ({ type }: NodeJson) => HOLDERS.has(type)
const HOLDERS = new Set(['bulletList', 'orderedList', 'taskList', 'listItem', 'taskItem', 'blockquote'])

export const haveSameKeys = (some: readonly Line[], others: readonly Line[]): boolean =>
  some.length === others.length && some.every(({ key }, i) => key === others[i].key)

/** Tells pictures apart by their addresses. */
export type SignOf = (address: string) => string

export class Comparison {
  private readonly known = new WeakMap<NodeJson, string>()
  private readonly standards = new Map<string, Attrs>()

  /**
   * The first gives the number of a comment in the file, which others have none of. With `hasPages` references to other
   * pages are other ones.
   */
  constructor(
    private readonly commentOf: ReadonlyMap<string, number>,
    private readonly signOf: SignOf,
    private readonly hasPages = false,
  ) {}

  linesOf(nodes: readonly NodeJson[], around = '', top?: NodeJson, isRight?: boolean): Line[] {
    return nodes.flatMap(node => {
      if (!isHolder(node)) {
        const key = `${around}${isRight ? '<' : '>'}${this.keyOf(node)}`
        return [{ node, around, top: top ?? node, isRight, key }]
      }
      const { checked, listStyle, bareFrom, numberLook } = node.attrs ?? {}
      const own = `${around}/${node.type}${listStyle ?? ''}${bareFrom ?? ''}`
      const [first, ...rest] = node.content ?? []
      if (node.type.endsWith('Item')) {
        const mark = node.type === 'taskItem' ? TASK_MARKS[checked ? 'done' : 'open'] : ''
        const lines = first ? this.linesOf([first], own, top, isRight) : []
        const key = mark + (numberLook ?? '')
        return [
          ...lines.map((line, i) => (key && !i ? { ...line, mark, numberLook, key: key + line.key } : line)),
          ...this.linesOf(rest, `${own}*`, top, isRight),
        ]
      }
      const holder = /\/(\w*Item)[^/]*$/.exec(around)?.[1] ?? ''
      const isInner = isSublist(node.type, holder) && !isSide(node.attrs?.dir)
      const side = node.type === 'blockquote' || isInner ? isRight : runsRtl(node)
      return this.linesOf(node.content ?? [], own, top ?? node, side)
    })
  }

  keyOf(node: NodeJson): string {
    let key = this.known.get(node)
    if (key === undefined) {
      key = `${this.shellOf(node)}(${this.contentOf(node)})`
      this.known.set(node, key)
    }
    return key
  }

  private contentOf({ content = [] }: NodeJson): string {
    let key = ''
    let before = ''
    for (const node of content) {
      if (node.text === undefined) {
        key += this.keyOf(node)
        before = ''
        continue
      }
      const marks = `"${this.marksKey(node.marks)}`
      key += marks === before ? node.text : `${marks}"${node.text}`
      before = marks
    }
    return key
  }

  /** A node without its content. */
  shellOf(node: NodeJson): string {
    const { type, attrs } = node
    return `${type}${this.attrsKey(type, attrs)}${this.marksKey(marksOf(node))}`
  }

  marksKey(marks: readonly MarkJson[] = []): string {
    return marks
      .map(({ type, attrs }) =>
        type === 'comment'
          ? `comment${this.commentOf.get(attrs?.id) ?? attrs?.id}`
          : type + this.attrsKey(type, attrs),
      )
      .sort()
      .join()
  }

  /** The comments of the file that mark a text. */
  commentsOf(node: NodeJson | undefined): number[] {
    const marks = node ? marksOf(node).filter(({ type }) => type === 'comment') : []
    return marks.flatMap(({ attrs }) => this.commentOf.get(attrs?.id) ?? [])
  }

  private attrsKey(type: string, attrs?: Attrs): string {
    const set = [...this.settingsOf({ type, attrs })].map(([name, key]) => `${name}=${key}`)
    return set.length ? `{${set.join(';')}}` : ''
  }

  /** What its attributes say, by their names. */
  settingsOf({ type, attrs = {} }: Pick<NodeJson, 'type' | 'attrs'>): Map<string, string> {
    // A picture that was drawn anew for the file was another one in the document.
    const own: Attrs = attrs.was ?? attrs
    const names = Object.keys(own).sort()
    const keys = names.map(name => [name, this.attrKey(type, name, own[name], own)] as const)
    return new Map(keys.filter(([, key]) => key))
  }

  /** Empty for what says nothing. */
  attrKey(type: string, name: string, value: unknown, { show }: Attrs): string {
    if (value === null || value === undefined || value === false || value === '') return ''
    // Goes with the control of the file that says so.
    if (name === 'locked') return ''
    // Its paragraph has that, and documents of earlier versions don't know it.
    if (name === 'fileStyle') return ''
    if (OWN[type]?.includes(name) || KEPT_IN[type] === name) return ''
    // Those of the file stay where they are.
    if (type === 'tableOfContents' && name === 'comments')
      return commentsOn({ attrs: { comments: value } })
        .filter(id => !this.commentOf.has(id))
        .join()
    // Words and numbers are those of another line, which may have changed.
    if (type === 'crossRef' && name === 'cached')
      return SHOWN_WORDS.includes(show) || (this.hasPages && show === 'page')
        ? String(value).replace(/\s+/g, ' ').trim()
        : ''
    return this.standardsOf(type)[name] === value ? '' : this.valueKey(name, value)
  }

  private valueKey(name: string, value: unknown): string {
    if (typeof value !== 'string') return JSON.stringify(value)
    if (name === 'setup') return value.slice(value.lastIndexOf('-'))
    if (name === 'gen') {
      const said = value.slice(1, -1).split(',')
      return said.filter(part => !/^"(?:id|made)":/.test(part)).join()
    }
    if (!value.startsWith('data:')) return /^#[\da-f]{6}$/i.test(value) ? value.toUpperCase() : value
    return this.signOf(value)
  }

  private standardsOf(type: string): Attrs {
    let standards = this.standards.get(type)
    if (!standards) {
      const { nodes, marks } = documentSchema()
      const given = (nodes[type] ?? marks[type])?.spec.attrs ?? {}
      standards = Object.fromEntries(Object.entries(given).map(([name, attr]) => [name, attr.default]))
      this.standards.set(type, standards)
    }
    return standards
  }
}
