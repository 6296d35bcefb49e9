// Comments of a Word file as threads: a reply is a comment too there, tied to the first by a part of its own.
import { attribute, childrenNamed, elementsIn, textIn, type XmlElement } from '../../../../office'
import type { CommentThread } from '../../records'
import { type Element, isTrue } from './elements'

export interface FileComments {
  threads: CommentThread[]
  /** By Word's number. Replies have none: their thread's range is theirs. */
  byNumber: ReadonlyMap<string, CommentThread>
}

/**
 * An empty parent counts as none, so its comment begins a thread.
 */
interface Tie {
  parent: string
  done: boolean
}

export function readComments(root: Element, extended: Element): FileComments {
  // Keyed by the id of a paragraph, not by the number of a comment: the two parts share no other
  // key here.
  const ties = new Map<string, Tie>(
    childrenNamed(extended, 'commentEx').map(tie => [
      attribute(tie, 'paraId'),
      { parent: attribute(tie, 'paraIdParent'), done: isTrue(attribute(tie, 'done')) },
    ]),
  )
  const threads: CommentThread[] = []
  const byNumber = new Map<string, CommentThread>()
  // Replies are entered here too, under the thread they joined, so a reply to a reply lands in
  // that same flat list.
  const byParagraph = new Map<string, CommentThread>()
  // Order matters: a reply read before its parent finds no thread and becomes one of its own.
  for (const element of childrenNamed(root, 'comment')) {
    const number = attribute(element, 'id')
    if (!number) continue
    const paragraphs = childrenNamed(element, 'p')
    // The last paragraph stands for the whole comment; one without paragraphs has no id to be tied
    // by.
    const id = attribute(paragraphs.at(-1), 'paraId')
    const tie = ties.get(id)
    const written = Date.parse(attribute(element, 'date'))
    const comment = {
      author: attribute(element, 'author'),
      text: paragraphs.map(writtenText).join('\n'),
      createdAt: written || 0, // 0 where the file tells no time
    }
    const parent = tie?.parent ? byParagraph.get(tie.parent) : undefined
    if (parent) {
      parent.replies.push(comment)
      byParagraph.set(id, parent)
      continue
    }
    const thread: CommentThread = {
      id: crypto.randomUUID(),
      ...comment,
      resolved: tie?.done ?? false,
      replies: [],
    }
    threads.push(thread)
    byNumber.set(number, thread)
    // Comments without an id would otherwise share the empty key.
    if (id) byParagraph.set(id, thread)
  }
  return { threads, byNumber }
}

const SIGNS: Record<string, string> = { br: '\n', cr: '\n', tab: '\t', noBreakHyphen: '\u2011' }

/**
 * Goes down through runs and other wrappers, but skips paragraph properties, whose tab stops are
 * also called "tab" and would be read as typed tabs.
 */
function writtenText(element: XmlElement): string {
  return elementsIn(element)
    .map(inner => {
      if (inner.local === 't') return textIn(inner)
      if (inner.local === 'pPr') return ''
      return Object.hasOwn(SIGNS, inner.local) ? SIGNS[inner.local] : writtenText(inner)
    })
    .join('')
}
