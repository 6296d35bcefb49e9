// Controls of forms in the places of their spares. LibreOffice keeps what was filled into them, and of most neither name nor lock.
import { attribute, childNamed, elementsIn, textIn, type XmlElement } from '../../../../office'
import { withoutRepeats } from '../read/repeatedFields'
import { wordsIn } from './fields'
import { edgesIn, elementsOf, type Place, type Stretch } from './places'

/** What LibreOffice makes of the kinds that it does not keep. */
const KEPT_AS: Record<string, string | undefined> = { comboBox: 'dropDownList' }
const KINDS = ['text', 'comboBox', 'dropDownList', 'date', 'checkbox', 'picture']

const propertiesOf = (control: XmlElement) => elementsIn(childNamed(control, 'sdtPr') ?? control)
const kindIn = (properties: readonly XmlElement[]) => properties.find(({ local }) => KINDS.includes(local))

/** One that names more than its kind and the same title comes from a newer version, which keeps all of it. */
function isLeftOf(control: XmlElement, spare: XmlElement): boolean {
  const was = propertiesOf(spare)
  const now = propertiesOf(control).filter(({ local }) => local !== 'rPr')
  const kind = kindIn(was)?.local ?? ''
  const titleOf = (properties: readonly XmlElement[]) =>
    attribute(
      properties.find(({ local }) => local === 'alias'),
      'val',
    )
  return (
    [kind, KEPT_AS[kind]].includes(kindIn(now)?.local) &&
    now.every(one => one === kindIn(now) || (one.local === 'alias' && titleOf(now) === titleOf(was)))
  )
}

/** Around what stands in it now, with what has been chosen in it meanwhile. */
export function controlBack({ holder, from, to }: Stretch, [spare]: readonly XmlElement[]): void {
  const inside = withoutRepeats(holder.children.slice(from, to + 1))
  const controls = inside.filter((one): one is XmlElement => typeof one !== 'string' && one.local === 'sdt')
  const [control] = controls
  const isOne = controls.every(one => one === control || isRepeatOf(control, one))
  if (!control || !isOne || !isLeftOf(control, innermost(spare))) return
  const now = inside.flatMap((one): (XmlElement | string)[] => {
    if (one === control) return [around(control, spare)]
    return typeof one !== 'string' && controls.includes(one) ? edgesIn(one) : [one]
  })
  holder.children.splice(from, to - from + 1, ...now)
}

/** Of an answer in a right-to-left line, or in Arabic, that was saved there again. */
function isRepeatOf(control: XmlElement, other: XmlElement): boolean {
  const [whole, words] = [control, other].map(one => wordsIn([one]))
  const isText = [control, other].every(one => kindIn(propertiesOf(one))?.local === 'text')
  return isText && whole !== '' && whole.includes(words.replaceAll(whole, ''))
}

const innermost = (spare: XmlElement): XmlElement => {
  const inner = childNamed(childNamed(spare, 'sdtContent') ?? spare, 'sdt')
  return inner ? innermost(inner) : spare
}

function around(control: XmlElement, spare: XmlElement): XmlElement {
  const [properties, prompt] = ['sdtPr', 'sdtContent'].map(name => childNamed(spare, name)!)
  const inner = childNamed(prompt, 'sdt')
  const content = inner ? [around(control, inner)] : (childNamed(control, 'sdtContent')?.children ?? [])
  const isPrompt = !inner && textIn(prompt) === wordsIn([control])
  const own = elementsIn(properties)
    .filter(({ local }) => local !== 'showingPlcHdr' || isPrompt)
    .map(one => ({ ...one, ...chosen(one, kindIn(propertiesOf(control))) }))
  return {
    ...spare,
    children: [
      { ...properties, children: own },
      { ...prompt, children: content },
    ],
  }
}

/** What LibreOffice keeps of a list, a date and a box: the items, the day and the tick. */
function chosen(one: XmlElement, now: XmlElement | undefined): Partial<XmlElement> {
  if (!now || ![one.local, KEPT_AS[one.local]].includes(now.local)) return {}
  if (one.local === 'date') return { attributes: now.attributes }
  if (/List$|Box$/.test(one.local)) return { children: now.children }
  const tick = childNamed(now, 'checked')
  return {
    children: one.children.map(part =>
      tick && typeof part !== 'string' && part.local === 'checked' ? tick : part,
    ),
  }
}

/** A control around paragraphs. LibreOffice leaves one in the first of them, which has no kind. */
export function putFrameBack(spare: XmlElement, { start, end }: Place): void {
  const [first, last] = [start, end].map(path => path.findLastIndex(({ local }) => local === 'p'))
  const [holder, paragraph] = start.slice(first - 1)
  const children = withoutRepeats(paragraph.children)
  const isLeft = (one: XmlElement | string): one is XmlElement =>
    typeof one !== 'string' &&
    one.local === 'sdt' &&
    propertiesOf(one).every(({ local }) => ['id', 'alias'].includes(local))
  if (holder !== end[last - 1] || !children.some(isLeft)) return
  paragraph.children = children.flatMap(one =>
    isLeft(one) ? (childNamed(one, 'sdtContent')?.children ?? []) : [one],
  )
  const from = holder.children.indexOf(paragraph)
  const inside = elementsOf({ holder, from, to: holder.children.indexOf(end[last]) })
  const fill = (control: XmlElement): XmlElement => ({
    ...control,
    children: elementsIn(control).map(one => {
      if (one.local !== 'sdtContent') return one
      const inner = childNamed(one, 'sdt')
      return { ...one, children: inner ? [fill(inner)] : inside }
    }),
  })
  holder.children.splice(from, inside.length, fill(spare))
}
