// Where the objects of a type stand in the text, in order: leaves other than letters, control blocks and text boxes.
// Live fields ask at every key, so blocks that did not change are not searched again.
import type { Node as PmNode } from '@tiptap/pm/model'

export interface Place {
  node: PmNode
  pos: number
  /** What it stands in; itself at the top of the document. */
  parent: PmNode
}

const HOLDERS = ['controlBlock', 'textBox']
const NONE: readonly Place[] = []

/** The places in a top-level block, counted from where it begins. */
const inBlocks = new WeakMap<PmNode, readonly Place[]>()
const inDocuments = new WeakMap<PmNode, Map<string, Place[]>>()

export function placesOf(doc: PmNode, type: string): readonly Place[] {
  let byType = inDocuments.get(doc)
  if (!byType) {
    byType = collect(doc)
    inDocuments.set(doc, byType)
  }
  return byType.get(type) ?? NONE
}

function collect(doc: PmNode): Map<string, Place[]> {
  const byType = new Map<string, Place[]>()
  doc.forEach((block, start) => {
    for (const { node, pos, parent } of placesIn(block)) {
      const places = byType.get(node.type.name)
      const place = { node, pos: start + pos, parent }
      if (places) places.push(place)
      else byType.set(node.type.name, [place])
    }
  })
  return byType
}

function placesIn(block: PmNode): readonly Place[] {
  const known = inBlocks.get(block)
  if (known) return known
  const places: Place[] = []
  const add = (node: PmNode, pos: number, parent: PmNode) => {
    const isObject = (node.isLeaf && !node.isText) || HOLDERS.includes(node.type.name)
    if (isObject) places.push({ node, pos, parent })
  }
  add(block, 0, block) // never its document: the cache would keep every earlier state of it
  block.descendants((node, pos, parent) => add(node, pos + 1, parent ?? block))
  const found = places.length ? places : NONE
  inBlocks.set(block, found)
  return found
}
