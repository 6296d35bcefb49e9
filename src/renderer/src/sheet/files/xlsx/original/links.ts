// The links of a sheet's cells, each changed by itself.

import { attribute, elementsIn, parseXml, RELATIONSHIP_TYPES, type XmlElement } from '../../../../office'
import { cellName, parseRange, unkey } from '../../../model/address'
import { fileLinkParts, isCellLink, PLACE_LINK } from '../../../model/checks'
import { tag } from '../../markup'
import type { ChangedPackage } from './changedPackage'

/** `links` are those that changed, by the keys of their cells; `list` is the file's element. */
export function changedLinks(
  pack: ChangedPackage,
  sheet: string,
  list: XmlElement | undefined,
  links: ReadonlyMap<string, string | undefined>,
): XmlElement[] {
  const changed = new Set([...links.keys()].map(k => cellName(...unkey(k))))
  const isChanged = (link: XmlElement) => {
    const range = parseRange(attribute(link, 'ref'))
    return !!range && changed.has(cellName(range.top, range.left))
  }
  const own = list ? elementsIn(list) : []
  const kept = own.filter(link => !isChanged(link))
  const used = new Set(kept.map(link => attribute(link, 'id')))
  const gone = new Set(own.map(link => attribute(link, 'id')).filter(id => id && !used.has(id)))
  pack.unrelate(sheet, ({ id }) => gone.has(id))
  const added = [...links].flatMap(([k, link]) => {
    if (!link || !isCellLink(link)) return []
    const ref = cellName(...unkey(k))
    const [file, place] = fileLinkParts(link)
    const target = PLACE_LINK.test(link)
      ? { location: link.slice(1) }
      : {
          'xmlns:r': RELATIONSHIP_TYPES,
          'r:id': pack.relate(sheet, 'hyperlink', file, { external: true }),
          location: place || undefined,
        }
    return [parseXml(tag('hyperlink', { ref, ...target }))]
  })
  const children = [...kept, ...added]
  if (!children.length) return []
  return [{ ...(list ?? { name: 'hyperlinks', local: 'hyperlinks', attributes: {} }), children }]
}
