// Address blocks and greeting lines: which columns hold an address, and the text made from one recipient.
import { english } from '../../../i18n'
import { type BlockAttrs, textOf } from './mergeNodes'

type NameField = 'title' | 'first' | 'middle' | 'last' | 'nick'

/** A column for each address field; '' means that the user chose none, a missing key that it is guessed. */
export type FieldMatch = Record<string, string>
export type RecipientRecord = Record<string, string>

/**
 * `key` ties a field to its Arabic headings, to the stored match and to the lookups that build the
 * text, so it has to be the same in all of them.
 */
interface AddressField {
  key: string
  label: string
  /** In these a blank may also be an underscore or be left out. */
  names: string[]
  /** These are recognised only as written. */
  fixed?: string[]
}

/**
 * Each key needs an entry in ARABIC_HEADINGS, or building RECOGNISED fails as the module loads.
 * Names go into a regular expression unescaped, so a special character in one would act as a
 * pattern.
 */
export const ADDRESS_FIELDS: AddressField[] = [
  { key: 'title', label: 'اللقب', names: ['title', 'courtesy title', 'salutation'] },
  {
    key: 'first',
    label: 'الاسم الأول',
    names: ['name', 'first name', 'given name', 'full name'],
  },
  { key: 'middle', label: 'الاسم الأوسط', names: ['middle name'] },
  {
    key: 'last',
    label: 'اسم العائلة',
    names: ['last name', 'surname', 'family name'],
  },
  { key: 'suffix', label: 'اللاحقة', names: ['suffix'] },
  { key: 'nick', label: 'اسم الشهرة', names: ['nick name'] },
  {
    key: 'job',
    label: 'المسمى الوظيفي',
    names: ['job title', 'position'],
  },
  {
    key: 'company',
    label: 'الشركة',
    names: ['company', 'organisation', 'organization'],
  },
  {
    key: 'address1',
    label: 'العنوان 1',
    names: ['address', 'address 1', 'street'],
  },
  { key: 'address2', label: 'العنوان 2', names: ['address 2'] },
  { key: 'city', label: 'المدينة', names: ['city', 'town'] },
  {
    key: 'state',
    label: 'المحافظة أو الولاية',
    names: ['state', 'province', 'region'],
  },
  {
    key: 'postal',
    label: 'الرمز البريدي',
    names: ['zip', 'zip code', 'postal code', 'post code'],
  },
  {
    key: 'country',
    label: 'الدولة',
    names: ['country'],
    fixed: ['country or region'],
  },
  {
    key: 'phone',
    label: 'الهاتف',
    names: ['phone', 'mobile', 'tel', 'telephone'],
  },
  { key: 'fax', label: 'الفاكس', names: ['fax'] },
  {
    key: 'email',
    label: 'البريد الإلكتروني',
    names: ['email', 'e-mail', 'mail'],
    fixed: ['e-mail address', 'email address'],
  },
  {
    key: 'web',
    label: 'صفحة الويب',
    names: ['web', 'website'],
    fixed: ['web page'],
  },
]

// Arabic data: the column headings that each field is recognised by.
const ARABIC_HEADINGS: Record<string, string[]> = {
  title: ['اللقب'],
  first: ['الاسم', 'اسم', 'الاسم الأول', 'الاسم الكامل'],
  middle: ['الاسم الأوسط', 'اسم الأب'],
  last: ['اسم العائلة', 'العائلة', 'الكنية'],
  suffix: ['اللاحقة'],
  nick: ['اسم الشهرة', 'الكنية المختصرة'],
  job: ['المسمى الوظيفي', 'الوظيفة'],
  company: ['الشركة', 'المؤسسة'],
  address1: ['العنوان', 'عنوان', 'العنوان 1', 'الشارع'],
  address2: ['العنوان 2'],
  city: ['المدينة'],
  state: ['المحافظة', 'الولاية', 'المنطقة'],
  postal: ['الرمز البريدي', 'الرمز'],
  country: ['الدولة', 'البلد'],
  phone: ['الهاتف', 'الجوال', 'رقم الهاتف'],
  fax: ['الفاكس'],
  email: ['البريد', 'البريد الإلكتروني', 'الإيميل', 'الايميل'],
  web: ['الموقع', 'صفحة الويب'],
}

/**
 * The keys are what a block stores as its `nameFormat`. The order inside a list is the order in
 * which the parts are written, and the order of the keys is that in which the formats are offered.
 */
export const NAME_PARTS: Record<string, NameField[]> = {
  firstLast: ['first', 'last'],
  first: ['first'],
  firstMiddleLast: ['first', 'middle', 'last'],
  nick: ['nick'],
  titleFirst: ['title', 'first'],
  titleLast: ['title', 'last'],
  titleFirstLast: ['title', 'first', 'last'],
  titleFirstMiddleLast: ['title', 'first', 'middle', 'last'],
}

// Arabic data: a sample name, beside its English one.
const SAMPLE: Record<NameField, string> = english
  ? { title: 'Mr.', first: 'Sami', middle: 'Khaled', last: 'Haddad', nick: 'Sam' }
  : { title: 'السيد', first: 'سامي', middle: 'خالد', last: 'الحداد', nick: 'أبو خالد' }

/** The name formats in the order offered, each labelled by how it writes a sample name. */
export const NAME_FORMATS = Object.keys(NAME_PARTS).map(id => ({
  id,
  label: NAME_PARTS[id].map(part => SAMPLE[part]).join(' '),
}))

