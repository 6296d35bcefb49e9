// Comments whose words all go with a resolved revision: they stay on what was written in place of these, else on the
// nearest word.
import type { Mark, Node as PmNode } from '@tiptap/pm/model'
import type { Mappable, Transform } from '@tiptap/pm/transform'
import type { TextRange } from '../positions'

interface Piece extends TextRange {
  mark: Mark
}

function piecesIn(doc: PmNode): Map<string, Piece[]> {
  const pieces = new Map<string, Piece[]>()
  doc.descendants((node, from) => {
    for (const mark of node.marks) {
      if (mark.type.name !== 'comment') continue
      const id = String(mark.attrs.id)
      pieces.set(id, [...(pieces.get(id) ?? []), { mark, from, to: from + node.nodeSize }])
    }
  })
  return pieces
}

/** `map` leads from `before`, the document with its revisions, into the one without them. */
export function keepComments(tr: Transform, before: PmNode, map: Mappable, accept: boolean): void {
  const old = piecesIn(before)
  if (!old.size) return
  const left = piecesIn(tr.doc)
  for (const [id, pieces] of old) {
    if (left.has(id)) continue
    const place = written(before, pieces, map, accept) ?? nearestWord(tr.doc, map.map(pieces[0].from, -1))
    if (place) tr.addMark(place.from, place.to, pieces[0].mark)
  }
}

/** The words beside the old ones that came with the same change; after a rejection, those that come back. */
function written(doc: PmNode, pieces: readonly Piece[], map: Mappable, accept: boolean): TextRange | null {
  const kind = accept ? 'insertion' : 'deletion'
  for (const { from } of pieces) {
    const $from = doc.resolve(from)
    const line = $from.parent.children.map((node, index) => {
      const at = $from.posAtIndex(index)
      const place = { from: map.map(at, 1), to: map.map(at + node.nodeSize, -1) }
      return { ...place, isNew: node.marks.some(({ type }) => type.name === kind) }
    })
    const index = $from.index()
    for (const side of [line.slice(index), line.slice(0, index).reverse()]) {
      const standing = side.filter(({ from, to }) => to > from)
      const end = standing.findIndex(({ isNew }) => !isNew)
      const words = end < 0 ? standing : standing.slice(0, end)
      if (words.length)
        return {
          from: Math.min(...words.map(({ from }) => from)),
          to: Math.max(...words.map(({ to }) => to)),
        }
    }
  }
  return null
}

/** The word that begins at a place, else the one before it in its line, else the next one, else the last one. */
export function nearestWord(doc: PmNode, pos: number): TextRange | null {
  const $pos = doc.resolve(pos)
  const lineStart = $pos.parent.isTextblock ? $pos.start() : pos
  let before: TextRange | null = null
  let after: TextRange | null = null
  doc.descendants((node, start) => {
    if (after) return false
    for (const { 0: word, index } of node.text?.matchAll(/\S+/g) ?? []) {
      const found = { from: start + index, to: start + index + word.length }
      if (found.from < pos) before = found
      else after ??= found
    }
    return true
  })
  const [last, next] = [before, after] as (TextRange | null)[]
  if (next?.from === pos) return next
  return last && last.from >= lineStart ? last : (next ?? last)
}
