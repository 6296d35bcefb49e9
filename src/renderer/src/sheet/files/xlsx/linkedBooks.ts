// Linked workbooks: the values of their cells that the file holds, as sheets named "[1]Rates".

import { attribute, childrenNamed, textIn, type XmlElement } from '../../../office'
import { key, parseRange } from '../../model/address'
import type { BookSheetData, CellRecord } from '../../model/records'
import { first, type Parts } from './parts'

/** Of all linked workbooks together. */
const MOST_VALUES = 100_000

export function readLinkedBooks(parts: Parts, main: string, workbook: XmlElement): BookSheetData[] {
  const targets = new Map(parts.related(main).map(({ id, target }) => [id, target]))
  let left = MOST_VALUES
  return childrenNamed(first(workbook, 'externalReferences'), 'externalReference').flatMap((link, i) => {
    const book = first(parts.tree(targets.get(attribute(link, 'id'))), 'externalBook')
    const names = childrenNamed(first(book, 'sheetNames'), 'sheetName').map(name => attribute(name, 'val'))
    return childrenNamed(first(book, 'sheetDataSet'), 'sheetData').flatMap(data => {
      const cells: Record<string, CellRecord> = {}
      for (const cell of childrenNamed(data, 'row').flatMap(row => childrenNamed(row, 'cell'))) {
        const place = parseRange(attribute(cell, 'r'))
        const value = storedValue(cell)
        if (place && value) cells[key(place.top, place.left)] = value
        left--
      }
      const name = names[Number(attribute(data, 'sheetId'))]
      return name && left >= 0 ? [{ name: `[${i + 1}]${name}`, cells }] : []
    })
  })
}

function storedValue(cell: XmlElement): CellRecord | undefined {
  const [element] = childrenNamed(cell, 'v')
  if (!element) return undefined
  const text = textIn(element)
  const type = attribute(cell, 't')
  if (type === 'e') return { f: `=${text}` }
  if (type === 'b') return { v: text === '1' }
  return { v: type === 'str' ? text : Number(text) }
}
