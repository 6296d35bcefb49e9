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

export const elementsOf = ({ holder, from, to }: Stretch) =>
  holder.children.slice(from, to + 1).filter((one): one is XmlElement => typeof one !== 'string')

/** Within a paragraph, and within the tracked insertion that holds all of the place; none for a paragraph that was parted. */
export function stretchOf({ start, end }: Place): Stretch | undefined {
  const common = start.findLastIndex((one, i) => one === end[i])
  if (common < start.findLastIndex(({ local }) => local === 'p')) return undefined
  const within = (holder: XmlElement): Stretch => {
    const at = (path: readonly XmlElement[], otherwise: number) => {
      const depth = path.indexOf(holder)
      return depth < 0 ? otherwise : holder.children.indexOf(path[depth + 1])
    }
    const stretch = { holder, from: at(start, 0), to: at(end, holder.children.length - 1) }
    const [only, ...others] = elementsOf(stretch).filter(one => !isEdge(one))
    return only?.local === 'ins' && !others.length ? within(only) : stretch
  }
  const stretch = within(start[common])
  return stretch.from < 0 || stretch.to < 0 ? undefined : stretch
}

/** Whether somebody has struck out or moved what stands there, or a part of it. */
export function isStruck({ start, end }: Place, stretch: Stretch | undefined): boolean {
  const inside = stretch ? elementsOf(stretch) : []
  return (
    [...start, ...end].some(({ local }) => STRUCK.includes(local)) ||
    inside.some(one => STRUCK.some(name => found(one, name).length > 0))
  )
}

const STRUCK = ['del', 'moveFrom', 'moveTo']

export const found = (element: XmlElement, local: string): XmlElement[] =>
  element.local === local ? [element] : elementsIn(element).flatMap(one => found(one, local))
