// The Rules menu: fields that ask, compare, count, move on, skip or keep a value.

import type { DialogField, MenuRow } from '../../../ui'
import { RULE_OPS } from '../../mailings/model/conditions'
import type { NodeJson } from '../../schema'
import { columnChoices, insertFields, type Merge } from './merge'

/**
 * Builds the menu rows that insert merge rules into the document. A constant table describes the
 * rules, and picking a row hands its entry to insertRule. That asks for the details in a form if
 * the entry has a title, turns the answers into node attributes and inserts the node. Field names
 * in the table therefore double as attribute names, and renaming one changes what is stored in the
 * document.
 */
interface Rule {
  kind: string
  label: string
  en?: string
  /** The title of its form; without one the rule is inserted at once. */
  title?: string
  /** Begins with a condition. */
  tests?: boolean
  /** Named as the node's attributes. */
  fields?: DialogField[]
}

const YES = { value: '1', label: 'نعم' }
const NO = { value: '', label: 'لا' }
/**
 * insertRule recognises a named rule by this very object, so a copy with equal contents would skip
 * the cleaning and checking of the name.
 */
const NAME = { name: 'name', label: 'اسم الإشارة المرجعية' }
const VALUE = { name: 'value', label: 'القيمة' }
const SHOW = { name: 'show', label: 'إظهار القيمة في هذا المكان', value: '1', options: [YES, NO] }
const QUESTION = [
  { name: 'prompt', label: 'نص السؤال' },
  { name: 'value', label: 'الإجابة الافتراضية' },
  { name: 'once', label: 'السؤال مرة واحدة', value: '', options: [NO, YES] },
]
const TEXTS = [
  { name: 'then', label: 'اكتب هذا النص' },
  { name: 'otherwise', label: 'وإلا اكتب هذا النص' },
]

/**
 * The order here is the order in the menu. Entries without a title open no form and are inserted
 * with their kind alone.
 */
const RULES: readonly Rule[] = [
  { kind: 'ask', label: 'سؤال…', title: 'قاعدة: سؤال', fields: [NAME, ...QUESTION, SHOW] },
  { kind: 'fillin', label: 'تعبئة…', en: 'Fill-in…', title: 'قاعدة: تعبئة', fields: QUESTION },
  { kind: 'if', label: 'إذا… ثم… وإلا…', title: 'قاعدة: إذا... وإلا', tests: true, fields: TEXTS },
  { kind: 'mergerec', label: 'رقم المستلم' },
  { kind: 'mergeseq', label: 'تسلسل الدمج' },
  { kind: 'next', label: 'المستلم التالي' },
  { kind: 'nextif', label: 'المستلم التالي إذا…', title: 'قاعدة: المستلم التالي إذا', tests: true },
  {
    kind: 'set',
    label: 'تعيين إشارة مرجعية…',
    title: 'قاعدة: تعيين إشارة مرجعية',
    fields: [NAME, VALUE, SHOW],
  },
  { kind: 'skipif', label: 'تخطي المستلم إذا…', title: 'قاعدة: تخطي المستلم إذا', tests: true },
]

/**
 * The first column is preselected. These fields are placed ahead of a rule's own ones.
 */
const conditionFields = (columns: readonly string[]): DialogField[] => [
  { name: 'field', label: 'إذا كان الحقل', value: columns[0], options: columnChoices(columns) },
  { name: 'op', label: 'الشرط', value: 'equals', options: RULE_OPS },
  VALUE,
]

/**
 * Makes a typed name usable as an identifier: ' first  name! ' becomes 'first_name'. The result
 * can be empty, which the caller has to check.
 */
function valueName(typed: string): string {
  const name = typed
    .trim()
    .replace(/\s+/g, '_')
    .replace(/[^\p{L}\p{N}_]/gu, '')
  // Spreading splits by code point, so the cut at 40 cannot leave half of a surrogate pair.
  return [...name].slice(0, 40).join('')
}

/**
 * Carries nothing but the name, which must be the cleaned one to match the rule that defines the
 * value.
 */
export const shownValue = (name: string): NodeJson => ({ type: 'mergeRule', attrs: { kind: 'ref', name } })

async function insertRule({ editor, actions, columns }: Merge, { kind, title, tests, fields = [] }: Rule) {
  const asked = tests ? [...conditionFields(columns), ...fields] : fields
  // No title gives an empty object and the insertion goes on; null from the form means that it was
  // cancelled.
  const values: Record<string, string> | null = title ? await actions.dialogs.form(title, asked, 'إدراج') : {}
  if (!values) return
  // show is no attribute of the rule. It decides below whether a second node follows it.
  const { show, ...attrs } = values
  if (fields.includes(NAME)) {
    attrs.name = valueName(attrs.name)
    // Tested after the cleaning, so '2nd', '_x' and a name of punctuation alone are all refused,
    // and nothing is inserted.
    if (!/^\p{L}/u.test(attrs.name))
      return actions.dialogs.info(
        'اسم غير صالح',
        'يجب أن يبدأ اسم الإشارة المرجعية بحرف، وبعده حروف وأرقام فقط.',
      )
  }
  // mergeIf says its kind by its node type. In the other case kind comes last in the spread, so no
  // form field could override it.
  const node = kind === 'if' ? { type: 'mergeIf', attrs } : { type: 'mergeRule', attrs: { ...attrs, kind } }
  insertFields(editor, node, ...(show ? [shownValue(attrs.name)] : []))
}

export const rulesMenu = (merge: Merge): MenuRow[] =>
  RULES.map(rule => ({ label: rule.label, en: rule.en, run: () => insertRule(merge, rule) }))
