// Notes of Word files: each becomes a small document of its own, which holds paragraphs alone.
import { attribute, type XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { withNoteRevisions } from '../../../schema/noteRevisions'
import { displayValue } from '../../../schema/plainText'
import { formerMarks } from '../../../schema/revisions'
import { readBlocks } from './blocks'
import { allNamed } from './elements'
import { WEB } from './links'
import { inside, type NotePart, ownText, type Reading } from './reading'
import { DELETIONS, INSERTIONS } from './revisions'

const KEPT_MARKS = 'bold italic underline strike textStyle link highlight subscript superscript'.split(' ')

/** The note's document as JSON text. Notes within notes are not followed: they could go round in a circle. */
export function noteContent(kind: 'footnote' | 'endnote', id: string, reading: Reading): string {
  const { notes, relationships, texts } = reading.notes[kind]
  const known = texts.get(id)
  if (known !== undefined) return known
  const element = notes.get(id)
  const place = {
    ...ownText(reading, reading.sideLists),
    relationships,
    inNote: true,
    sources: undefined,
    inserted: undefined,
    deleted: undefined,
    depth: reading.place.depth + 1,
  }
  const blocks = element ? inside(reading, place, () => readBlocks(element, reading)) : []
  if (!reading.dialect.notesHavePictures && has(blocks, ({ type }) => type === 'image'))
    reading.limits.add('notePictures')
  if (element && hasFileLinks(element, relationships)) reading.limits.add('noteLinks')
  const isRevised = element && allNamed(element, ...INSERTIONS, ...DELETIONS).length > 0
  if (isRevised) reading.limits.add('noteChanges')
  const textOf = (isFormer: boolean) => plainNote(blocks, isFormer, reading.dialect.notesHavePictures)
  const text = withNoteRevisions(
    JSON.stringify({ type: 'doc', content: textOf(false) }),
    isRevised ? 'open' : undefined,
    has(blocks, ({ attrs }) => Boolean(attrs?.trackBlock)) ? undefined : textOf(true),
  )
  texts.set(id, text)
  return text
}

/** They are words in the document. */
export const hasFileLinks = (note: XmlElement, relationships: NotePart['relationships']): boolean =>
  allNamed(note, 'hyperlink').some(link => {
    const target = relationships.get(attribute(link, 'id'))?.target
    return !!target && !WEB.test(target)
  })

const has = (nodes: readonly NodeJson[], test: (node: NodeJson) => boolean): boolean =>
  nodes.some(node => test(node) || has(node.content ?? [], test))

/** The words of lists, tables and boxes too, each of their paragraphs as one of the note. Notes written here have pictures. */
function plainNote(blocks: readonly NodeJson[], isFormer: boolean, hasPictures = false): NodeJson[] {
  const paragraphs: NodeJson[] = []
  const visit = (node: NodeJson) => {
    if (!['paragraph', 'heading', 'codeBlock'].includes(node.type)) return node.content?.forEach(visit)
    const content = (node.content ?? []).flatMap(part =>
      hasPictures && part.type === 'image'
        ? [{ type: part.type, attrs: part.attrs }]
        : plainText(part, isFormer),
    )
    const { dir, textAlign } = node.attrs ?? {}
    const attrs = { ...(dir && { dir }), ...(textAlign && { textAlign }) }
    paragraphs.push({
      type: 'paragraph',
      ...(Object.keys(attrs).length && { attrs }),
      ...(content.length && { content }),
    })
  }
  blocks.forEach(visit)
  return paragraphs.length ? paragraphs : [{ type: 'paragraph' }]
}

/** Notes keep no revisions: they read as if all were accepted, or none of them had been made. */
function plainText(node: NodeJson, isFormer: boolean): NodeJson[] {
  const { type, text, attrs } = node
  const change = (kind: string) => node.marks?.find(({ type }) => type === kind)
  if (change(isFormer ? 'insertion' : 'deletion')) return []
  const look = isFormer ? change('formatChange') : undefined
  const marks = look ? formerMarks(String(look.attrs?.before)) : (node.marks ?? [])
  if (type === 'hardBreak') return [{ type }]
  const shown = type === 'contentControl' ? displayValue(attrs ?? {}) : String(attrs?.cached ?? '')
  const words = text ?? (type === 'leaderTab' ? '\t' : shown)
  if (!words) return []
  const kept = marks.filter(mark => KEPT_MARKS.includes(mark.type))
  return [{ type: 'text', text: words, ...(kept.length && { marks: kept }) }]
}
