// Merge nodes: the fields of a mail-merge main document and what a new one starts with.
import { english, tr } from '../../../i18n'
import type { MergeType } from '../../schema/mergeTypes'

export { MERGE_TYPES, type MergeType } from '../../schema/mergeTypes'

/**
 * Typed as a Record over MergeType, so a merge type added there fails to compile until it has an
 * entry here.
 */
export const WORD_MERGE_TYPES: Record<MergeType, string> = {
  letters: 'formLetters',
  email: 'email',
  envelopes: 'envelopes',
  labels: 'mailingLabels',
  directory: 'catalog',
}

export const MERGE_NODE_TYPES: ReadonlySet<string> = new Set([
  'mergeField',
  'mergeIf',
  'mergeRule',
  'mergeBlock',
])

export interface MergeTest {
  field?: string
  op?: string
  value?: string
}

/**
 * Empty strings stand for "not set". An empty field is falsy, so fieldsUsedIn passes over it
 * unless the node is a mergeIf.
 */
export const RULE_DEFAULTS = { name: '', prompt: '', value: '', field: '', op: '', once: '' }

/**
 * Switches are strings too: company is '1' in DEFAULT_ADDRESS and '' in DEFAULT_GREETING.
 */
export interface BlockAttrs {
  kind: string
  nameFormat: string
  company: string
  postal: string
  country: string
  except: string
  greeting: string
  ending: string
  fallback: string
}

export const DEFAULT_ADDRESS: BlockAttrs = {
  kind: 'address',
  nameFormat: 'firstLast',
  company: '1',
  postal: '1',
  country: 'except',
  except: '',
  greeting: '',
  ending: '',
  fallback: '',
}

/**
 * The words and the comma are picked once, when the module loads; a later change of language does
 * not reach this object.
 */
export const DEFAULT_GREETING: BlockAttrs = {
  kind: 'greeting',
  nameFormat: 'firstLast',
  company: '',
  postal: '',
  country: '',
  except: '',
  greeting: tr('عزيزي'),
  ending: english ? ',' : '،',
  fallback: tr('السيد/السيدة المحترم/ة،'),
}

export function isMergeNode(type: string | null | undefined): boolean {
  return !!type && MERGE_NODE_TYPES.has(type)
}

/**
 * Tests for null and undefined by name, so 0 gives '0' and false gives 'false', which a plain
 * `value || ''` would lose.
 */
export function textOf(value: unknown): string {
  return value === null || value === undefined ? '' : String(value)
}
