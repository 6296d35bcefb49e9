// The rows of generated tables, made from what the document holds.
import type { Node as PmNode } from '@tiptap/pm/model'
import { tr } from '../../../i18n'
import { isDeleted, isHiddenBookmark, type NodeJson } from '../../schema'
import { authoritiesRows } from './authorityRows'
import { bibliographyEntry, citeText, orderSources } from './citationStyles'
import { inOneCitation, worksOf } from './citedTogether'
import { indexRows } from './indexRows'
import { seqNumber } from './sequences'
import {
  type GeneratedTableSpec,
  leaderRow,
  plain,
  row,
  type SpecOf,
  type TableInput,
  type TableKind,
  titleRow,
} from './tables'

type MakeRows<K extends TableKind> = (input: TableInput, spec: SpecOf<K>, gen: string) => NodeJson[]

/**
 * Typed by kind, so that a new TableKind doesn't compile until it has a maker here, and each maker
 * gets the spec of its own kind.
 */
const ROWS: { [K in TableKind]: MakeRows<K> } = {
  figures: figuresRows,
  index: indexRows,
  authorities: authoritiesRows,
  bibliography: bibliographyRows,
  manualToc: manualRows,
}

export function tableRows(input: TableInput, spec: GeneratedTableSpec): NodeJson[] {
  if (!Object.hasOwn(ROWS, spec.kind)) return []
  // The cast is needed because TypeScript can't tie the maker looked up to the kind of this spec.
  // The spec goes along as JSON for the rows to carry in their gen attribute, from which
  // tableSpecOf reads it back.
  return (ROWS[spec.kind] as MakeRows<TableKind>)(input, spec, JSON.stringify(spec))
}

/** With their positions. */
export function captionsIn(doc: PmNode, label: string): [caption: PmNode, pos: number][] {
  const found: [PmNode, number][] = []
  doc.descendants((node, pos) => {
    // Nothing is returned, so the walk goes on into the children of a caption as well.
    if (node.isBlock && node.attrs.caption === label && !isLeftEmpty(node)) found.push([node, pos])
  })
  return found
}

function figuresRows(input: TableInput, spec: SpecOf<'figures'>, gen: string): NodeJson[] {
  const rows = captionsIn(input.doc, spec.label).map(([caption, pos]) => {
    const text = captionText(input, caption, pos)
    return spec.showPages
      ? leaderRow(gen, text, [plain(String(input.pageOf(pos)))], spec.leader)
      : row(gen, [plain(text || ' ')])
  })
  // Without captions one row still remains, since the table's description lives in its rows.
  return rows.length ? rows : [row(gen, [plain(tr('لا توجد تسميات توضيحية بهذا الاسم.'))])]
}

/** Struck out whole, or emptied: it may keep the hidden bookmark that cross-references hold on to. */
export const isLeftEmpty = ({ children }: PmNode): boolean =>
  children.every(child => isDeleted(child) || isHiddenBookmark(child))

function captionText({ doc, style, sources, cited }: TableInput, caption: PmNode, pos: number): string {
  let text = ''
  caption.forEach((child, offset) => {
    const { attrs, type } = child
    if (isDeleted(child)) return
    // The position before the caption, 1 for its opening and the offset within it: a field at
    // offset 7 of a caption at 10 is at 18. It must be exact, as seqNumber otherwise falls back to
    // the last number of the label.
    if (type.name === 'seqField') text += seqNumber(doc, pos + 1 + offset, attrs.label, attrs.format)
    else if (type.name === 'hardBreak') text += ' '
    else if (type.name === 'citation') {
      const texts = worksOf(attrs).map(work => {
        const source = sources.find(({ tag }) => tag === work.tag)
        // Numbers count from 1 in the order of citation; a work that isn't in that list gets 0.
        return citeText(style, source, cited.indexOf(work.tag) + 1, work)
      })
      text += attrs.lead + inOneCitation(texts)
    } else text += child.text ?? ''
  })
  return text.trim()
}

function bibliographyRows(input: TableInput, spec: SpecOf<'bibliography'>, gen: string): NodeJson[] {
  const { style, sources } = input
  // The set keeps the first place of each tag, so cited works come before uncited ones: "b", "a"
  // cited and "a c" uncited give b, a, c.
  const listed = [...new Set([...input.cited, ...(spec.uncited?.split(' ') ?? [])])]
  const entries = orderSources(style, sources, listed).map((source, i) =>
    row(gen, bibliographyEntry(style, source, i + 1), { spaceAfter: 8 }),
  )
  const empty = tr('لا توجد مصادر مستشهد بها في هذا المستند.')
  const rows = entries.length ? entries : [row(gen, [plain(empty)])]
  return spec.title ? [titleRow(gen, spec.title), ...rows] : rows
}

function manualRows(_input: TableInput, _spec: SpecOf<'manualToc'>, gen: string): NodeJson[] {
  // The level serves both as the number in the sample words and as the page shown. Levels 2 and 3
  // are indented by 18 and 36, and level 1 sets no indent.
  const line = (level: number, indent?: number) =>
    leaderRow(
      gen,
      tr(`اكتب عنوان الفصل (المستوى ${level})`),
      [plain(String(level))],
      'dot',
      indent ? { indent } : {},
    )
  return [titleRow(gen, tr('جدول المحتويات')), line(1), line(2, 18), line(3, 36)]
}
