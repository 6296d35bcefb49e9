// From paragraphs to a box's rich text and the look that the box gives it.

import { PX_PER_POINT, type RichText, roomText, type SlideElement, type TextMark } from '../../../model'
import { isBlankItem } from '../../../text/listMarks'
import type { Align, ListKind, Paragraph, Run } from './paragraphs'

export type BoxText = Required<Pick<SlideElement, 'text' | 'size' | 'color'>> & { align: Align }

interface BoxLook extends Omit<BoxText, 'text'> {
  /** All of its words are in capitals. */
  caps?: boolean
}

const PLAIN_MARKS = ['bold', 'italic', 'underline', 'strike'] as const

function inlineOf(run: Run, box: BoxLook): RichText {
  if (run.text === '\n') return { type: 'hardBreak' }
  const marks: TextMark[] = PLAIN_MARKS.filter(type => run[type]).map(type => ({ type }))
  if (run.href) marks.unshift({ type: 'link', attrs: { href: run.href } })
  const attrs = {
    ...((run.ownColor || run.color !== box.color) && { color: run.color }),
    ...((run.ownSize || run.size !== box.size) && { fontSize: `${run.size}pt` }),
    ...(run.font && { fontFamily: run.font }),
  }
  if (Object.keys(attrs).length) marks.push({ type: 'textStyle', attrs })
  if (run.highlight) marks.push({ type: 'highlight', attrs: { color: run.highlight } })
  if (run.raised) marks.push({ type: 'raised', attrs: { by: run.raised } })
  if (run.caps && !box.caps) marks.push({ type: 'capitals', attrs: { kind: run.caps } })
  return { type: 'text', text: run.text, marks }
}

function roomOfParagraph({ room, list, runs }: Paragraph, { size }: BoxLook): string | undefined {
  const [before, after, start, hang] = [room.before, room.after, room.start, room.hang].map(
    px => (100 * px) / (size * PX_PER_POINT),
  )
  const isIndented = runs.length > 0 && Math.round(start) > 0
  if (list || isIndented) return roomText({ before, after, start, hang })
  return before || after ? roomText({ before, after }) : undefined
}

function listNode({ type, numbering = '1', start = 1 }: ListKind): RichText {
  return {
    type,
    attrs: { ...(numbering !== '1' && { type: numbering }), ...(start !== 1 && { start }) },
    content: [],
  }
}

interface OpenList {
  level: number
  kind: ListKind
  start: number
  items: RichText[]
}

/** Items without words take no number from the next one. */
const nextNumber = ({ start, items }: OpenList) => start + items.filter(item => !isBlankItem(item)).length

function blocksOf(paragraphs: readonly Paragraph[], box: BoxLook, fallback: Align): RichText[] {
  const blocks: RichText[] = []
  let open: OpenList[] = [] // the outermost first
  let paused: OpenList[] = [] // their numbers go on behind lines that are deeper
  for (const one of paragraphs) {
    const { runs, level, list, align = fallback, dir, bullet } = one
    const room = roomOfParagraph(one, box)
    const attrs = {
      ...(align !== box.align && { textAlign: align }),
      ...(dir && { dir }),
      ...(bullet && { bullet }),
      ...(room && { room }),
    }
    const paragraph: RichText = {
      type: 'paragraph',
      ...(Object.keys(attrs).length > 0 && { attrs }),
      content: runs.map(run => inlineOf(run, box)),
    }
    if (!list) {
      paused = [...paused, ...open].filter(each => each.level < level)
      open = []
      blocks.push(paragraph)
      continue
    }
    const goesOn = ({ type, numbering }: ListKind) => type === list.type && numbering === list.numbering
    open = open.filter(each => each.level < level || (each.level === level && goesOn(each.kind)))
    if (open.at(-1)?.level !== level) {
      const earlier = paused.findLast(each => each.level === level && goesOn(each.kind))
      const start = list.start ?? (earlier ? nextNumber(earlier) : 1)
      const node = listNode({ ...list, start })
      const holder = open.at(-1)?.items.at(-1)?.content ?? blocks
      holder.push(node)
      open.push({ level, kind: list, start, items: node.content! })
    }
    paused = paused.filter(each => each.level < level)
    open.at(-1)!.items.push({ type: 'listItem', content: [paragraph] })
  }
  return blocks
}

/** Needs at least one paragraph. `fallback` aligns those that name no side. */
export function textOfBody(paragraphs: readonly Paragraph[], fallback: Align, caps?: boolean): BoxText {
  const written = paragraphs.filter(({ runs }) => runs.length)
  const { blank, align = fallback } = written[0] ?? paragraphs[0]
  // Items stand as far apart as their box's size asks for, so a paragraph that is smaller throughout decides.
  const largest = written.map(({ runs }) => runs.reduce((most, { size }) => Math.max(most, size), 0))
  const size = largest.reduce((least, each) => Math.min(least, each), blank.size)
  const box = { size, color: blank.color, align }
  return { ...box, text: { type: 'doc', content: blocksOf(paragraphs, { ...box, caps }, fallback) } }
}
