// The notes of a sheet: their texts in one part, and the boxes that show them in another, which holds controls as well.

import {
  attribute,
  elementsIn,
  elementXml,
  parseXml,
  RELATIONSHIP_TYPES,
  readRelationships,
  type XmlElement,
} from '../../../../office'
import { cellName, unkey } from '../../../model/address'
import { attributesXml, tag } from '../../markup'
import { partType, SPREADSHEET } from '../write/context'
import { BOX_TYPE, boxXml, textXml, VML, VML_TYPE } from '../write/notes'
import type { ChangedPackage } from './changedPackage'
import { Unpatchable } from './xml'

const BOX = /<v:shape\b(?:(?!<\/v:shape>)[\s\S])*<\/v:shape>/g
const NO_BOXES = `<xml${attributesXml(VML)}></xml>`
const NO_NOTES = `<comments xmlns="${SPREADSHEET}"><authors><author></author></authors><commentList></commentList></comments>`

/** By the keys of their cells, what the changed notes say now. Gives the element that names the boxes where it is new. */
export function changeNotes(
  pack: ChangedPackage,
  sheet: string,
  notes: ReadonlyMap<string, string | undefined>,
  /** No other part has it in its name. */
  number: number,
): string | null {
  const related = [...readRelationships(pack, sheet).values()]
  const partOf = (kind: string) => related.find(each => each.kind === kind && pack.has(each.target))?.target
  // Their boxes show only the first words of such a conversation, which stands elsewhere.
  if (partOf('threadedComment')) throw new Unpatchable('comments in a conversation')
  const [texts, boxes] = [partOf('comments'), partOf('vmlDrawing')]
  const nextTexts = changedTexts(pack.text(texts ?? '') ?? NO_NOTES, notes)
  const nextBoxes = changedBoxes(pack.text(boxes ?? '') ?? NO_BOXES, notes, number)
  if (texts) pack.put(texts, nextTexts)
  else {
    pack.addPart(`xl/comments${number}.xml`, nextTexts, partType('comments'))
    pack.relate(sheet, 'comments', `/xl/comments${number}.xml`)
  }
  if (boxes) {
    pack.put(boxes, nextBoxes)
    return null
  }
  pack.addPart(`xl/drawings/vmlDrawing${number}.vml`, nextBoxes, VML_TYPE)
  const id = pack.relate(sheet, 'vmlDrawing', `/xl/drawings/vmlDrawing${number}.vml`)
  return tag('legacyDrawing', { 'xmlns:r': RELATIONSHIP_TYPES, 'r:id': id })
}

function changedTexts(source: string, notes: ReadonlyMap<string, string | undefined>): string {
  const root = parseXml(source)
  const prefix = /^[^:]+:/.exec(root.name)?.[0] ?? ''
  const textOf = (note: string): XmlElement => {
    const { children } = parseXml(`<text>${textXml(note)}</text>`)
    const named = children.map(child =>
      typeof child === 'string' ? child : { ...child, name: prefix + child.local },
    )
    return { name: `${prefix}text`, local: 'text', attributes: {}, children: named }
  }
  const now = new Map([...notes].map(([k, note]) => [cellName(...unkey(k)), note]))
  const changed = (list: XmlElement): XmlElement => {
    const own = elementsIn(list)
    const there = new Set(own.map(comment => attribute(comment, 'ref')))
    const kept = own.flatMap(comment => {
      const ref = attribute(comment, 'ref')
      const note = now.get(ref)
      if (!now.has(ref)) return [comment]
      const others = elementsIn(comment).filter(({ local }) => local !== 'text')
      return note ? [{ ...comment, children: [textOf(note), ...others] }] : []
    })
    const added = [...now].flatMap(([ref, note]): XmlElement[] => {
      if (!note || there.has(ref)) return []
      const attributes = { ref, authorId: '0' }
      return [{ name: `${prefix}comment`, local: 'comment', attributes, children: [textOf(note)] }]
    })
    return { ...list, children: [...kept, ...added] }
  }
  const children = elementsIn(root).map(child => (child.local === 'commentList' ? changed(child) : child))
  const head = /^\ufeff?\s*(?:<[?!][^>]*>\s*)*/.exec(source)?.[0] ?? ''
  return head + elementXml({ ...root, children })
}

function changedBoxes(
  source: string,
  notes: ReadonlyMap<string, string | undefined>,
  number: number,
): string {
  const there = new Set<string>()
  const left = source.replace(BOX, box => {
    const [r, c] = ['Row', 'Column'].map(name => new RegExp(`<x:${name}>\\s*(\\d+)`).exec(box)?.[1])
    const k = `${r},${c}`
    if (!box.includes('ObjectType="Note"') || !notes.has(k)) return box
    there.add(k)
    return notes.get(k) ? box : ''
  })
  const added = [...notes].filter(([k, note]) => note && !there.has(k))
  if (!added.length) return left
  const ids = [...source.matchAll(/_x0000_s(\d+)/g)].map(([, id]) => Number(id))
  const last = ids.length ? Math.max(...ids) : number * 1024
  const boxes = added.map(([k], i) => boxXml(last + 1 + i, ...unkey(k), attributesXml(VML))).join('')
  const end = left.lastIndexOf('</xml>')
  if (end < 0) throw new Unpatchable('boxes of notes')
  return `${left.slice(0, end)}${left.includes('id="_x0000_t202"') ? '' : BOX_TYPE.replace('<v:shapetype', head => head + attributesXml(VML))}${boxes}${left.slice(end)}`
}
