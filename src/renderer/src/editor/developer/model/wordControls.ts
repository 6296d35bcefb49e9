// Word's structured document tags: the properties of a content control, written and read.
import { escapeXml, type XmlElement } from '../../../office/xml'
import { attributeNamed, childNamed, elementsIn } from '../../../office/xmlReading'
import type { NodeJson } from '../../schema'
import { isDate } from '../../schema/plainText'
import { hasRtlLetters, letteredSide, type Side } from '../../schema/sides'
import { CONTROL_PLACEHOLDER, optionsOf } from './controls'

type Attrs = Record<string, any>

/** A control without a prompt of its own shows that of its kind. */
const OWN_PROMPTS = Object.values(CONTROL_PLACEHOLDER)
const DATE_FORMAT = 'dd/MM/yyyy'
/** Word's own, of an empty text field. */
const BLANK = '\u2002'.repeat(5)
const NEVER_PROMPTING = ['checkbox', 'picture', 'rich', 'repeat']

const KIND_XML: Record<string, (attrs: Attrs) => string> = {
  text: () => '<w:text/>',
  combo: attrs => `<w:comboBox>${listItems(attrs)}</w:comboBox>`,
  dropdown: attrs => `<w:dropDownList>${listItems(attrs)}</w:dropDownList>`,
  picture: () => '<w:picture/>',
  rich: () => '<w:richText/>',
  repeat: () => '<w15:repeatingSection/>',
  date: attrs =>
    [
      isDate(attrs.value) ? `<w:date w:fullDate="${escapeXml(String(attrs.value))}T00:00:00Z">` : '<w:date>',
      valued('dateFormat', attrs.dateFormat || DATE_FORMAT),
      valued('lid', attrs.language || 'ar-SA'),
      '<w:storeMappedDataAs w:val="dateTime"/><w:calendar w:val="gregorian"/></w:date>',
    ].join(''),
  checkbox: attrs =>
    [
      `<w14:checkbox><w14:checked w14:val="${attrs.value === 'true' ? 1 : 0}"/>`,
      '<w14:checkedState w14:val="2612" w14:font="MS Gothic"/>',
      '<w14:uncheckedState w14:val="2610" w14:font="MS Gothic"/></w14:checkbox>',
    ].join(''),
}

/**
 * The `w:sdtPr` element of a control; `id` is unique in its file. Within a line it has none: LibreOffice drops or repeats the words
 * before it, once it saves the file a second time.
 */
export function controlPropsXml(attrs: Attrs, id?: number): string {
  const kind = String(attrs.kind ?? '')
  const prompting = !attrs.value && !NEVER_PROMPTING.includes(kind)
  return [
    '<w:sdtPr>',
    attrs.title ? valued('alias', attrs.title) : '',
    attrs.tag ? valued('tag', attrs.tag) : '',
    id === undefined ? '' : `<w:id w:val="${id}"/>`,
    lockXml(attrs),
    prompting ? '<w:showingPlcHdr/>' : '',
    Object.hasOwn(KIND_XML, kind) ? KIND_XML[kind](attrs) : '',
    '</w:sdtPr>',
  ].join('')
}

function valued(name: string, value: unknown): string {
  return `<w:${name} w:val="${escapeXml(String(value))}"/>`
}

function listItems(attrs: Attrs): string {
  return optionsOf(attrs)
    .map(escapeXml)
    .map(item => `<w:listItem w:displayText="${item}" w:value="${item}"/>`)
    .join('')
}

function lockXml({ lockDelete, lockContent }: Attrs): string {
  if (lockDelete) return valued('lock', lockContent ? 'sdtContentLocked' : 'sdtLocked')
  return lockContent ? valued('lock', 'contentLocked') : ''
}

/**
 * The control that a `w:sdt` element holds; null for a kind whose content is ordinary content here. `side` is that of its
 * line, whose language a date has that names none.
 */
export function controlFromWord(sdt: XmlElement, side: () => Side | null = () => null): NodeJson | null {
  const props = childNamed(sdt, 'sdtPr')
  const content = childNamed(sdt, 'sdtContent')
  if (!props || !content) return null
  const paragraphs = elementsIn(content).filter(({ local }) => local === 'p')
  const written = (paragraphs.length ? paragraphs : [content]).map(writtenText).join(' ')
  const filled = childNamed(props, 'showingPlcHdr')
    ? { value: '', placeholder: OWN_PROMPTS.includes(written) ? '' : written }
    : { value: written, placeholder: '' }
  const kind = readKind(props, filled, side)
  return kind && controlOf(props, kind)
}

