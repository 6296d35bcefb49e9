// The cells of a table in which words were changed.
import { type Edit, isSameRecord, type XmlElement } from '../../../../office'
import { cellText } from '../../../insert/tables'
import { type SlideTable, textOf } from '../../../model'
import { child, children, first } from '../read/nodes'
import { plainTextOf } from '../read/paragraphs'
import { type WordsPart, wordsEdits } from './words'

/** The lines of a paragraph stay in it. */
function linesAs(paragraphs: readonly string[], text: string): string[] | undefined {
  const lines = text.split('\n')
  const counts = paragraphs.map(paragraph => paragraph.split('\n').length)
  if (counts.every(count => count === 1)) return lines
  if (lines.length !== counts.reduce((sum, count) => sum + count, 0)) return undefined
  return counts.map(count => lines.splice(0, count).join('\n'))
}

/** Undefined where anything else of the table was changed. */
export function cellEdits(
  object: XmlElement,
  { rows: before, looks: looksBefore = [], ...others }: SlideTable,
  { rows, looks = [], ...rest }: SlideTable,
  part: WordsPart,
): Edit[] | undefined {
  const cells = children(first(object, 'tbl'), 'tr').map(row => children(row, 'tc'))
  const isShaped = before.length === rows.length && rows.every((row, r) => row.length === before[r].length)
  if (!isShaped || !isSameRecord(others, rest)) return undefined
  const edits: Edit[] = []
  for (const [r, row] of rows.entries()) {
    for (const [c, text] of row.entries()) {
      const { text: wordsBefore, ...lookBefore } = looksBefore[r]?.[c] ?? {}
      const { text: words, ...look } = looks[r]?.[c] ?? {}
      if (!isSameRecord(lookBefore, look)) return undefined
      if (text === before[r][c] && isSameRecord(wordsBefore, words)) continue
      const body = child(cells[r]?.[c], 'txBody')
      if (!body) return undefined
      const paragraphs = children(body, 'p').map(each => plainTextOf({ ...body, children: [each] }))
      const lines = linesAs(paragraphs, text)
      if (!lines) return undefined
      const was = wordsBefore ?? textOf(paragraphs)
      const is = cellText({ text: words }, text) ?? textOf(lines)
      edits.push(...wordsEdits(body, { text: was }, { text: is }, part))
    }
  }
  return edits
}
