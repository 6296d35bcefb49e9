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
import { cellName, key, parseRange, unkey } from '../../../model/address'
import type { CellPosition } from '../../../model/records'
import { attributesXml, tag } from '../../markup'
import { noteText } from '../sheet'
import { WARNINGS } from '../warnings'
import { partType, SPREADSHEET } from '../write/context'
import { BOX_TYPE, boxXml, textXml, VML, VML_TYPE } from '../write/notes'
import type { ChangedPackage } from './changedPackage'
import { headOf, prefixOf, Unpatchable } from './xml'

/** Of notes and of controls. */
export const BOX = /<(\w+:)shape\b(?:(?!<\/\1shape>)[\s\S])*<\/\1shape>/g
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
  const before = pack.text(texts ?? '') ?? NO_NOTES
  const moved = movedNotes(before, notes)
  const nextTexts = changedTexts(before, notes, moved)
  const nextBoxes = changedBoxes(pack.text(boxes ?? '') ?? NO_BOXES, notes, moved, number)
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

const authorsOf = (root: XmlElement) => elementsIn(root).find(({ local }) => local === 'authors')
const namesIn = (authors: XmlElement | undefined) => (authors ? elementsIn(authors).map(textIn) : [])

/**
 * Sorting takes notes along with their cells: they keep their authors, their looks and their boxes. By the keys of their
 * new cells, those of the old ones.
 */
function movedNotes(source: string, notes: ReadonlyMap<string, string | undefined>): Map<string, string> {
  const root = parseXml(source)
  const names = namesIn(authorsOf(root))
  const left = new Map<string, string[]>() // cells, by the texts of their notes
  for (const list of elementsIn(root).filter(({ local }) => local === 'commentList')) {
    for (const comment of elementsIn(list)) {
      const cell = parseRange(attribute(comment, 'ref'))
      const k = cell && key(cell.top, cell.left)
      const text = noteText(comment)
      const isTalk = CONVERSATION.test(names[Number(attribute(comment, 'authorId'))] ?? '')
      if (k && notes.has(k) && notes.get(k) !== text && !isTalk)
        left.set(text, [...(left.get(text) ?? []), k])
    }
  }
  const moved = new Map<string, string>()
  for (const [k, note] of notes) {
    const from = note && left.get(note)?.shift()
    if (from) moved.set(k, from)
  }
  return moved
}

function changedTexts(
  source: string,
  notes: ReadonlyMap<string, string | undefined>,
  moved: ReadonlyMap<string, string>,
): string {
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
  const authors = authorsOf(root)
  const names = namesIn(authors)
  const isPlain = (id: number) => !CONVERSATION.test(names[id] ?? '')
  const plain = names.findIndex((_name, id) => isPlain(id))
  const authorId = String(plain < 0 ? names.length : plain)
  const changed = (list: XmlElement): XmlElement => {
    const own = elementsIn(list)
    const there = new Map(own.map(comment => [attribute(comment, 'ref'), comment]))
    const oldRef = new Map([...moved].map(([k, from]) => [cellName(...unkey(k)), cellName(...unkey(from))]))
    const left = new Set(oldRef.values())
    const kept = own.flatMap(comment => {
      const ref = attribute(comment, 'ref')
      const note = now.get(ref)
      if (!now.has(ref)) return [comment]
      if (oldRef.has(ref) || left.has(ref)) return []
      const others = elementsIn(comment).filter(({ local }) => local !== 'text')
      const own = attribute(comment, 'authorId')
      const attributes = isPlain(Number(own)) ? comment.attributes : { ref, authorId }
      return note ? [{ ...comment, attributes, children: [textOf(note), ...others] }] : []
    })
    const added = [...now].flatMap(([ref, note]): XmlElement[] => {
      const old = there.get(oldRef.get(ref) ?? '')
      if (old) return [{ ...old, attributes: { ...old.attributes, ref } }]
      if (!note || (there.has(ref) && !left.has(ref))) return []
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

/** What stands in an element of a box's data, whichever prefix its writer gave it. */
const dataOf = (name: string) => new RegExp(`(<(?:\\w+:)?${name}>)([^<]*)`)

/** The cell of a note, by its box. */
export function placeOfNote(box: string): CellPosition | null {
  const [r, c] = ['Row', 'Column'].map(name => Number.parseInt(dataOf(name).exec(box)?.[2] ?? '', 10))
  return box.includes('ObjectType="Note"') && r >= 0 && c >= 0 ? { r, c } : null
}

/** The box of a note that went from one cell to another. */
function movedBox(box: string, from: string, to: string): string {
  const [[r, c], [row, column]] = [unkey(from), unkey(to)]
  const corners = (text: string) =>
    text
      .split(',')
      .map((each, i) => (i % 2 ? each : ` ${Number(each) + (i % 4 ? row - r : column - c)}`))
      .join(',')
  return box
    .replace(dataOf('Row'), (_, tag) => tag + row)
    .replace(dataOf('Column'), (_, tag) => tag + column)
    .replace(dataOf('Anchor'), (_, tag, text) => tag + corners(text).trim())
}

function changedBoxes(
  source: string,
  notes: ReadonlyMap<string, string | undefined>,
  moved: ReadonlyMap<string, string>,
  number: number,
): string {
  const there = new Set<string>()
  const goesTo = new Map([...moved].map(([to, from]) => [from, to]))
  const left = source.replace(BOX, box => {
    const place = placeOfNote(box)
    const k = place && key(place.r, place.c)
    if (!k || !notes.has(k)) return box
    const to = goesTo.get(k) ?? (moved.has(k) ? undefined : k)
    if (!to || !notes.get(to)) return ''
    there.add(to)
    return to === k ? box : movedBox(box, k, to)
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
