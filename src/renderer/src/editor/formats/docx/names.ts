// Names that Word files carry for what Word itself has no form for: written here, recognised when read back.
import type { DocLayout } from '../../pageLayout/model'
import { usualDistance } from '../sections'

/**
 * Paragraph styles that tell what a paragraph belongs to. A quote's and a code block's paragraphs stand one after the
 * other; code has one paragraph a line. A task begins with ☑ or ☐ and a space, and its level is its indent. A list
 * item's further paragraphs carry `listContinue`, at the level of their indent.
 */
export const PARAGRAPH_STYLES = {
  quote: { id: 'Quote', name: 'Quote' },
  code: { id: 'HTMLPreformatted', name: 'HTML Preformatted' },
  task: { id: 'TaskList', name: 'Task List' },
  listItem: { id: 'ListParagraph', name: 'List Paragraph' },
  listContinue: { id: 'ListContinue', name: 'List Continue' },
  rule: { id: 'HorizontalLine', name: 'Horizontal Line' },
  tocTitle: { id: 'TOCHeading', name: 'TOC Heading' },
  caption: { id: 'Caption', name: 'caption' },
  footnote: { id: 'FootnoteText', name: 'footnote text' },
  endnote: { id: 'EndnoteText', name: 'endnote text' },
  comment: { id: 'CommentText', name: 'annotation text' },
  header: { id: 'Header', name: 'header' },
  footer: { id: 'Footer', name: 'footer' },
} as const

export type ParagraphStyle = keyof typeof PARAGRAPH_STYLES

/** That of a user's own style where its paragraph belongs to a quote or an item as well: the id tells both. */
export const rolledStyleId = (own: string, role: ParagraphStyle) => `${own}-${PARAGRAPH_STYLES[role].id}`

/**
 * LibreOffice takes all tracked changes after a drop cap for plain text. Where there are any, the style of its frame says that
 * it is one, which LibreOffice passes over there.
 */
export const capStyleId = (kind: 'drop' | 'margin', lines: number) =>
  `DropCap${kind === 'margin' ? 'Margin' : ''}${lines}`
export const CAP_STYLE = /^DropCap(Margin)?(\d+)$/

/** px that one level of tasks stands in. */
export const TASK_STEP = 24

/** What contents without headings show, in the language of their document. */
export const EMPTY_TOC = {
  rtl: 'أضف عناوين للمستند لتظهر هنا.', // Arabic data: part of the file, whatever the interface speaks
  ltr: 'Add headings to the document to show them here.',
}

export const TASK_MARKS = { done: '☑ ', open: '☐ ' }

/** The id of the style that a table with one of the gallery's looks has: its cells are dressed themselves. */
export const tableStyleId = (look: string) => `QuorvelTable-${look}`
export const TABLE_STYLE = /^QuorvelTable-([a-z]+)$/

/** Inline code has this character style. */
export const CODE_STYLE = { id: 'HTMLCode', name: 'HTML Code' }

/** Definitions of headings and of paragraphs that are numbered outside lists begin with it. */
export const LINE_LISTS = 'headings'

/** The levels' marks, as the page has them. The first tells a list's style. */
export const BULLETS: Record<string, readonly [string, string, string]> = {
  disc: ['•', '◦', '▪'],
  circle: ['○', '◦', '▪'],
  square: ['▪', '◦', '▪'],
  check: ['✓', '◦', '▪'],
  arrow: ['➤', '◦', '▪'],
  dash: ['–', '◦', '▪'],
  box: ['☐', '◦', '▪'],
  diamond: ['❖', '◦', '▪'],
}
/** Those of files that this program wrote earlier. */
export const FORMER_BULLETS: typeof BULLETS = {
  circle: ['○', '•', '▪'],
  square: ['▪', '◦', '•'],
  check: ['✓', '•', '◦'],
  arrow: ['➤', '•', '◦'],
  dash: ['–', '•', '◦'],
  box: ['☐', '•', '◦'],
  diamond: ['❖', '•', '◦'],
}

/**
 * The slots of a header or footer stand between two tabs, in the order in which its paragraph runs: in a `bidi` one the
 * right slot comes first.
 */
export const SLOTS = ['left', 'center', 'right'] as const

/** What a file says of the program that wrote it last. */
export const OWN_PROGRAM = 'Quorvel'

/** Whoever wrote a document or a revision without a name. */
export const NO_AUTHOR = OWN_PROGRAM

/** Where the layers of pictures begin: there is room below it for those behind the text. */
export const BASE_LAYER = 1000

/** What only a file itself says of how its pages are laid out, by its own names. Other programs pass over them. */
export const PAGE_WAYS: Readonly<Record<string, Partial<DocLayout>>> = {
  fullPages: { fullPages: true },
  spaceAtTops: { spaceAtTops: true },
  cellLines: { cellLines: true },
  arabicNumbers: { pageNumberFormat: 'arabic' }, // Word takes its digits from the computer
}
export const PAGE_WAYS_ADDRESS = 'urn:quorvel:pages'

/** Of a header or footer from the page's edge, in twips, as is its margin: whether nobody chose it. */
export const isUsualDistance = (distance: number, margin: number): boolean =>
  [708, 720, usualDistance(margin)].includes(distance)

/** How the names of bookmarks begin that cross-references have for themselves. */
export const HIDDEN_MARK = '_Ref'
