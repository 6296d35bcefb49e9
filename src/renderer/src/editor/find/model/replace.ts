// Replacing: what a hit becomes.
import type { Node as PmNode } from '@tiptap/pm/model'
import { splitLamAlef } from '../../../lib/lamAlef'
import type { SearchMatch, SearchOptions } from './find'

interface Part {
  text: string
  /** Where the text was taken from, with the pictures, fields and line breaks that stand in it. */
  source?: [number, number]
}

function replacementParts(
  doc: PmNode,
  match: SearchMatch,
  replacement: string,
  { wildcards }: SearchOptions,
): Part[] {
  // The capture group makes split keep the codes, so they land at odd indexes: "a^&b" becomes "a",
  // "^&", "b". Backslash and digit stay plain text unless the search had wildcards.
  const codes = wildcards ? /(\^[&ts]|\\[1-9])/ : /(\^[&ts])/
  const [before, after] = match.rest ?? ['', '']
  const found = () => doc.textBetween(match.from, match.to, '', '\ufffc')
  const parts = replacement.split(codes).map((text, i): Part => {
    if (i % 2 === 0) return { text }
    if (text === '^t') return { text: '\t' }
    if (text === '^s') return { text: '\u00a0' }
    // What `rest` holds is put back around the replacement below, so it is cut off here or it
    // would appear twice. With an empty `after`, -0 falls through to undefined; slice(n, -0) would
    // return nothing.
    if (text === '^&')
      return {
        text: match.rest ? splitLamAlef(found()).slice(before.length, -after.length || undefined) : found(),
        source: [match.from, match.to],
      }
    const group = Number(text[1]) - 1
    return { text: match.groups?.[group] ?? '', source: match.spans?.[group] }
  })
  return [{ text: before }, ...parts, { text: after }]
}

/** The nodes that a hit becomes: an object that was found goes back as what it is. */
export function replacementNodes(
  doc: PmNode,
  match: SearchMatch,
  replacement: string,
  options: SearchOptions,
): PmNode[] {
  const { schema } = doc.type
  const format = options.replaceFormat ? schema.marks[options.replaceFormat]?.create() : undefined
  // All new text takes the marks at the start of the hit, even where the hit runs across several
  // formats.
  const own = doc.nodeAt(match.from)?.marks ?? []
  const marks = format ? format.addToSet(own) : own
  const nodes: PmNode[] = []
  let text = ''
  const flush = () => {
    // ProseMirror throws on an empty text node.
    if (text) nodes.push(schema.text(text, marks))
    text = ''
  }
  for (const part of replacementParts(doc, match, replacement, options)) {
    const objects: PmNode[] = []
    if (part.source && part.text.includes('\ufffc'))
      doc.nodesBetween(...part.source, node => {
        if (node.isInline && !node.isText) objects.push(node)
      })
    for (const [i, piece] of part.text.split(objects.length ? '\ufffc' : /(?!)/).entries()) {
      const object = i > 0 ? objects.shift() : undefined
      if (object) {
        flush()
        nodes.push(format ? object.mark(format.addToSet(object.marks)) : object)
      } else if (i > 0) text += '\ufffc'
      text += piece
    }
  }
  flush()
  return nodes
}
