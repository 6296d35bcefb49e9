// What marks a formula that fills as many cells as it has values: a number into the package's list of such marks.

import { attribute, childrenNamed } from '../../../../office'
import { first, Parts } from '../parts'
import { DYNAMIC_ARRAYS } from '../write'
import { partType } from '../write/context'
import type { ChangedPackage } from './changedPackage'
import { Unpatchable } from './xml'

const KIND = 'XLDAPR'

export function dynamicMark(pack: ChangedPackage, main: string): number {
  const parts = new Parts(pack)
  const part = parts.partOf(main, 'sheetMetadata', 'xl/metadata.xml')
  if (!part) {
    pack.addXml('xl/metadata.xml', DYNAMIC_ARRAYS, partType('sheetMetadata'))
    pack.relate(main, 'sheetMetadata', '/xl/metadata.xml')
    return 1
  }
  const tree = parts.tree(part)
  const kinds = childrenNamed(first(tree, 'metadataTypes'), 'metadataType')
  const number = kinds.findIndex(kind => attribute(kind, 'name') === KIND) + 1
  const marks = childrenNamed(first(tree, 'cellMetadata'), 'bk')
  const mark = marks.findIndex(bk => number > 0 && attribute(first(bk, 'rc'), 't') === String(number)) + 1
  if (!mark) throw new Unpatchable('other marks of cells')
  return mark
}
