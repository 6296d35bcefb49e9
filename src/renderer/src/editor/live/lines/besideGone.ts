// Where an object in a line has gone, the texts on both sides of it stay. The binding would write the letters of the second one into the
// first, as copies: others would have the same words twice who do so at once, or bring the object back.
import type { Fragment, Node as PmNode } from '@tiptap/pm/model'
import { type ProsemirrorBinding, updateYFragment } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { sameValue } from '../../../../../common/bothChanges'

const hasTextsBeside = (children: readonly unknown[]): boolean =>
  children.some((child, i) => child instanceof Y.XmlText && children[i + 1] instanceof Y.XmlText)

/** What each child of a shared line holds of the line as it is now; null where other letters or objects stand there. */
function partsOf(children: readonly unknown[], line: PmNode): Fragment[] | null {
  const parts: Fragment[] = []
  let at = 0
  for (const child of children) {
    const end = at + (child instanceof Y.XmlText ? child.length : 1)
    if (end > line.content.size) return null
    const part = line.content.cut(at, end)
    const isSame =
      child instanceof Y.XmlText
        ? part.content.every(({ isText }) => isText) &&
          part.textBetween(0, part.size) ===
            child
              .toDelta()
              .map(({ insert }: { insert: unknown }) => insert)
              .join('')
        : child instanceof Y.XmlElement && part.firstChild?.type.name === child.nodeName
    if (!isSame) return null
    parts.push(part)
    at = end
  }
  return at === line.content.size ? parts : null
}

function writeLine(binding: ProsemirrorBinding, line: Y.XmlElement, now: PmNode): void {
  const children = line.toArray()
  const parts = hasTextsBeside(children) ? partsOf(children, now) : null
  if (!parts) return
  for (const [name, value] of Object.entries(now.attrs))
    if (value === null) line.removeAttribute(name)
    else if (!sameValue(line.getAttribute(name), value)) line.setAttribute(name, value)
  for (const [i, child] of children.entries()) {
    const alone = { toArray: () => [child] } as unknown as Y.XmlFragment
    if (parts[i].size) updateYFragment(binding.doc, alone, now.copy(parts[i]), binding)
    binding.mapping.delete(alone)
  }
  binding.mapping.set(line, now)
}

/**
 * Before the binding writes an edit, when the letters in its lines are right: it takes what it has noted of a block for written. Goes by
 * the numbers of the blocks.
 */
export function writeBesideGone(binding: ProsemirrorBinding, type: Y.XmlFragment, now: PmNode): void {
  if (type instanceof Y.XmlElement && type.nodeName !== now.type.name) return
  if (binding.mapping.get(type) === now) return
  if (now.isTextblock) writeLine(binding, type as Y.XmlElement, now)
  else
    for (const [i, child] of type.toArray().entries()) {
      const block = now.maybeChild(i)
      if (block && child instanceof Y.XmlElement) writeBesideGone(binding, child, block)
    }
}