const RECOGNISED = new Map(
  ADDRESS_FIELDS.map(field => {
    // 'first name' becomes 'first[ _]?name', which takes "First_Name" and "firstname" too.
    const loose = field.names.map(name => name.replace(/ /g, '[ _]?'))
    const all = [...loose, ...(field.fixed ?? []), ...ARABIC_HEADINGS[field.key]]
    // Anchored at both ends, so a heading has to fit whole: "Company size" is not taken for the
    // company.
    return [field.key, new RegExp(`^(?:${all.join('|')})$`, 'i')]
  }),
)

/** A column for every address field: the user's choice while the list still has it, else the first that fits. */
export function effectiveMatch(columns: readonly string[], stored?: FieldMatch | null): FieldMatch {
  const match: FieldMatch = {}
  for (const { key } of ADDRESS_FIELDS) {
    const chosen = stored && Object.hasOwn(stored, key) ? stored[key] : undefined
    // An empty choice is kept, as the user wants no column there. A chosen column that has left
    // the list falls through to the guess, which takes the first fitting column in list order:
    // with "Full Name" before "First Name", the former becomes `first`. The heading is trimmed
    // only for the test and returned as it stands, since it is the key into the record.
    if (chosen === '' || (chosen !== undefined && columns.includes(chosen))) match[key] = chosen
    else match[key] = columns.find(column => RECOGNISED.get(key)!.test(column.trim())) ?? ''
  }
  return match
}

/** A recipient's value in an address field, on one line. */
// biome-ignore lint/suspicious/noShadowRestrictedNames: the name by which the merge calls it
export function valueOf(record: RecipientRecord, match: FieldMatch, key: string): string {
  const column = match[key]
  // Covers a field without a column and a record that lacks the column; inherited names such as
  // "toString" do not count.
  if (!column || !Object.hasOwn(record, column)) return ''
  // A break goes together with the blanks around it: "Main\r\n 5" becomes "Main 5". Otherwise a
  // value could add lines to an address.
  return textOf(record[column])
    .replace(/\s*[\r\n\u2028\u2029]\s*/g, ' ')
    .trim()
}

/**
 * Collects the lines in order, empty ones included, and drops those at the end, so a missing value
 * leaves no gap. The flags `company` and `postal` count only as the text '1'.
 */
export function addressText(record: RecipientRecord, match: FieldMatch, block: Partial<BlockAttrs>): string {
  const value = (key: string) => valueOf(record, match, key)
  const lines = [nameOf(record, match, block.nameFormat)]
  if (block.company === '1') lines.push(value('company'))
  if (block.postal === '1') {
    const city = value('city')
    // The city's script chooses the comma: "عمّان" brings the Arabic one. Without a city there is
    // nothing to part, so the choice does not matter.
    const place = [city, value('state')].filter(Boolean).join(/[\u0600-\u06ff]/.test(city) ? '، ' : ', ')
    lines.push(value('address1'), value('address2'))
    // The postal code follows after a blank, as in "عمّان، العاصمة 11118", or stands alone when
    // there is no place.
    lines.push([place, value('postal')].filter(Boolean).join(' '))
    if (writesCountry(value('country'), block)) lines.push(value('country'))
  }
  return lines.filter(Boolean).join('\n')
}

export function greetingText(record: RecipientRecord, match: FieldMatch, block: Partial<BlockAttrs>): string {
  // A title format without a title would leave the bare last name, so both names are used: "Dear
  // Sami Haddad," instead of "Dear Haddad,".
  const untitled = block.nameFormat === 'titleLast' && !valueOf(record, match, 'title')
  const name = nameOf(record, match, untitled ? 'firstLast' : block.nameFormat)
  // The fallback is a whole line of its own, without the greeting or the ending.
  if (!name) return textOf(block.fallback)
  // The blank after the greeting is added here; the ending follows the name directly and has to
  // bring any blank it needs.
  return (block.greeting ? `${block.greeting} ` : '') + name + textOf(block.ending)
}

export function blockText(record: RecipientRecord, match: FieldMatch, block: Partial<BlockAttrs>): string {
  // Any kind other than 'greeting' is written as an address.
  return block.kind === 'greeting' ? greetingText(record, match, block) : addressText(record, match, block)
}

/**
 * Missing parts are dropped before joining, so an absent middle name leaves no double blank.
 */
function nameOf(record: RecipientRecord, match: FieldMatch, format: string | undefined): string {
  const parts = NAME_PARTS[knownNameFormat(format)]
  return parts
    .map(part => valueOf(record, match, part))
    .filter(Boolean)
    .join(' ')
}

export function knownNameFormat(format: string | undefined): string {
  // Unknown or missing formats become 'firstLast', so the lookup in NAME_PARTS always finds a
  // list.
  return format && Object.hasOwn(NAME_PARTS, format) ? format : 'firstLast'
}

/**
 * Any setting but 'never' and 'except' writes the country. With 'except' the home country is left
 * out, whatever its case or outer blanks: " Jordan " matches "JORDAN".
 */
function writesCountry(country: string, block: Partial<BlockAttrs>): boolean {
  if (block.country === 'never') return false
  if (block.country !== 'except') return true
  return country.toLowerCase() !== textOf(block.except).trim().toLowerCase()
}
