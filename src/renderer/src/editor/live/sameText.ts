// The editor shows what the shared document holds. What an edit writes is read again: if anything were written otherwise than it is shown,
// this screen would go on with another text than all others.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { offerOrphan } from '../../lib/orphans'
import { mappingBetween } from '../positions'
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

/** What `after` has more than `before`, a line for each place. */
function wordsAdded(before: PmNode, after: PmNode): string {
  const added: string[] = []
  for (const map of mappingBetween(before, after).maps)
    map.forEach((_from, _to, from, to) => {
      added.push(after.textBetween(from, to, '\n'))
    })
  return added.filter(Boolean).join('\n')
}

export class SameText {
  /** By what has not changed since, how the editor shows it. */
  private readonly known = new WeakMap<object, PmNode>()

  constructor(private readonly binding: ProsemirrorBinding) {
    binding.doc.on('afterTransaction', this.forget)
  }

  stop(): void {
    this.binding.doc.off('afterTransaction', this.forget)
  }

  private forget = ({ changed }: Y.Transaction): void => {
    for (const type of changed.keys())
      for (let each: Y.AbstractType<any> | null = type; each; each = each.parent) this.known.delete(each)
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

  /** Whether the shared document has this text, also after what `change` has written so far. */
  isShared(doc: PmNode, change: Y.Transaction): boolean {
    this.forget(change)
    return this.isSame(this.binding.type, doc)
  }

  /** After an edit: has the editor show the shared document where that holds something else. Words that go with it are handed back. */
  check(view: EditorView): void {
    const { binding } = this
    const { doc } = view.state
    // What others have changed is read from there anyway, and the editor may have more to write with the next edit.
    if (writtenDocument(binding) !== doc || this.isSame(binding.type, doc)) return
    console.error('[lines] an edit was written otherwise than it is shown')
    binding._forceRerender()
    const text = wordsAdded(view.state.doc, doc)
    const message = 'لم تُكتب كلماتك الأخيرة في المستند. انسخها من هنا.'
    if (text) offerOrphan(binding.doc, { message, text })
  }
}
