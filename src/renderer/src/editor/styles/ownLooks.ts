// What paragraphs and their words have of their own, as a style would say it, and how that is left to their style.
import type { Mark, Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { withoutGaps } from '../../../../common/cleaning'
import { firstFamily } from '../../fonts/families'
import type { PlacedParagraph } from '../../lib/selectedParagraphs'
import { ownSide } from '../schema/sides'
import type { StyleLook } from './model/named'

const POINTS_PER_PIXEL = 0.75

const inPoints = (pixels: number) => Math.round(pixels * POINTS_PER_PIXEL * 10) / 10

const BLOCK_FIELDS = {
  align: 'textAlign',
  before: 'spaceBefore',
  after: 'spaceAfter',
  line: 'lineHeight',
  indent: 'indent',
  shading: 'shading',
} as const
const TEXT_FIELDS = { font: 'fontFamily', size: 'fontSize', color: 'color' } as const
const MARK_FIELDS = { bold: 'fontWeight', italic: 'fontStyle', underline: '' } as const

type Attrs = Readonly<Record<string, any>>

/** Attributes of a paragraph as a style would say them. */
export function blockLook(attrs: Attrs): StyleLook {
  const look: Record<string, unknown> = {}
  for (const [field, name] of Object.entries(BLOCK_FIELDS)) look[field] = attrs[name] ?? undefined
  for (const field of ['before', 'after'] as const)
    if (typeof look[field] === 'number') look[field] = inPoints(look[field])
  return withoutGaps(look)
}

/** Those of the mark that holds font, size and colour. */
export const letterLook = ({ fontFamily, fontSize, color }: Attrs): StyleLook =>
  withoutGaps({
    font: firstFamily(fontFamily ?? '') || undefined,
    size: fontSize ? Number.parseFloat(fontSize) : undefined,
    color: color ?? undefined,
  })

function textLook(marks: readonly Mark[]): Record<string, unknown> {
  const style = marks.find(({ type }) => type.name === 'textStyle')?.attrs ?? {}
  const look: Record<string, unknown> = letterLook(style)
  for (const [field, refusal] of Object.entries(MARK_FIELDS)) {
    if (marks.some(({ type }) => type.name === field)) look[field] = true
    else if (style[refusal]) look[field] = false
  }
  return look
}

const LOOK_FIELDS = Object.keys({ ...BLOCK_FIELDS, ...TEXT_FIELDS, ...MARK_FIELDS }) as (keyof StyleLook)[]

type OwnLook = Readonly<Record<string, unknown>>

const lookOf = ({ attrs }: PmNode): OwnLook => blockLook(attrs)

/** Some programs write on each paragraph that it begins at its side: Arabic and English ones say the same with that. */
export function sidedLook({ attrs, textContent }: PmNode): OwnLook {
  const look = blockLook(attrs)
  const side = ownSide(attrs.dir, textContent)
  const isStart = { right: side !== 'ltr', left: side !== 'rtl', center: false, justify: false }
  return look.align && isStart[look.align] ? { ...look, align: 'start' } : look
}

/** What more than half of the text has of its own. Odd words, odd paragraphs and empty lines count for little. */
export function commonLook(blocks: readonly PmNode[], ownOf = lookOf): StyleLook {
  const looks = [
    blocks.map(node => ({ look: ownOf(node), nodeSize: node.nodeSize })),
    blocks.flatMap(({ children }) =>
      children.map(({ marks, nodeSize }) => ({ look: textLook(marks), nodeSize })),
    ),
  ]
  const common: Record<string, unknown> = {}
  for (const parts of looks) {
    const total = parts.reduce((sum, { nodeSize }) => sum + nodeSize, 0)
    for (const field of LOOK_FIELDS) {
      const sizes = new Map<unknown, number>()
      for (const { look, nodeSize } of parts)
        if (look[field] !== undefined) sizes.set(look[field], (sizes.get(look[field]) ?? 0) + nodeSize)
      const most = [...sizes].find(([, size]) => size * 2 > total)
      if (most) common[field] = most[0]
    }
  }
  return common
}

/** Takes this look off the paragraph and its words wherever they have it of their own: the style says it now. */
export function leaveToStyle(
  tr: Transaction,
  { node, pos }: PlacedParagraph,
  look: StyleLook,
  ownOf = lookOf,
): void {
  const { textStyle } = tr.doc.type.schema.marks
  const own = ownOf(node)
  for (const [field, name] of Object.entries(BLOCK_FIELDS) as [keyof typeof BLOCK_FIELDS, string][])
    if (field in look && own[field] === look[field]) tr.setNodeAttribute(pos, name, null)
  node.forEach(({ marks, nodeSize }, offset) => {
    const shown = textLook(marks)
    const [from, to] = [pos + 1 + offset, pos + 1 + offset + nodeSize]
    const cleared: Record<string, null> = {}
    for (const [field, name] of Object.entries({ ...TEXT_FIELDS, ...MARK_FIELDS })) {
      if (!(field in look) || shown[field] !== look[field as keyof StyleLook]) continue
      if (name) cleared[name] = null
      const mark = marks.find(({ type }) => type.name === field)
      if (mark) tr.removeMark(from, to, mark)
    }
    const style = marks.find(({ type }) => type === textStyle)
    if (!style || !Object.keys(cleared).length) return
    const attrs = { ...style.attrs, ...cleared }
    tr.removeMark(from, to, style)
    if (Object.values(attrs).some(Boolean)) tr.addMark(from, to, textStyle.create(attrs))
  })
}

export const picked = (look: StyleLook, isWanted: (field: keyof StyleLook) => boolean): StyleLook =>
  Object.fromEntries(Object.entries(look).filter(([field]) => isWanted(field as keyof StyleLook)))
