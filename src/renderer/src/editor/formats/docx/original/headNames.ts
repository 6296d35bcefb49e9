// The heading that a header names on each page. Programs that don't work it out show what the file says.
import { attribute, textIn, type XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { standingText } from '../../../schema/sides'
import { allNamed } from '../read/elements'
import { headField } from '../read/fields'
import { withReplaced } from './replacedElements'

interface Texts {
  was: NodeJson
  is: NodeJson
  /** By the name of a style. */
  levelOf: (style: string) => number
}

const namesIn = (node: NodeJson, level: number): string[] =>
  node.type === 'heading'
    ? node.attrs?.level === level
      ? [standingText(node).trim()]
      : []
    : (node.content ?? []).flatMap(child => namesIn(child, level))

/** What the fields in it show, by their codes. */
export function fieldsIn(root: XmlElement): [code: string, shown: XmlElement[]][] {
  const fields = allNamed(root, 'fldSimple').map((field): [string, XmlElement[]] => [
    attribute(field, 'instr'),
    allNamed(field, 't'),
  ])
  let code = ''
  let shown: XmlElement[] | undefined
  for (const element of allNamed(root, 'fldChar', 'instrText', 't')) {
    if (element.local === 'instrText') code += textIn(element)
    else if (element.local === 't') shown?.push(element)
    else {
      const type = attribute(element, 'fldCharType')
      if (type === 'end' && shown) fields.push([code, shown])
      if (type !== 'separate') code = ''
      shown = type === 'separate' ? [] : undefined
    }
  }
  return fields
}

/** A header or footer with the new name where that heading was reworded. */
export function withHeadNames(root: XmlElement, { was, is, levelOf }: Texts): XmlElement {
  const replaced = new Map<XmlElement, XmlElement>()
  for (const [code, shown] of fieldsIn(root)) {
    const level = headField(code, levelOf)?.attrs?.level
    const [before, now] = [was, is].map(text => (level ? namesIn(text, level) : []))
    const name = shown.map(textIn).join('').trim()
    const at = before.indexOf(name)
    if (at < 0 || !now.length || now.includes(name)) continue
    const text = now[at] || now[0]
    shown.forEach((one, i) => {
      replaced.set(one, { ...one, children: i ? [] : [text] })
    })
  }
  return replaced.size ? withReplaced(root, replaced) : root
}
