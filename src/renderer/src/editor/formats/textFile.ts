// Plain text files as Windows likes them: UTF-8 with its mark, one line a paragraph.
import { withoutForbidden } from '../../office'
import { cleanDesign } from '../design'
import type { NodeJson } from '../schema/json'
import { textOf } from './cssTerms'
import { type LossTable, NOT_WITHOUT_PAGES } from './losses'
import { expandToc, listMarker } from './plain'
import type { SaveInput } from './records'

/**
 * Turns a document tree into the bytes of a plain text file. `textLines` looks up each block's
 * type in `LINES`, and the entries for quotations, tables and lists call it again for what they
 * hold, mostly with a deeper indent. `writeTxt` joins the result and only then settles the line
 * ends.
 */
const LINE_END = '\r\n'
const INDENT = ' '.repeat(4)

type Lines = (node: NodeJson, indent: string) => string[]

/**
 * A hard break is a bare "\n" inside the one string, so only the first of its lines is indented.
 */
const textLine: Lines = (node, indent) => [
  indent + (node.content ?? []).map(child => (child.type === 'hardBreak' ? '\n' : textOf(child))).join(''),
]
const emptyLine: Lines = () => ['']

const LINES: Record<string, Lines> = {
  paragraph: textLine,
  heading: textLine,
  codeBlock: textLine,
  bulletList: listLines,
  orderedList: listLines,
  taskList: listLines,
  blockquote: ({ content = [] }, indent) => textLines(content, indent + INDENT),
  // One line a row: tabs part the cells, and blanks join the blocks within a cell, which get no
  // indent.
  table: ({ content = [] }, indent) =>
    content.map(
      row => indent + (row.content ?? []).map(cell => textLines(cell.content ?? []).join(' ')).join('\t'),
    ),
  pageBreak: emptyLine,
  horizontalRule: emptyLine,
}

/** The lines of a list of blocks. A hard break stays inside its line. */
export function textLines(blocks: readonly NodeJson[], indent = ''): string[] {
  // A block of a type not listed gives no line at all, not even an empty one.
  return blocks.flatMap(block => (Object.hasOwn(LINES, block.type) ? LINES[block.type](block, indent) : []))
}

function listLines({ type, content = [] }: NodeJson, indent: string): string[] {
  return content.flatMap((item, i) => {
    // Lines come back indented one step deeper; the first loses that to make room for the marker.
    // Paragraphs "a" and "b" in one item give the marker with "a", then "b" after four blanks. An
    // empty item still gets its marker.
    const [first = '', ...rest] = textLines(item.content ?? [], indent + INDENT)
    return [indent + listMarker(type, i, Boolean(item.attrs?.checked)) + first.trimStart(), ...rest]
  })
}

export const LOST_IN_TEXT: LossTable = {
  ...NOT_WITHOUT_PAGES,
  'مربع نص': (_input, kinds) => kinds.has('textBox'),
  'لون الصفحة': ({ layout }) => Boolean(layout.pageColor || cleanDesign(layout).pageFill),
  الصور: (_input, kinds) => kinds.has('image'),
}

/** For a document in its plain form. */
export function writeTxt({ doc, toc }: SaveInput): Uint8Array {
  const text = textLines(expandToc(doc, toc).content).join(LINE_END)
  // The optional "\r" in the pattern keeps the ends already joined from doubling, while hard
  // breaks gain theirs.
  return new TextEncoder().encode(`\ufeff${withoutForbidden(text).replace(/\r?\n/g, LINE_END)}${LINE_END}`)
}
