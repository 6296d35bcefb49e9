// The table of authorities: marked legal citations by category, with the pages they stand on.
import { tr } from '../../../i18n'
import { placesOf } from '../../positions/objectPositions'
import { isDeleted, type NodeJson } from '../../schema'
import { AUTHORITY_CATEGORIES, leaderRow, plain, row, type SpecOf, type TableInput } from './tables'
import { commaAfter, compareTexts } from './texts'

/** An authority on this many pages is found everywhere. */
const PASSIM_PAGES = 5

/**
 * Works in two passes: marks are gathered by category, then by key, into sets of pages, and only
 * then written as rows.
 */
export function authoritiesRows(
  { doc, pageOf }: TableInput,
  spec: SpecOf<'authorities'>,
  gen: string,
): NodeJson[] {
  const categories = new Map<number, Map<string, Set<number>>>()
  const longForms = new Map<string, string>()
  for (const { node, pos } of placesOf(doc, 'authorityEntry')) {
    // Marks with the same short form share one line; a mark without one is grouped by its long
    // form.
    const key = node.attrs.short || node.attrs.long
    if (!key || isDeleted(node)) continue
    // The last long form in the document wins; a key that has none is printed itself.
    if (node.attrs.long) longForms.set(key, node.attrs.long)
    // A missing, zero or unreadable category counts as the first.
    const category = Number(node.attrs.category) || 1
    const keys = categories.get(category) ?? new Map<string, Set<number>>()
    // Two marks on one page add it once, so passim counts pages, not marks.
    categories.set(category, keys.set(key, (keys.get(key) ?? new Set()).add(pageOf(pos))))
  }

  // Pages 12, 3 and 7 give 3, 7, 12. With passim on, four pages are still listed and five are not.
  const pagesText = (pages: Set<number>, key: string) =>
    spec.passim && pages.size >= PASSIM_PAGES
      ? 'passim'
      : [...pages].sort((a, b) => a - b).join(commaAfter(key))
  const rows = [...categories]
    .filter(([category]) => !spec.category || category === spec.category)
    .sort(([a], [b]) => a - b)
    .flatMap(([category, keys]) => {
      // Categories count from 1, the array from 0.
      const name = tr(AUTHORITY_CATEGORIES[category - 1] ?? 'مراجع')
      const heading = row(gen, [{ text: name, bold: true }], { spaceBefore: 8, keepNext: true })
      const lines = [...keys]
        .sort(([a], [b]) => compareTexts(a, b))
        .map(([key, pages]) =>
          leaderRow(gen, longForms.get(key) ?? key, [plain(pagesText(pages, key))], spec.leader),
        )
      return spec.headings ? [heading, ...lines] : lines
    })
  if (rows.length) return rows
  return [row(gen, [plain(tr('لا توجد مراجع معلّمة. حدد نصًا ثم اختر "تعليم استشهاد".'))])]
}
