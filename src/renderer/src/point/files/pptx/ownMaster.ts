// What the deck shows on all of its slides, in the masters of the file that came.
import { type Edit, edited, parseXml, spansOf } from '../../../office'
import { BAND_NAME, MASTER_NAME } from './names'
import { all, attr, child, children, type Node, num } from './read/nodes'
import { identityOf } from './read/objectProps'

export const isOwnObject = (object: NonNullable<Node>): boolean =>
  !!attr(identityOf(object), 'name')?.startsWith(MASTER_NAME)

const isBandObject = (object: NonNullable<Node>): boolean =>
  attr(identityOf(object), 'name') === BAND_NAME && num(child(object, 'spPr', 'xfrm', 'off'), 'y') === 0

/** The master's objects on a slide, and the theme's stripe that LibreOffice keeps beside them. */
export const ownObjectsOn = (objects: readonly NonNullable<Node>[]): readonly Node[] =>
  objects.some(isOwnObject) ? objects.filter(object => isOwnObject(object) || isBandObject(object)) : []

/** `objects` gives their XML, numbered behind those that are there. */
export function withOwnObjects(source: string, objects: (lastId: number) => string): string {
  const root = parseXml(source)
  const spans = spansOf(source, root)
  const tree = child(root, 'cSld', 'spTree')
  if (!tree) return source
  const old = children(tree).filter(isOwnObject)
  const edits: Edit[] = old.map(object => ({ ...spans.get(object)!, xml: '' }))
  const list = child(tree, 'extLst')
  const at = list ? spans.get(list)!.start : spans.get(tree)!.to
  const lastId = Math.max(1, ...all(tree, 'cNvPr').map(one => num(one, 'id') ?? 0))
  return edited(source, [...edits, { start: at, end: at, xml: objects(lastId) }])
}

export const withoutOwnObjects = (source: string): string =>
  hasOwnObjects(source) ? withOwnObjects(source, () => '') : source

export const hasOwnObjects = (source = ''): boolean => source.includes(` name="${MASTER_NAME}`)
