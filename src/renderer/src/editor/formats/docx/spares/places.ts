// Where the bookmarks of the spares stand by now, and what stands between their edges.
import { attribute, elementsIn, type XmlElement } from '../../../../office'
import { MARK } from './names'

/** The elements around each edge of a bookmark, from the text down to it. */
export interface Place {
  name: string
  start: XmlElement[]
  end: XmlElement[]
}

export function placesIn(root: XmlElement): Place[] {
  const places = new Map<string, Place>()
  const names = new Map<string, string>()
  const around: XmlElement[] = []
  const visit = (element: XmlElement) => {
    around.push(element)
    for (const one of element.children) {
      if (typeof one === 'string') continue
      const id = attribute(one, 'id')
      const name = one.local === 'bookmarkStart' ? attribute(one, 'name') : ''
      const path = () => [...around, one]
      if (MARK.test(name)) {
        names.set(id, name)
        // One over several paragraphs of a control may begin twice in the file.
        if (!places.has(name)) places.set(name, { name, start: path(), end: path() })
      } else if (one.local === 'bookmarkEnd' && names.has(id)) places.get(names.get(id)!)!.end = path()
      else if (one.children.length) visit(one)
    }
    around.pop()
  }
  visit(root)
  return [...places.values()]
}

/** Neighbours in one element, from the first to the last. */
export interface Stretch {
  holder: XmlElement
  from: number
  to: number
}

export const isEdge = ({ local }: XmlElement) => /^(bookmark|commentRange|perm)(Start|End)$/.test(local)

export const edgesIn = (one: XmlElement): XmlElement[] =>
  isEdge(one) ? [one] : elementsIn(one).flatMap(edgesIn)

export const elementsOf = ({ holder, from, to }: Stretch) =>
  holder.children.slice(from, to + 1).filter((one): one is XmlElement => typeof one !== 'string')

/** Tracked changes around what they changed. */
const CHANGES = ['ins', 'del']

/**
 * What stands in a paragraph between the edges of a bookmark, or where these are. None where it is in several paragraphs, or
 * partly in a tracked change.
 */
export function stretchOf({ start, end }: Place): Stretch | undefined {
  const paragraph = start.findLast(({ local }) => local === 'p')
  const [first, last] = [start, end].map(path => path.at(-1)!)
  const inside: Stretch[] = []
  let edge: Stretch | undefined
  let isOver = false
  const visit = (holder: XmlElement) => {
    for (const [i, one] of holder.children.entries()) {
      if (isOver || typeof one === 'string') continue
      if (CHANGES.includes(one.local)) {
        visit(one)
        continue
      }
      const here = { holder, from: i, to: i }
      if (holds(one, first)) edge = here
      isOver = holds(one, last)
      // LibreOffice may put the end of one into the control behind it.
      if (edge && !isEdge(one) && !(isOver && beginsWith(one, last))) inside.push(here)
    }
  }
  if (paragraph) visit(paragraph)
  const all = inside.length ? { ...inside[0], to: inside.at(-1)!.to } : edge
  return isOver && inside.every(({ holder }) => holder === all?.holder) ? all : undefined
}

const holds = (element: XmlElement, edge: XmlElement): boolean =>
  element === edge || elementsIn(element).some(one => holds(one, edge))

/** With nothing that shows before the edge. */
function beginsWith(element: XmlElement, edge: XmlElement): boolean {
  const before = elementsIn(element).find(one => one.local === 'r' || holds(one, edge))
  return before === edge || (before !== undefined && before.local !== 'r' && beginsWith(before, edge))
}

export const found = (element: XmlElement, local: string): XmlElement[] =>
  element.local === local ? [element] : elementsIn(element).flatMap(one => found(one, local))
