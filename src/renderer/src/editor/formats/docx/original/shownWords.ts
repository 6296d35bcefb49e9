// What citations and the numbers of captions and notes show in the changed file, for programs that don't work them out.
// Words that say what they did stay as the file spells them; a number that has moved on is written anew.
import { latinDigits } from '../../../../../../common/digits'
import { numberInFront, withNumberInFront } from '../../../references/model/renumbered'
import { marksOf } from '../../../schema/inlineFormat'
import type { DocumentJson, NodeJson } from '../../../schema/json'

function fieldsIn(node: NodeJson, type: string): NodeJson[] {
  return node.type === type ? [node] : (node.content ?? []).flatMap(child => fieldsIn(child, type))
}

/** Of a citation in a style that numbers its sources: its works' and its pages'. */
const numbersIn = (shown: string) =>
  numberInFront(shown) === null ? null : latinDigits(shown).match(/\d+/g)!.join()

const isStruck = (node: NodeJson) => marksOf(node).some(({ type }) => type === 'deletion')

/** Of each note that has a bookmark, by its name. */
function notesIn(doc: NodeJson): Map<string, string> {
  const counts = new Map<string, number>()
  const notes = new Map<string, string>()
  const gather = ({ content = [] }: NodeJson): void => {
    for (const [i, node] of content.entries()) {
      if (node.type !== 'noteRef') gather(node)
      else if (!isStruck(node)) {
        const kind = String(node.attrs?.kind)
        const count = (counts.get(kind) ?? 0) + 1
        counts.set(kind, count)
        for (let at = i - 1; content[at]?.type === 'bookmark'; at--)
          notes.set(content[at].attrs?.name, `${kind} ${count}`)
      }
    }
  }
  gather(doc)
  return notes
}

/** A citation stands for its source, and several for the numbers that these have; a caption's number and a note's for their places. */
function keysOf(doc: NodeJson): Map<NodeJson, string> {
  const keys = new Map<NodeJson, string>()
  for (const node of fieldsIn(doc, 'citation')) {
    const { cached, tag, pages, noAuthor, noYear, others, lead } = node.attrs ?? {}
    const said = [tag, pages, noAuthor, noYear, others, lead].map(value => value || null)
    // The number of a single work is written into the file's words.
    const numbers = numbersIn(String(cached))
    keys.set(node, JSON.stringify([numbers && (others ? numbers : ''), ...said]))
  }
  const counts = new Map<string, number>()
  const all = new Map<string, number>()
  for (const node of fieldsIn(doc, 'seqField')) {
    if (node.attrs?.perHeading) continue
    const kind = `${node.attrs?.label} ${node.attrs?.format}`
    const [count, place] = [counts, all].map(known => (known.get(kind) ?? 0) + 1)
    all.set(kind, place)
    if (!isStruck(node)) counts.set(kind, count)
    // Other programs count what is struck out, too.
    const isOld = place !== count && latinDigits(String(node.attrs?.cached)) === String(place)
    if (!isOld) keys.set(node, `${kind} ${count}`)
  }
  const notes = notesIn(doc)
  for (const node of fieldsIn(doc, 'crossRef')) {
    const { show, target } = node.attrs ?? {}
    if (show === 'noteNumber') keys.set(node, notes.get(target) ?? `lost ${target}`)
  }
  return keys
}

/** `isRestyled`: the style of citations was changed. */
export function withWordsOfFile(doc: DocumentJson, opened: DocumentJson, isRestyled: boolean): DocumentJson {
  const now = keysOf(doc)
  if (!now.size) return doc
  const words = new Map([...keysOf(opened)].map(([{ attrs }, key]) => [key, attrs?.cached]))
  const visit = <T extends NodeJson>(node: T): T => {
    const { type, attrs, content } = node
    const key = now.get(node)
    const shown = key !== undefined && !(type === 'citation' && isRestyled) ? words.get(key) : undefined
    const number = type === 'citation' && !attrs?.others ? numberInFront(String(attrs?.cached)) : null
    const cached = shown && number !== null ? withNumberInFront(shown, number) : shown
    if (cached) return { ...node, attrs: { ...attrs, cached } }
    return content ? { ...node, content: content.map(visit) } : node
  }
  return visit(doc)
}
