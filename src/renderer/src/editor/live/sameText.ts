// The editor shows what the shared document holds. What an edit writes is read again: if anything were written otherwise than it is shown,
// this screen would go on with another text than all others.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { writtenDocument } from './lines/changedBlocks'

const lettersOf = (text: Y.XmlText): string =>
  text
    .toDelta()
    .map(({ insert }: { insert: unknown }) => insert)
    .join('')

/** A line with its letters and objects, however many texts these are in. */
function sharedLine(line: Y.XmlElement): string {
  const parts = line.toArray().map(child => {
    if (child instanceof Y.XmlElement) return `\0${child.nodeName}(${sharedLine(child)})`
    return child instanceof Y.XmlText ? lettersOf(child) : ''
  })
  return parts.join('')
}
const shownLine = (line: PmNode): string =>
  line.children.map(node => node.text ?? `\0${node.type.name}(${shownLine(node)})`).join('')

export class SameText {
  /** By what has not changed since, how the editor shows it. */
  private readonly known = new WeakMap<object, PmNode>()

  constructor(private readonly binding: ProsemirrorBinding) {
    binding.doc.on('afterTransaction', this.forget)
  }

  stop(): void {
    this.binding.doc.off('afterTransaction', this.forget)
  }

  private forget = ({ changedParentTypes }: Y.Transaction): void => {
    for (const type of changedParentTypes.keys()) this.known.delete(type)
  }

  private isSame(type: Y.XmlFragment, node: PmNode): boolean {
    if (this.known.get(type) === node) return true
    if (node.isTextblock) {
      if (sharedLine(type as Y.XmlElement) !== shownLine(node)) return false
    } else {
      const children = type.toArray()
      const isChild = (child: (typeof children)[number], i: number) =>
        child instanceof Y.XmlElement &&
        child.nodeName === node.child(i).type.name &&
        this.isSame(child, node.child(i))
      if (children.length !== node.childCount || !children.every(isChild)) return false
    }
    this.known.set(type, node)
    return true
  }

  /** After an edit: has the editor show the shared document where that holds something else. */
  check(doc: PmNode): void {
    const { binding } = this
    // What others have changed is read from there anyway, and the editor may have more to write with the next edit.
    if (writtenDocument(binding) !== doc || this.isSame(binding.type, doc)) return
    console.error('[lines] an edit was written otherwise than it is shown')
    binding._forceRerender()
  }
}
