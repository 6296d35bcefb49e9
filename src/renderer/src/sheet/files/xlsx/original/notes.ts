// The notes of a sheet: their texts in one part, and the boxes that show them in another, which holds controls as well.

import {
  attribute,
  elementsIn,
  elementXml,
  parseXml,
  RELATIONSHIP_TYPES,
  readRelationships,
  textIn,
  type XmlElement,
} from '../../../../office'
import { cellName, key, unkey } from '../../../model/address'
import type { CellPosition } from '../../../model/records'
import { attributesXml, tag } from '../../markup'
import { WARNINGS } from '../warnings'
import { partType, SPREADSHEET } from '../write/context'
import { BOX_TYPE, boxXml, textXml, VML, VML_TYPE } from '../write/notes'
import type { ChangedPackage } from './changedPackage'
import { headOf, prefixOf, Unpatchable } from './xml'

/** Of notes and of controls. */
export const BOX = /<v:shape\b(?:(?!<\/v:shape>)[\s\S])*<\/v:shape>/g
const NO_BOXES = `<xml${attributesXml(VML)}></xml>`
const NO_NOTES = `<comments xmlns="${SPREADSHEET}"><authors><author></author></authors><commentList></commentList></comments>`

/** By the keys of their cells, what the changed notes say now. Gives the element that names the boxes where it is new. */
export function changeNotes(
  pack: ChangedPackage,
  sheet: string,
  notes: ReadonlyMap<string, string | undefined>,
  /** No other part has it in its name. */
  number: number,
  gone: Set<string>,
): string | null {
  const related = [...readRelationships(pack, sheet).values()]
  const partOf = (kind: string) => related.find(each => each.kind === kind && pack.has(each.target))?.target
  if (endConversations(pack, sheet, partOf('threadedComment'), notes)) gone.add(WARNINGS.comments)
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

/** What is written in place of a conversation is a note. Gives whether there was one on these cells. */
function endConversations(
  pack: ChangedPackage,
  sheet: string,
  part: string | undefined,
  notes: ReadonlyMap<string, string | undefined>,
): boolean {
  const source = part && pack.text(part)
  if (!source) return false
  const root = parseXml(source)
  const ended = new Set([...notes.keys()].map(k => cellName(...unkey(k))))
  const left = elementsIn(root).filter(item => !ended.has(attribute(item, 'ref')))
  if (left.length === elementsIn(root).length) return false
  if (left.length) pack.put(part, headOf(source) + elementXml({ ...root, children: left }))
  else pack.unrelate(sheet, ({ target }) => target === part)
  return true
}

/** The author of a conversation's first note stands for the conversation. */
const CONVERSATION = /^tc=/

function changedTexts(source: string, notes: ReadonlyMap<string, string | undefined>): string {
  const root = parseXml(source)
  const prefix = prefixOf(root.name)
  const textOf = (note: string): XmlElement => {
    const { children } = parseXml(`<text>${textXml(note)}</text>`)
    const named = children.map(child =>
      typeof child === 'string' ? child : { ...child, name: prefix + child.local },
    )
    return { name: `${prefix}text`, local: 'text', attributes: {}, children: named }
  }
  const now = new Map([...notes].map(([k, note]) => [cellName(...unkey(k)), note]))
  const authors = elementsIn(root).find(({ local }) => local === 'authors')
  const names = authors ? elementsIn(authors).map(textIn) : []
  const isPlain = (id: number) => !CONVERSATION.test(names[id] ?? '')
  const plain = names.findIndex((_name, id) => isPlain(id))
  const authorId = String(plain < 0 ? names.length : plain)
  const changed = (list: XmlElement): XmlElement => {
    const own = elementsIn(list)
    const there = new Set(own.map(comment => attribute(comment, 'ref')))
    const kept = own.flatMap(comment => {
      const ref = attribute(comment, 'ref')
      const note = now.get(ref)
      if (!now.has(ref)) return [comment]
      const others = elementsIn(comment).filter(({ local }) => local !== 'text')
      const own = attribute(comment, 'authorId')
      const attributes = isPlain(Number(own)) ? comment.attributes : { ref, authorId }
      return note ? [{ ...comment, attributes, children: [textOf(note), ...others] }] : []
    })
    const added = [...now].flatMap(([ref, note]): XmlElement[] => {
      if (!note || there.has(ref)) return []
      const attributes = { ref, authorId }
      return [{ name: `${prefix}comment`, local: 'comment', attributes, children: [textOf(note)] }]
    })
    return { ...list, children: [...kept, ...added] }
  }
  const next = elementsIn(root).map(child => (child.local === 'commentList' ? changed(child) : child))
  const isNamed = plain >= 0 || !elementXml({ ...root, children: next }).includes(`authorId="${authorId}"`)
  const author: XmlElement = { name: `${prefix}author`, local: 'author', attributes: {}, children: [] }
  const children = next.map(child =>
    child === authors && !isNamed ? { ...child, children: [...child.children, author] } : child,
  )
  return headOf(source) + elementXml({ ...root, children })
}

/** The cell of a note, by its box. */
export function placeOfNote(box: string): CellPosition | null {
  const [r, c] = ['Row', 'Column'].map(name => new RegExp(`<x:${name}>\\s*(\\d+)`).exec(box)?.[1])
  return box.includes('ObjectType="Note"') && r && c ? { r: Number(r), c: Number(c) } : null
}

function changedBoxes(
  source: string,
  notes: ReadonlyMap<string, string | undefined>,
  number: number,
): string {
  const there = new Set<string>()
  const left = source.replace(BOX, box => {
    const place = placeOfNote(box)
    const k = place && key(place.r, place.c)
    if (!k || !notes.has(k)) return box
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
