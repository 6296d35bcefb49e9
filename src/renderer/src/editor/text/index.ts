// Text tools and formatting marks.
import type { Extensions } from '@tiptap/core'
import { EmptyLines } from './emptyLines'
import { LargeLetters } from './largeLetters'
import { FormattingMarks } from './marks'
import { NumberLooks } from './numberLooks'

export { formattingMarksOn, toggleFormattingMarks } from './marks'
export { type CaseMode, convert } from './model/convert'
export { changeCase, selectParagraph, sortSelection } from './tools'

/**
 * EmptyLines and NumberLooks may append a transaction to an edit, to keep looks in the document;
 * FormattingMarks and LargeLetters only draw decorations over it.
 */
export const textExtensions: Extensions = [FormattingMarks, EmptyLines, NumberLooks, LargeLetters]
