// The fields that are open at a place of a paragraph, one inside another: first comes the code of each, then what it shows.
import type { MarkJson, NodeJson } from '../../../schema/json'
import { marksWords, withResult } from './fields'
import { WEB } from './links'

interface OpenField {
  code: string
  /** What it shows is not read: a node stands for it. */
  hiding: boolean
  separated: boolean
  /** It stands inside another field's code. */
  nested: boolean
  node?: NodeJson
  result: string
  /** Something stands in its place in the text. */
  hasResult?: boolean
  href?: string
}

export class OpenFields {
  /** The innermost last. */
  private readonly open: OpenField[] = []

  /** `place` puts a node for a field into the text where there is one for its code, and answers it as it stands there. */
  constructor(private readonly place: (code: string, marks: readonly MarkJson[]) => NodeJson | null) {}

  private get innermost(): OpenField | undefined {
    return this.open.at(-1)
  }

  /** Whether what stands here is not read, since a node stands for it. */
  get isHiding(): boolean {
    return this.innermost?.hiding === true
  }

  /** That node. */
  get shownNode(): NodeJson | undefined {
    return this.isHiding ? this.open.findLast(({ node }) => node)?.node : undefined
  }

  get isInCode(): boolean {
    return this.innermost?.separated === false
  }

  /** Where the text here leads. */
  get href(): string | undefined {
    return this.innermost?.href
  }

  addCode(text: string): void {
    if (this.innermost && this.isInCode) this.innermost.code += text
  }

  /** Something was put into the text. */
  noteResult(): void {
    for (const field of this.open) field.hasResult = true
  }

  /** Words that a node stands for. With `marks` it looks like them. */
  addHidden(text: string, marks: readonly MarkJson[]): void {
    for (const field of this.open) {
      if (!field.node) continue
      if (marks.length) field.node.marks = [...marks]
      field.result += text
    }
  }

  /** `isReplaced` when something else stands for it already. */
  begin(isReplaced: boolean): void {
    const { isHiding, isInCode, href } = this
    this.open.push({
      ...{ code: '', separated: false, result: '', href },
      hiding: isHiding || isReplaced,
      nested: isInCode,
    })
  }

  /** Its code is whole, and what it shows follows. */
  separate(marks: readonly MarkJson[]): void {
    const field = this.innermost
    if (!field) return
    field.separated = true
    if (field.nested) field.hiding = true
    if (!field.hiding) this.recognise(field, marks)
  }

  /** Answers the code of a field of which nothing stands in the text. */
  end(marks: readonly MarkJson[]): string | undefined {
    const field = this.open.pop()
    if (!field) return undefined
    const { code, node, nested, separated, hiding } = field
    if (nested && this.innermost) this.innermost.code += `{${code.trim()}}`
    else if (node) Object.assign(node, withResult(node, field.result))
    else if (!separated && !hiding) this.recognise(field, marks)
    return nested || field.hasResult || field.node ? undefined : code
  }

  private recognise(field: OpenField, marks: readonly MarkJson[]): void {
    const node = this.place(field.code, marks)
    if (node) {
      field.node = node
      field.hiding = !marksWords(node)
      return
    }
    const address = /^\s*HYPERLINK\s+"([^"]+)"/i.exec(field.code)?.[1] ?? ''
    if (WEB.test(address)) field.href = address
  }
}
