// A note of the file whose words were changed here. All else of it stays, also what the document does not show: pictures,
// deleted words, links to files.
import { elementsIn, textIn, type XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { formerNote, noteRevisions } from '../../../schema/noteRevisions'
import { hasRtlLetters } from '../../cssTerms'
import { noteContent } from '../../pictures'
import { allNamed } from '../read/elements'
import { LIMITS } from '../read/limits'
import { hasFileLinks } from '../read/notes'
import type { NotePart } from '../read/reading'
import { DELETIONS, INSERTIONS } from '../read/revisions'
import type { Comparison } from './compare'
import { withReplaced } from './replacedElements'

const PICTURES = ['drawing', 'pict', 'object']
const UNSEEN = [...PICTURES, ...DELETIONS]
/**
 * Properties are passed over so that a tab stop, which is a tab element inside pPr, isn't counted
 * as a tab character of the text.
 */
const PASSED = ['rPr', 'pPr', 'instrText', 'delText', ...UNSEEN]
/**
 * One character each, so a place counted in the letters of the document is the same place in the
 * leaves of the file.
 */
const SIGNS: Record<string, string> = { tab: '\t', br: '\n', cr: '\n' }

/** With its marks, to compare by. */
interface Letter {
  text: string
  marks: string
}

/** Arabic names of what the document does not show of a note. */
export const unseenIn = (note: XmlElement, relationships: NotePart['relationships']): string[] => [
  ...(allNamed(note, ...PICTURES).length ? [LIMITS.notePictures] : []),
  ...(allNamed(note, ...DELETIONS).length ? [LIMITS.noteDeletions] : []),
  ...(hasFileLinks(note, relationships) ? [LIMITS.noteLinks] : []),
]

/** Without the changes that were tracked in it. */
function decided(element: XmlElement, accept: boolean): XmlElement {
  const [staying, going] = accept ? [INSERTIONS, DELETIONS] : [DELETIONS, INSERTIONS]
  // Properties hold their tracked former state in a child named after them, as rPrChange in rPr.
  // On rejection its content takes the place of the present one; on acceptance it is dropped
  // below.
  const former = accept
    ? undefined
    : elementsIn(element).find(({ local }) => local === `${element.local}Change`)
  if (former) return { ...element, children: elementsIn(former).flatMap(({ children }) => children) }
  return {
    ...element,
    ...(element.local === 'delText' && { name: element.name.replace('delText', 't'), local: 't' }),
    children: element.children.flatMap(part => {
      if (typeof part === 'string') return [part]
      if (going.includes(part.local) || part.local.endsWith('Change')) return []
      const now = decided(part, accept)
      // The wrapper of a change that stays goes too, but its runs move up to where it stood.
      return staying.includes(part.local) ? now.children : [now]
    }),
  }
}

/** Null for one that has little in common with the new text, or got another look, as letters of another script have. */
export function changedNote(
  former: XmlElement,
  { relationships }: Pick<NotePart, 'relationships'>,
  before: unknown,
  after: unknown,
  comparison: Comparison,
): XmlElement | null {
  const revisions = noteRevisions(after)
  const isDecided = revisions === 'accepted' || revisions === 'rejected'
  const hasMore = isDecided || unseenIn(former, relationships).length > 0
  const note = isDecided ? decided(former, revisions === 'accepted') : former
  const paragraphs = allNamed(note, 'p')
  const was = (revisions === 'rejected' ? formerNote(before) : noteContent(before)?.content) ?? []
  const is = noteContent(after)?.content ?? []
  // Paragraphs are paired by index from here on, so all three counts must agree.
  if (was.length !== paragraphs.length || is.length !== was.length) return null
  const replaced = new Map<XmlElement, XmlElement>()
  let common = 0
  let all = 0
  for (const [i, paragraph] of paragraphs.entries()) {
    if (comparison.shellOf(was[i]) !== comparison.shellOf(is[i])) return null
    const [old, now] = [was[i], is[i]].map(node => lettersOf(node, comparison))
    const isSame = (a?: Letter, b?: Letter) => a && b && a.text === b.text && a.marks === b.marks
    const least = Math.min(old.length, now.length)
    let start = 0
    while (start < least && isSame(old[start], now[start])) start++
    let end = 0
    // The bound keeps the common end from overlapping the common start: from "aa" to "aaa" start
    // is 2, end stays 0, and one "a" counts as typed.
    while (end < least - start && isSame(old.at(-1 - end), now.at(-1 - end))) end++
    common += start + end
    all += old.length
    if (start + end === old.length && old.length === now.length) continue
    const typed = now.slice(start, now.length - end)
    const isOver = start + end < old.length // written over words that were there
    // New words take the look of the first letter they replace, or else of the one before them, at
    // the very start of the one after. An empty paragraph has no such letter and gives null.
    const beside = old[isOver ? start : Math.max(0, start - 1)]
    if (!beside || typed.some(({ marks }) => marks !== beside.marks)) return null
    const words = typed.map(({ text }) => text).join('')
    const isOtherScript = hasRtlLetters(words) !== hasRtlLetters(old.map(({ text }) => text).join(''))
    // Digits, signs and pure deletions pass, as they bring no letters of another script. The check
    // is also skipped where the note holds more than the document shows, or its changes were
    // decided.
    if (!hasMore && isOtherScript && /\p{L}/u.test(words)) return null
    if (!replaceWords(paragraph, old, [start, old.length - end], words, replaced)) return null
  }
  // At least a third of the old letters must remain: of 12, 4 are enough and 3 are not.
  return 3 * common >= all ? withReplaced(note, replaced) : null
}

const lettersOf = ({ content = [] }: NodeJson, comparison: Comparison): Letter[] =>
  content.flatMap(({ text = '\n', marks }) => {
    // Split by UTF-16 units, because the places found here later slice the strings of the leaves.
    const key = comparison.marksKey(marks)
    return text.split('').map(text => ({ text, marks: key }))
  })

/** Tells whether the paragraph has the letters that the document has of it. */
function replaceWords(
  paragraph: XmlElement,
  old: readonly Letter[],
  [from, to]: readonly [number, number],
  words: string,
  replaced: Map<XmlElement, XmlElement>,
): boolean {
  const leaves = leavesIn(paragraph)
  const text = leaves.map(textOfLeaf).join('')
  const shown = old.map(({ text }) => text).join('')
  const blank = text.length - shown.length // that between the number and the text
  if (blank < 0 || text.slice(0, blank).trim() || text.slice(blank) !== shown) return false
  // Words put in at the very start still need 1, or a leaf with only the blank after the number
  // would take them.
  const reach = to > from ? from + 1 : Math.max(1, from) // the words go where this letter stands
  // Place 0 is the first shown letter, so the blank lies at negative places.
  let at = -blank
  let isWritten = false
  for (const leaf of leaves) {
    const own = textOfLeaf(leaf)
    // The removed range, cut to this leaf. With leaves "ab" and "cd", writing "x" over place 2
    // leaves "ab" alone, gives 0 and 1 in "cd", and makes "xd".
    const [first, last] = [from, to].map(place => Math.max(0, Math.min(own.length, place - at)))
    const isHere: boolean = !isWritten && leaf.local === 't' && at + own.length >= reach
    at += own.length
    if (!isHere && first === last) continue
    // A tab or break within the removed range can't be rewritten as text, so the whole note is
    // given up.
    if (leaf.local !== 't') return false
    isWritten ||= isHere
    const now = own.slice(0, first) + (isHere ? words : '') + own.slice(last)
    replaced.set(leaf, {
      ...leaf,
      attributes: { ...leaf.attributes, 'xml:space': 'preserve' },
      children: [now],
    })
  }
  // False when no text leaf was left to take the words, as after a final tab.
  return isWritten
}

const leavesIn = (element: XmlElement): XmlElement[] =>
  elementsIn(element).flatMap(one => {
    if (PASSED.includes(one.local)) return []
    return one.local === 't' || Object.hasOwn(SIGNS, one.local) ? [one] : leavesIn(one)
  })

const textOfLeaf = (leaf: XmlElement) => SIGNS[leaf.local] ?? textIn(leaf)
