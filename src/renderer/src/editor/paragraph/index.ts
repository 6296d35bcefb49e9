// Paragraphs: their formatting, the direction of their lines, and the table of contents made from headings.
import type { Extensions } from '@tiptap/core'
import { LiveTableOfContents } from './contents'
import { TextDirection } from './direction'
import { ParagraphFormat, TabKeys } from './format'

export { collectHeadings, type TocEntry } from './contents'
export { containerIsRtl } from './direction'
export { INDENT_STEP, type ListName, MAX_INDENT } from './format'

export const paragraphExtensions: Extensions = [ParagraphFormat, TabKeys, TextDirection, LiveTableOfContents]
