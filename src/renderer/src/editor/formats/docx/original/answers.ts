// Fields of a form that were answered here: the elements of the file with another answer in them. Whoever reads the form
// by program finds its names, and the codes of its items, as they were.
import { attribute, elementsIn, textIn, type XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { ownSide } from '../../../schema/sides'
import { freeProperties } from '../boundControls'
import { withElements } from '../elementOrder'
import { child, isOn } from '../read/elements'
import { without, withSide } from './changedLooks'

const PROPERTIES_ORDER =
  `rPr alias tag id lock placeholder temporary showingPlcHdr dataBinding label tabIndex`.split(/\s+/)

const isField = ({ type }: NodeJson) => type === 'contentControl'

/** The same field, whatever was answered. */
export const unanswered = (node: NodeJson): NodeJson =>
  isField(node) ? { ...node, attrs: { ...node.attrs, value: '' } } : node

export const isAnswered = (was: NodeJson, is: NodeJson): boolean =>
  isField(is) && was.attrs?.value !== is.attrs?.value

/** A list of Word's older forms always has a chosen item. */
export const holds = ({ local }: XmlElement, { attrs }: NodeJson): boolean =>
  local !== 'fldChar' || attrs?.kind !== 'dropdown' || attrs.value !== ''

/** A content control with the answer of another one, which was written for it alone. */
export function answeredControl(control: XmlElement, written: XmlElement): XmlElement {
  const [properties, now] = [child(control, 'sdtPr')!, child(written, 'sdtPr')!]
  const [wasPrompting, isPrompting] = [properties, now].map(one => child(one, 'showingPlcHdr') !== undefined)
  const [run] = elementsIn(child(control, 'sdtContent')!).filter(({ local }) => local === 'r')
  const look = wasPrompting ? child(properties, 'rPr') : child(run, 'rPr')
  const box = child(properties, 'checkbox')
  const isChecked = attribute(child(child(now, 'checkbox'), 'checked'), 'val') === '1'
  const sign = child(box, isChecked ? 'checkedState' : 'uncheckedState')
  const runs = elementsIn(child(written, 'sdtContent')!).map(one => {
    if (isPrompting) return one
    const text = elementsIn(one).filter(({ local }) => local !== 'rPr')
    // Figures, as those of a date, run on as the former ones did.
    const sided = ownSide(null, text.map(textIn).join('')) ? child(one, 'rPr') : look
    const own = withSide(look, isOn(child(sided, 'rtl')), undefined)
    return { ...one, children: [...(own ? [own] : []), ...(sign ? [signText(text[0], sign)] : text)] }
  })
  return {
    ...control,
    children: elementsIn(control).map(one => {
      if (one.local === 'sdtContent') return { ...one, children: runs }
      return one === properties ? answeredProperties(properties, now, isPrompting) : one
    }),
  }
}

const signText = (text: XmlElement, sign: XmlElement): XmlElement => ({
  ...text,
  children: [String.fromCodePoint(Number.parseInt(attribute(sign, 'val'), 16) || 0x2612)],
})

function answeredProperties(properties: XmlElement, now: XmlElement, isPrompting: boolean): XmlElement {
  const own = freeProperties(properties)
  const isChecked = attribute(child(child(now, 'checkbox'), 'checked'), 'val')
  const children = elementsIn(own).map(one => {
    if (one.local === 'date') {
      const { 'w:fullDate': _, ...attributes } = one.attributes
      const day = attribute(child(now, 'date'), 'fullDate')
      return { ...one, attributes: { ...attributes, ...(day && { 'w:fullDate': day }) } }
    }
    if (one.local !== 'checkbox') return one
    const state = child(one, 'checked') ?? child(child(now, 'checkbox'), 'checked')!
    const attributes = Object.fromEntries(Object.keys(state.attributes).map(name => [name, isChecked]))
    return { ...one, children: [{ ...state, attributes }, ...elementsIn(without(one, 'checked'))] }
  })
  const answered = { ...own, children }
  return isPrompting
    ? withElements(answered, { showingPlcHdr: '<w:showingPlcHdr/>' }, PROPERTIES_ORDER)
    : answered
}

/** The mark that begins a field of Word's older forms, with another answer. */
export function answeredMark(begin: XmlElement, { attrs }: NodeJson): XmlElement {
  const value = String(attrs?.value ?? '')
  return {
    ...begin,
    children: elementsIn(begin).map(data => ({
      ...data,
      children: elementsIn(data).map(one => {
        if (one.local === 'checkBox') {
          const children = elementsIn(without(one, 'checked'))
          return { ...one, children: [...children, valued('checked', value ? '1' : '0')] }
        }
        if (one.local !== 'ddList') return one
        const items = elementsIn(one).filter(({ local }) => local === 'listEntry')
        const chosen = items.findIndex(item => attribute(item, 'val') === value)
        return withElements(one, { result: `<w:result w:val="${Math.max(0, chosen)}"/>` }, ['result'])
      }),
    })),
  }
}

const valued = (local: string, value: string): XmlElement => ({
  name: `w:${local}`,
  local,
  attributes: { 'w:val': value },
  children: [],
})