/** The control of a `w:sdtPr` element, with the attributes of its kind. */
export function controlOf(props: XmlElement, kind: Attrs): NodeJson {
  const lock = valueIn(props, 'lock')
  return {
    type: 'contentControl',
    attrs: {
      title: valueIn(props, 'alias'),
      tag: valueIn(props, 'tag'),
      lockDelete: lock === 'sdtLocked' || lock === 'sdtContentLocked',
      lockContent: lock === 'contentLocked' || lock === 'sdtContentLocked',
      ...kind,
    },
  }
}

function readKind(
  props: XmlElement,
  filled: { value: string; placeholder: string },
  side: () => Side | null,
): Attrs | null {
  if (childNamed(props, 'text')) return { kind: 'text', ...filled }
  const combo = childNamed(props, 'comboBox')
  const list = combo ?? childNamed(props, 'dropDownList')
  if (list) return { kind: combo ? 'combo' : 'dropdown', ...filled, options: JSON.stringify(itemsOf(list)) }
  const date = childNamed(props, 'date')
  if (date) {
    // The stored day is a Gregorian one: of another calendar, and without a day, only the text is the answer.
    const isGregorian = /^(gregorian.*)?$/.test(valueIn(date, 'calendar'))
    const dateFormat = valueIn(date, 'dateFormat') || DATE_FORMAT
    const language = /MMM|ddd/i.test(dateFormat) && languageOf(filled.value, valueIn(date, 'lid'), side)
    return {
      kind: 'date',
      value: (isGregorian && attributeNamed(date, 'fullDate').slice(0, 10)) || filled.value,
      placeholder: filled.placeholder,
      dateFormat,
      ...(language && { language }),
    }
  }
  const checkbox = childNamed(props, 'checkbox')
  if (!checkbox) return null
  return { kind: 'checkbox', value: /^(1|true)$/.test(valueIn(checkbox, 'checked')) ? 'true' : '' }
}

/** As the file says, if the written date is not plainly in another one. */
function languageOf(written: string, given: string, lineSide: () => Side | null): string {
  if (!given) {
    const side = letteredSide(null, written) ?? lineSide()
    return side ? (side === 'rtl' ? 'ar' : 'en') : ''
  }
  const isArabic = /^(ar|fa|ur)\b/i.test(given)
  if (hasRtlLetters(written)) return isArabic ? given : 'ar'
  return /\p{L}/u.test(written) && isArabic ? 'en' : given
}

/**
 * The control for the `w:fldChar` that begins a field of Word's older forms; null for other fields. What a text field
 * shows stands behind that mark: without it, it stays text.
 */
export function controlFromFormField(begin: XmlElement, shown: string | null): NodeJson | null {
  const data = childNamed(begin, 'ffData')
  if (!data) return null
  const control = (attrs: Attrs) => ({
    type: 'contentControl',
    attrs: { tag: valueIn(data, 'name'), ...attrs },
  })
  const box = childNamed(data, 'checkBox')
  if (box) {
    const state = childNamed(box, 'checked') ?? childNamed(box, 'default')
    const isChecked = state && !/^(0|false|off)$/.test(attributeNamed(state, 'val'))
    return control({ kind: 'checkbox', value: isChecked ? 'true' : '' })
  }
  if (shown !== null && childNamed(data, 'textInput')) {
    const isEmpty = !shown.trim()
    return control({ kind: 'text', value: isEmpty ? '' : shown, placeholder: isEmpty ? shown || BLANK : '' })
  }
  const list = childNamed(data, 'ddList')
  if (!list) return null
  const items = elementsIn(list)
    .filter(({ local }) => local === 'listEntry')
    .map(entry => attributeNamed(entry, 'val'))
  const chosen = Number(valueIn(list, 'result') || valueIn(list, 'default'))
  return control({ kind: 'dropdown', value: items[chosen] ?? '', options: JSON.stringify(items) })
}

function itemsOf(list: XmlElement): string[] {
  return elementsIn(list)
    .filter(item => item.local === 'listItem')
    .map(item => attributeNamed(item, 'displayText') || attributeNamed(item, 'value'))
}

/** The `val` of a child element, '' when either is missing. */
function valueIn(element: XmlElement, local: string): string {
  const found = childNamed(element, local)
  return found ? attributeNamed(found, 'val') : ''
}

/** Fields here have one line, so what parts words in Word becomes a blank. */
const BLANKS = ['br', 'cr', 'tab']

function writtenText(element: XmlElement): string {
  if (BLANKS.includes(element.local)) return ' '
  return element.children
    .map(child => {
      if (typeof child === 'string') return element.local === 't' ? child : ''
      return writtenText(child)
    })
    .join('')
}
