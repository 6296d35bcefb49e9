// Which elements of a Word file each part of the document came from: for those who write the same file again.
import type { XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import type { BaseLook } from './styles'

/** Elements that belong together: one paragraph or table, or all that a field such as a table of contents fills. */
export interface Unit {
  elements: XmlElement[]
  /** The look that the marks of its text are measured by. */
  base: BaseLook
}

export class Sources {
  /** Of paragraphs, tables and what else stands beside them. */
  readonly units = new Map<NodeJson, Unit>()
  /** Of rows, cells and boxes: what holds their content. */
  readonly holders = new Map<NodeJson, XmlElement>()
  private readonly letters = new Map<XmlElement, number>()
  private readonly objects = new Map<XmlElement, NodeJson[]>()
  /** What begins a paragraph here alone: pictures that the file has elsewhere in it, and bookmarks in front of it. */
  private readonly first = new Map<NodeJson, XmlElement>()

  addUnit(unit: Unit, nodes: readonly NodeJson[]): void {
    for (const node of nodes) this.units.set(node, unit)
  }

  /** More elements of the same. */
  addTo(node: NodeJson, { elements }: Unit): void {
    this.units.get(node)?.elements.push(...elements)
  }

  /** Both are written together: `before` has become part of `node`. */
  joinUnits(before: NodeJson, node: NodeJson): void {
    this.units.get(node)?.elements.unshift(...(this.units.get(before)?.elements ?? []))
  }

  /** A copy with other looks came from the same elements. */
  addCopy(node: NodeJson, copy: NodeJson): void {
    if (node === copy) return
    for (const known of [this.units, this.holders, this.first] as Map<NodeJson, unknown>[])
      if (known.has(node)) known.set(copy, known.get(node))
    for (const [i, child] of (node.content ?? []).entries()) this.addCopy(child, copy.content![i])
  }

  addLetters(element: XmlElement, count: number): void {
    this.letters.set(element, (this.letters.get(element) ?? 0) + count)
  }

  addObject(element: XmlElement, node: NodeJson): void {
    this.objects.set(element, [...(this.objects.get(element) ?? []), node])
  }

  addFirst(element: XmlElement, node: NodeJson): void {
    this.first.set(node, element)
  }

  elementOfFirst(node: NodeJson): XmlElement | undefined {
    return this.first.get(node)
  }

  /** How long the element is in the text of its paragraph, where an object counts as one letter. */
  lengthOf(element: XmlElement): number {
    // A reference that could not be kept has become its words.
    const objects = this.objects.get(element) ?? []
    return objects.reduce((sum, { text }) => sum + (text?.length ?? 1), this.letters.get(element) ?? 0)
  }

  isObject(element: XmlElement): boolean {
    return this.objects.has(element)
  }

  /** Whether the document shows a drawn element, in the text or before it. */
  isShown(element: XmlElement): boolean {
    return this.isObject(element) || [...this.first.values()].includes(element)
  }
}
