// Whether a written file still holds its document: no word, row or section of it may get lost, whatever went wrong.
import type { NodeJson } from '../../../schema/json'
import { textOf } from '../../cssTerms'
import type { SaveInput } from '../../records'
import { TASK_MARKS } from '../names'
import { emptyToc } from '../write/blocks'

/** Around what a file may hold as plain text, and the document as something else. */
const [SHOWN, END] = ['\ue000', '\ue001']

export function holds(written: NodeJson, { doc, toc }: Pick<SaveInput, 'doc' | 'toc'>): boolean {
  const found = contentOf(written, () => [])
  const wanted = contentOf(doc, ({ type, attrs = {} }) => {
    if (type === 'tableOfContents')
      return [String(attrs.title ?? ''), toc.length ? '' : emptyToc(String(attrs.title ?? ''), doc)]
    if (type === 'docField' || type === 'crossRef') return [String(attrs.cached ?? '')]
    return type === 'taskItem' ? [TASK_MARKS[attrs.checked ? 'done' : 'open']] : []
  })
  // What follows may begin with the same words, as a heading does right after a reference to it: both ways are open then.
  let places = [0]
  for (const part of wanted.split(END)) {
    const [text, shown = ''] = part.split(SHOWN)
    const ends = places.filter(at => found.startsWith(text, at)).map(at => at + text.length)
    const behind = ends.filter(at => found.startsWith(shown, at)).map(at => at + shown.length)
    places = [...new Set([...ends, ...behind])]
  }
  return places.includes(found.length)
}

/** Boxes stand anywhere in a file; of those in a cell it has the words, in their place. */
function contentOf(doc: NodeJson, shownOf: (node: NodeJson) => readonly string[]): string {
  // Breaks that were pasted into an item or a cell end no section, and no file has them.
  const sections = doc.content?.filter(({ type }) => type === 'sectionBreak').length
  const counts = { table: 0, tableRow: 0 }
  const boxes: string[] = []
  const plainly = (node: NodeJson, isInner = false): NodeJson => {
    const { type, content } = node
    // Where cells of whole rows are joined, the lower ones have none, and no file brings them back.
    const isRow = type !== 'tableRow' || !!content?.length
    if (isRow && Object.hasOwn(counts, type)) counts[type as keyof typeof counts]++
    const shown = shownOf(node).map(text => ({ type: 'text', text: SHOWN + text + END }))
    const isFrame = isInner || type === 'table' || type === 'textBox'
    const nodes = (content ?? []).map(child => plainly(child, isFrame))
    const inner = content || shown.length ? [...shown, ...nodes] : content
    if (type !== 'textBox' || isInner) return inner ? { ...node, content: inner } : node
    boxes.push(textOf({ ...node, content: inner }))
    return { type: 'paragraph' }
  }
  const text = textOf(plainly(doc))
  // Signs that hold words in their order beside an item's mark stand in the file alone.
  return (
    [text, ...boxes.sort()].join('').replace(/[\s\u200e\u200f\u202a-\u202c]+/g, '') +
    JSON.stringify({ ...counts, sections })
  )
}
