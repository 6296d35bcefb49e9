// What the deck shows on all of its slides, in the masters of the file that came.
import { type Edit, edited, parseXml, spansOf } from '../../../office'
import { MASTER_NAME } from './names'
import { all, attr, child, children, type Node, num } from './read/nodes'
import { identityOf } from './read/objectProps'

export const isOwnObject = (object: NonNullable<Node>): boolean =>
  !!attr(identityOf(object), 'name')?.startsWith(MASTER_NAME)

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
