// The tab that a kept file shows first: in its list of views, and on the sheets themselves.

import { attribute, elementsIn } from '../../../../office'
import { END, OPEN, utf8Part, XmlScanner } from '../../../../office/xmlScanner'
import { BOOK_ORDER, PartElements } from './around'
import type { ChangedPackage } from './changedPackage'
import { Splice } from './xml'

/** `tab` counts all tabs; `parts` are those of the sheets, of which `shown` is the one. */
export function showTab(
  pack: ChangedPackage,
  main: string,
  tab: number,
  parts: readonly string[],
  shown: string,
): void {
  const elements = new PartElements(utf8Part(pack, main), BOOK_ORDER)
  const [view] = elements.read('bookViews').flatMap(elementsIn)
  if ((Number(attribute(view, 'activeTab')) || 0) === tab) return
  elements.change('bookViews', views =>
    views.length
      ? views.map(each => ({
          ...each,
          children: elementsIn(each).map((one, i) =>
            i ? one : { ...one, attributes: { ...one.attributes, activeTab: String(tab) } },
          ),
        }))
      : [`<bookViews><workbookView activeTab="${tab}"/></bookViews>`],
  )
  pack.put(main, elements.finish())
  // Two that are selected would both get what is typed into one.
  for (const part of parts) {
    const source = utf8Part(pack, part)
    const bytes = withSelection(source, part === shown)
    if (bytes !== source) pack.put(part, bytes)
  }
}

function withSelection(bytes: Uint8Array, isSelected: boolean): Uint8Array {
  const scanner = new XmlScanner(bytes)
  const part = new Splice(bytes)
  let isChanged = false
  for (let token = scanner.next(); token !== END && scanner.name !== 'sheetData'; token = scanner.next()) {
    if (token !== OPEN || scanner.name !== 'sheetView') continue
    const { tagStart, at } = scanner
    const tag = part.text(tagStart, at)
    const plain = tag.replace(/\s+tabSelected\s*=\s*(["']).*?\1/, '')
    const next = isSelected ? plain.replace(/^<[^\s/>]+/, '$& tabSelected="1"') : plain
    if (next === tag) continue
    part.replace(tagStart, at, next)
    isChanged = true
  }
  return isChanged ? part.finish() : bytes
}
