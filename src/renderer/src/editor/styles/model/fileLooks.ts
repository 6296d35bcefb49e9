// How the paragraph styles of an opened Word file set its text, headings and captions beside the document's design: what
// becomes one of them here is to look like the others.
import {
  among,
  flag,
  inRange,
  listOf,
  matching,
  NEEDED,
  notEmpty,
  recordWith,
  word,
  yes,
} from '../../../../../common/cleaning'
import { COLOR, STYLE_ALIGNMENTS, type StyleAlignment } from './named'

export const LINE_KINDS = ['text', 'caption', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6'] as const
export type LineKind = (typeof LINE_KINDS)[number]

/** Attributes of a paragraph. */
export interface LineLook {
  textAlign?: StyleAlignment
  lineHeight?: number
  exactLine?: string
  spaceBefore?: number // px, as are the next four
  spaceAfter?: number
  indent?: number
  indentRight?: number
  textIndent?: number
  keepNext?: boolean
  keepLines?: true
  noWidow?: true
  pageBreakBefore?: true
}

export interface LetterLook {
  bold?: true
  italic?: true
  fontFamily?: string
  fontSize?: string
  color?: string
}

/** Of Latin letters where most text is Arabic, and the other way round. */
export interface OtherLetters {
  side: 'ltr' | 'rtl'
  fontFamily?: string
  fontSize?: string
}

/** `style` is any other style whose Latin or Arabic letters are not those of most text, or that text follows, as that of a title. */
export interface FileLook {
  kind: LineKind | 'style'
  /** Which one, as `fileStyle` of its lines names it. */
  id?: string
  line?: LineLook
  letters?: LetterLook
  others?: OtherLetters
  /** What is begun below such a line is text. */
  isBeforeText?: true
}

const length = inRange(-1000, 2000)

const lineCleaners = {
  textAlign: among(...STYLE_ALIGNMENTS),
  lineHeight: inRange(0.1, 20),
  exactLine: matching(/^[\d.]{1,10}\/[\d.]{1,10}$/),
  spaceBefore: length,
  spaceAfter: length,
  indent: length,
  indentRight: length,
  textIndent: length,
  keepNext: flag,
  keepLines: yes,
  noWidow: yes,
  pageBreakBefore: yes,
}
export const LINE_FIELDS = Object.keys(lineCleaners) as (keyof LineLook)[]

export const cleanLineLook = recordWith<LineLook>(lineCleaners)
const fontFamily = matching(/^[\p{L}\p{N} _-]{1,60}$/u)
const fontSize = matching(/^[\d.]{1,6}pt$/)
export const cleanLetterLook = recordWith<LetterLook>({
  bold: yes,
  italic: yes,
  fontFamily,
  fontSize,
  color: matching(COLOR),
})

export const cleanFileLooks = listOf(
  recordWith<FileLook>(
    {
      kind: among(...LINE_KINDS, 'style'),
      id: word,
      line: notEmpty(cleanLineLook),
      letters: notEmpty(cleanLetterLook),
      others: recordWith<OtherLetters>({ side: among('ltr', 'rtl'), fontFamily, fontSize }, { side: NEEDED }),
      isBeforeText: yes,
    },
    { kind: NEEDED },
  ),
)

/** In the style sheet: the lines that a look is for. */
function selectorOf({ kind, id }: FileLook): string {
  if (kind === 'style') return `[data-file-style=${JSON.stringify(id)}]`
  return { text: 'p', caption: 'p[data-caption]' }[kind as string] ?? kind
}

/** Style sheet text: the number of a line has the font of its letters, also where most text has another. */
export function otherNumbersCss(looks: readonly FileLook[]): string {
  const rules = looks.flatMap(look => {
    if (!look.others) return []
    const { side, fontFamily } = look.others
    const font = fontFamily ? `"${fontFamily}", sans-serif` : 'inherit'
    const items = [`ol > li:dir(${side}) > p:first-of-type::before`, `ol > li:dir(${side})::marker`]
    const lines = [
      `${selectorOf(look)}[data-numbered]:dir(${side})::before`,
      ...(look.kind === 'text' ? items : []),
    ]
    // `--run-font` is that of a line whose number looks like its words.
    return `${lines.map(line => `.doc-content ${line}`).join(', ')} { font-family: var(--run-font, ${font}) }`
  })
  return rules.join('\n')
}
