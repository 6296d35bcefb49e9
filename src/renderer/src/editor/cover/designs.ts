// The designs of cover pages. Their lines become content of the document, in the interface's language.
import { english, tr } from '../../i18n'
import { asPrompt, type NodeJson } from '../schema'

/** The bookmark in a cover's last line. Nobody has named it, so lists of bookmarks leave it out. */
export const COVER_MARK = 'QuorvelCoverEnd'

interface CoverLine {
  text: string
  size: number // pt
  bold?: boolean
  color?: string
  align?: string
  fill?: string
  before?: number // px
  after?: number
}

interface CoverPage {
  id: string
  label: string
  hint: string
  lines: CoverLine[]
}

const NAVY = '#1f3a5f'
const TEAL = '#0f6e6e'
const INK = '#1d2733'
const GREY = '#5e6b78'

const TITLE = { text: 'عنوان المستند', bold: true }
const SUBTITLE = { text: 'العنوان الفرعي', size: 16, color: GREY }
const AUTHOR = { text: 'اسم الكاتب', size: 14 }
const DATE = { text: 'التاريخ', size: 12, color: GREY }
const BAND = { fill: TEAL, after: 0 }

export const COVER_PAGES: readonly CoverPage[] = [
  {
    id: 'classic',
    label: 'كلاسيكية',
    hint: 'عنوان في الوسط',
    lines: [
      { ...TITLE, size: 34, color: NAVY, before: 230 },
      { ...SUBTITLE, size: 18, after: 300 },
      AUTHOR,
      DATE,
    ],
  },
  {
    id: 'banner',
    label: 'شريط ملون',
    hint: 'عنوان أبيض على لون',
    lines: [
      { ...BAND, text: ' ', size: 16, before: 180 },
      { ...BAND, ...TITLE, size: 32, color: '#ffffff' },
      { ...BAND, ...SUBTITLE, color: '#dff1f0' },
      { ...BAND, text: ' ', size: 16, after: 280 },
      AUTHOR,
      DATE,
    ],
  },
  {
    id: 'side',
    label: 'بسيطة بمحاذاة',
    hint: 'كل شيء على طرف واحد',
    lines: [
      { text: 'التقرير', size: 14, bold: true, color: TEAL, before: 280 },
      { ...TITLE, size: 38, color: INK },
      { ...SUBTITLE, after: 240 },
      { ...DATE, text: 'اسم الكاتب — التاريخ' },
    ].map(line => ({ ...line, align: english ? 'left' : 'right' })),
  },
  {
    id: 'formal',
    label: 'رسمية',
    hint: 'جهة في الأعلى وعنوان في الوسط',
    lines: [
      { text: 'اسم الجهة', size: 18, bold: true, color: NAVY, before: 40, after: 190 },
      { ...TITLE, size: 30, color: INK, after: 6 },
      { ...SUBTITLE, after: 300 },
      { text: 'إعداد: اسم الكاتب', size: 13 },
      DATE,
    ],
  },
]

function paragraphOf(line: CoverLine, isLast: boolean): NodeJson {
  const { text, size, bold, color, align = 'center', fill, before = null, after = 4 } = line
  const look = { type: 'textStyle', attrs: { fontSize: `${size}pt`, ...(color && { color }) } }
  return asPrompt({
    type: 'paragraph',
    attrs: { textAlign: align, spaceBefore: before, spaceAfter: after, ...(fill && { shading: fill }) },
    content: [
      { type: 'text', text: tr(text), marks: bold ? [{ type: 'bold' }, look] : [look] },
      ...(isLast ? [{ type: 'bookmark', attrs: { name: COVER_MARK } }] : []),
    ],
  })
}

const USUAL_HEIGHT = 931 // px: of the text on an A4 page, for which the distances are made
const LINE_HEIGHT = 2.4 // px for each point of Arabic letters

/** On smaller paper the lines stand closer, so that all of them fit on the page. */
function fitted(lines: CoverLine[], height: number): CoverLine[] {
  const total = (of: (line: CoverLine) => number) => lines.reduce((sum, line) => sum + of(line), 0)
  const words = total(({ size }) => size * LINE_HEIGHT)
  const distances = total(({ before = 0, after = 4 }) => before + after)
  if (words + distances <= height) return lines
  const share = Math.max(0, height - words) / (USUAL_HEIGHT - words)
  const shorter = (distance?: number) => distance && Math.round(distance * share)
  return lines.map(line => ({ ...line, before: shorter(line.before), after: shorter(line.after) }))
}

type Distances = readonly [before: number | null, after: number | null]

const distancesIn = (lines: CoverLine[], height: number) =>
  fitted(lines, height).map(({ before = null, after = 4 }): Distances => [before, after])

/** What lines that were made for text of one height have for another: null where they have others than any design, made by hand. */
export function distancesFor(lines: readonly Distances[], was: number, is: number): Distances[] | null {
  for (const design of COVER_PAGES) {
    const [old, next] = [distancesIn(design.lines, was), distancesIn(design.lines, is)]
    let at = -1 // lines that were deleted are passed over
    const places = lines.map(line => {
      at = old.findIndex((each, i) => i > at && each.join() === line.join())
      return at < 0 ? old.length : at
    })
    if (places.every(place => place < old.length)) return places.map(place => next[place])
  }
  return null
}

/** The lines of a design for text of a height, and their page break; those of the first for an unknown id. */
export function coverPageNodes(id: string, height: number): NodeJson[] {
  const cover = COVER_PAGES.find(cover => cover.id === id) ?? COVER_PAGES[0]
  const lines = fitted(cover.lines, height)
  return [...lines.map((line, i) => paragraphOf(line, i === lines.length - 1)), { type: 'pageBreak' }]
}
