// What the deck shows on all of its slides, in the masters of the file that came.
import { type Edit, edited, parseXml, spansOf } from '../../../office'
import { MASTER_NAME } from './names'
import { all, attr, child, children, num } from './read/nodes'
import { identityOf } from './read/objectProps'

/** `objects` gives their XML, numbered behind those that are there. */
export function withOwnObjects(source: string, objects: (lastId: number) => string): string {
  const root = parseXml(source)
  const spans = spansOf(source, root)
  const tree = child(root, 'cSld', 'spTree')
  if (!tree) return source
  const isOwn = (name?: string) => !!name?.startsWith(MASTER_NAME)
  const old = children(tree).filter(object => isOwn(attr(identityOf(object), 'name')))
  const edits: Edit[] = old.map(object => ({ ...spans.get(object)!, xml: '' }))
  const list = child(tree, 'extLst')
  const at = list ? spans.get(list)!.start : spans.get(tree)!.to
  const lastId = Math.max(1, ...all(tree, 'cNvPr').map(one => num(one, 'id') ?? 0))
  return edited(source, [...edits, { start: at, end: at, xml: objects(lastId) }])
}

export const withoutOwnObjects = (source: string): string =>
  hasOwnObjects(source) ? withOwnObjects(source, () => '') : source

export const hasOwnObjects = (source = ''): boolean => source.includes(` name="${MASTER_NAME}`)
