// What envelopes and label sheets share: lengths in millimetres, bare pages, and the lines of an address.
import { ONE_COLUMN } from '../../pageLayout/model/columns'
import { type DocLayout, NEW_LAYOUT } from '../../pageLayout/model/settings'
import type { DocumentJson, NodeJson } from '../../schema/json'
import { addressText, effectiveMatch, type FieldMatch, type RecipientRecord } from './addressBlock'
import { inlineLines } from './engine'
import { DEFAULT_ADDRESS } from './mergeNodes'

/**
 * CSS counts 96 px to an inch of 25.4 mm, so a width of 210 mm comes to about 793.7 px.
 */
export const PX_PER_MM = 96 / 25.4

export interface Stationery {
  content: DocumentJson
  layout: Partial<DocLayout>
}

/** Without all that would shift the text or print beside it. */
export const BARE_PAGE: Partial<DocLayout> = {
  ...NEW_LAYOUT,
  header: '',
  headerLeft: '',
  headerRight: '',
  headerLine: false,
  footer: '',
  footerLeft: '',
  footerRight: '',
  footerLine: false,
  pageNumbers: false,
  gutter: 0,
  mirrorMargins: false,
  columns: ONE_COLUMN,
  vAlign: 'top',
}

/**
 * Lines are trimmed and blank ones vanish, because flatMap flattens the empty array to nothing:
 * 'A\n \n B' leaves 'A' and 'B'.
 */
export const linesOf = (text: string): NodeJson[] =>
  inlineLines(text.split('\n').flatMap(line => line.trim() || []))

/**
 * Gives one set of lines for each record, in the order of the records. The country must come after
 * the spread, or the default 'except' would win over 'always'.
 */
export function recordLines(
  records: readonly RecipientRecord[],
  columns: readonly string[],
  stored?: FieldMatch,
) {
  // Depends on the columns and the stored match alone, so it is worked out once for all records.
  const match = effectiveMatch(columns, stored)
  return records.map(record => linesOf(addressText(record, match, { ...DEFAULT_ADDRESS, country: 'always' })))
}

/**
 * With no content the key is left out altogether, rather than set to an empty array.
 */
export const paragraphOf = (content: NodeJson[], attrs: NodeJson['attrs']): NodeJson => ({
  type: 'paragraph',
  attrs,
  ...(content.length ? { content } : {}),
})
