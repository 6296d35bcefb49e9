// What a main document asks of its list, and where the list falls short.
import type { NodeJson } from '../../schema/json'
import { effectiveMatch, type FieldMatch, type RecipientRecord } from './addressBlock'
import { columnFor, valueIn } from './conditions'
import { isMergeNode, textOf } from './mergeNodes'

export interface MergeProblems {
  known: string[]
  missing: string[]
  /**
   * Counts records, and lists a name only where the count is above zero.
   */
  blanks: { name: string; count: number }[]
  /** A block writes names, and no column holds them. */
  unnamed: boolean
  hasFields: boolean
}

/**
 * Goes down the tree in document order and stops at a merge node: merge nodes inside another one's
 * content are not listed, so the functions below do not see them either.
 */
export const mergeNodesIn = (node: NodeJson): NodeJson[] =>
  isMergeNode(node.type) ? [node] : (node.content?.flatMap(mergeNodesIn) ?? [])

/**
 * Each name comes once, in order of first use. A mergeIf counts even when its field is empty,
 * which adds ''; other nodes count only with a field set.
 */
export function fieldsUsedIn(doc: NodeJson): Set<string> {
  const names = new Set<string>()
  for (const { type, attrs = {} } of mergeNodesIn(doc)) {
    if (type === 'mergeField') names.add(textOf(attrs.name))
    else if (type === 'mergeIf' || attrs.field) names.add(textOf(attrs.field))
  }
  return names
}

export const blocksIn = (doc: NodeJson) =>
  mergeNodesIn(doc).flatMap(({ type, attrs = {} }) => (type === 'mergeBlock' ? [attrs] : []))

/**
 * Goes by the kind attribute and not by the node type. A name set twice comes once, and a rule
 * without a name gives ''.
 */
export function namedValuesIn(doc: NodeJson): string[] {
  const rules = mergeNodesIn(doc).filter(({ attrs }) => attrs?.kind === 'ask' || attrs?.kind === 'set')
  return [...new Set(rules.map(({ attrs }) => textOf(attrs?.name)))]
}

/**
 * A value that is absent counts as blank, as does one of spaces only.
 */
export const isBlankIn = (record: RecipientRecord, name: string): boolean => !valueIn(record, name)?.trim()

/** Fields that no column of the list fills: letters show their names. */
export const missingFields = (doc: NodeJson, columns: readonly string[]): string[] =>
  [...fieldsUsedIn(doc)].filter(name => columnFor(columns, name) === null)

export function problemsNow(
  doc: NodeJson,
  columns: readonly string[],
  records: readonly RecipientRecord[],
  match: FieldMatch,
): MergeProblems {
  // Known and missing split the used names between them. Blanks are counted for known names only,
  // since a missing one would be blank in every record: with cities 'Cairo', ' ' and '', city gets
  // a count of 2.
  const missing = missingFields(doc, columns)
  const known = [...fieldsUsedIn(doc)].filter(name => !missing.includes(name))
  const hasBlocks = blocksIn(doc).length > 0
  // One of the two is enough: blocks count as unnamed only when neither a first nor a last name
  // has a column.
  const { first, last } = effectiveMatch(columns, match)
  return {
    known,
    missing,
    blanks: known
      .map(name => ({ name, count: records.filter(record => isBlankIn(record, name)).length }))
      .filter(({ count }) => count),
    unnamed: hasBlocks && !first && !last,
    hasFields: hasBlocks || known.length + missing.length > 0,
  }
}
