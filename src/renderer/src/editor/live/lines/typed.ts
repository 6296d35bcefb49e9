// Letters change as the user changed them. The binding only compares the texts of a line: a word that replaces another
// would keep the letters that both have, and lose them when someone else deletes the old word meanwhile.
import { Fragment, type Node as PmNode, type Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { AddMarkStep, Mapping, RemoveMarkStep, ReplaceStep, type StepMap } from '@tiptap/pm/transform'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { isFromSync, joinedChanges } from '../../positions'
import { type LookChange, looksChangedIn, mapped } from './lookChanges'
import type { KeptLines } from './paired'

/** One replacement, in the document as it stood. */
export interface Replacement {
  before: PmNode
  from: number
  to: number
  slice: Slice
}

/** What the last edit did, with all that plugins added to it. */
export interface Edit {
  /** With which it began. */
  root: Transaction
  before: PmNode
  mapping: Mapping
  /** In the order of the edit; none where it did more than that. */
  replacements: readonly Replacement[]
  /** What it replaced in the document before it, where it did more than that. */
  changes: StepMap | null
  /** By what the user did it, such as "cut" or "paste". */
  event?: string
  /** Not the user has made it: it puts something right. */
  isMending: boolean
  /** Where they stand when the edit is over. */
  looks: readonly LookChange[]
}

const key = new PluginKey<Edit | null>('lastEdit')

export const lastEditIn = (state: Parameters<typeof key.getState>[0]) => key.getState(state)

/** For an edit of this device that counts as one from elsewhere in all else. */
export const writtenHere = (tr: Transaction): Transaction => tr.setMeta(key, true)

const isLettersOnly = ({ content, openStart, openEnd }: Slice): boolean =>
  !openStart && !openEnd && content.content.every(node => node.isText)

function changesLettersOnly({ before, from, to, slice }: Replacement): boolean {
  const { parent, parentOffset: start } = before.resolve(from)
  const end = start + to - from
  return (
    isLettersOnly(slice) && end <= parent.content.size && parent.textBetween(start, end).length === to - from
  )
}

const isOwn = (tr: Transaction): boolean => !isFromSync(tr) || !!tr.getMeta(key)

function replacementsOf(tr: Transaction): Replacement[] {
  if (!isOwn(tr)) return []
  const found: Replacement[] = []
  for (const [i, step] of tr.steps.entries()) {
    if (step instanceof AddMarkStep || step instanceof RemoveMarkStep) continue // tracked typing: letters and their mark
    if (!(step instanceof ReplaceStep)) return []
    const { from, to, slice } = step
    found.push({ before: tr.docs[i], from, to, slice })
  }
  // Each must leave the shared letters as the next one finds them.
  return found.length === 1 || found.every(changesLettersOnly) ? found : []
}

export const noteEdits = () =>
  new Plugin<Edit | null>({
    key,
    state: {
      init: () => null,
      apply(tr, last) {
        if (!tr.docChanged) return last
        const looks = isOwn(tr) ? looksChangedIn(tr) : []
        const root: Transaction = tr.getMeta('appendedTransaction') ?? tr
        if (last?.root === root)
          return {
            ...last,
            mapping: new Mapping([...last.mapping.maps, ...tr.mapping.maps]),
            looks: [...mapped(last.looks, tr.mapping), ...looks],
          }
        const event = tr.getMeta('uiEvent')
        const isMending = !!tr.getMeta(key)
        const { before, mapping } = tr
        const replacements = replacementsOf(tr)
        const changes = replacements.length || !isOwn(tr) ? null : joinedChanges(tr)
        return { root, before, mapping, replacements, changes, event, isMending, looks }
      },
    },
  })

interface TextPlace {
  text: Y.XmlText
  /** How many of its own letters stand before the place. */
  at: number
  /** The blocks around it, from the top. */
  blocks: Y.XmlElement[]
}

type Children = (parent: Y.XmlFragment) => readonly unknown[]

/** For as long as only letters change: each list is read once. */
function childrenAsTheyAre(): Children {
  const lists = new Map<Y.XmlFragment, readonly unknown[]>()
  return parent => {
    if (!lists.has(parent)) lists.set(parent, parent.toArray())
    return lists.get(parent)!
  }
}

function textAt(fragment: Y.XmlFragment, doc: PmNode, pos: number, childrenOf: Children): TextPlace | null {
  const $pos = doc.resolve(pos)
  if (!$pos.parent.isTextblock) return null
  const blocks: Y.XmlElement[] = []
  for (let depth = 0; depth < $pos.depth; depth++) {
    const block = childrenOf(blocks.at(-1) ?? fragment)[$pos.index(depth)]
    if (!(block instanceof Y.XmlElement) || block.nodeName !== $pos.node(depth + 1).type.name) return null
    blocks.push(block)
  }
  let at = $pos.parentOffset
  for (const text of childrenOf(blocks.at(-1)!)) {
    const length = text instanceof Y.XmlText ? text.length : 1
    if (text instanceof Y.XmlText && at <= length) return { text, at, blocks }
    at -= length
  }
  return null
}

const lettersOf = (text: Y.XmlText): string =>
  text
    .toDelta()
    .map(({ insert }: { insert: unknown }) => insert)
    .join('')

/** What the line shows where a shared text stands in it. */
const shownIn = (line: PmNode, start: number, { length }: Y.XmlText): string =>
  line.textBetween(start, Math.min(start + length, line.content.size), '', '\ufffc')

/** The first line at or behind a place, where the edit replaces whole blocks. */
function firstLine(content: Fragment, start = 0): { line: PmNode; pos: number } | null {
  const node = content.firstChild
  if (!node || node.isLeaf) return null
  return node.isTextblock ? { line: node, pos: start + 1 } : firstLine(node.content, start + 1)
}

/** Where the replaced letters begin; null where they are only in another order. */
function startOf({ before, from, slice }: Replacement): number | null {
  const { parent, nodeAfter } = before.resolve(from)
  if (parent.isTextblock) return from
  const old = nodeAfter && firstLine(Fragment.from(nodeAfter), from)
  return old && old.line.textContent !== firstLine(slice.content)?.line.textContent ? old.pos : null
}

/** The binding counts positions by what it has noted of each block, and notes only the outermost that it finds written. */
function noteBlocks(
  { type, mapping }: ProsemirrorBinding,
  doc: PmNode,
  blocks: readonly Y.XmlElement[],
  childrenOf: Children,
): void {
  let parent: Y.XmlFragment = type
  let node = doc
  for (const block of blocks) {
    const index = childrenOf(parent).indexOf(block)
    if (index < 0 || node.maybeChild(index)?.type.name !== block.nodeName) return
    node = node.child(index)
    mapping.set(block, node)
    parent = block
  }
}

/** What the line goes on with where an edit parts it: all that stood behind goes to another one. */
function lineEnding({ content, openStart, openEnd }: Slice): PmNode | null {
  let line = openStart ? content.firstChild : null
  let isParted = openStart !== openEnd || content.childCount > 1
  for (let depth = 1; line && depth < openStart; depth++) {
    isParted ||= line.childCount > 1
    line = line.firstChild
  }
  return isParted && line?.isTextblock && line.children.every(({ isText }) => isText) ? line : null
}

/** Whether lines come in before one that stays whole: it keeps its letters, and others who work in it find it again. */
function isBeforeLine({ before, from, to, slice: { content, openEnd } }: Replacement): boolean {
  if (from !== to || !openEnd || before.resolve(from).parentOffset) return false
  let last = content.lastChild
  for (let depth = 1; last && depth < openEnd; depth++) last = last.lastChild
  return !!last?.isTextblock && !last.childCount && last !== content.firstChild
}

/** Gives the blocks around the changed letters, from the top. */
function writeLetters(
  { type, mapping }: ProsemirrorBinding,
  replacement: Replacement,
  childrenOf: Children,
): readonly Y.XmlElement[] | null {
  const { before, to, slice } = replacement
  const from = startOf(replacement)
  const place = from !== null && from <= to && textAt(type, before, from, childrenOf)
  if (!place) return null
  const { text, at, blocks } = place
  const { parent, parentOffset } = before.resolve(from)
  if (lettersOf(text) !== shownIn(parent, parentOffset - at, text)) return null
  const ending = lineEnding(slice)
  const length = ending ? text.length - at : Math.min(to - from, text.length - at)
  const isAll = length === to - replacement.from && isLettersOnly(slice)
  const typed = ending?.children ?? (isAll ? slice.content.content : [])
  if (!length && !typed.length) return null
  if (length) text.delete(at, length)
  if (typed.length) text.insert(at, typed.map(node => node.text).join(''))
  // The binding takes what it has noted of a block for what stands there.
  for (const block of [text, ...blocks]) mapping.delete(block)
  return blocks
}

/** Letters that were deleted in lines that stay, from the last to the first. */
function deletedLetters(before: PmNode, changes: StepMap): { from: number; to: number }[] {
  const found: { from: number; to: number }[] = []
  changes.forEach((start, end) => {
    if (start === end) return
    before.nodesBetween(start, end, (node, pos) => {
      if (node.isText) found.push({ from: Math.max(start, pos), to: Math.min(end, pos + node.nodeSize) })
      return !node.isTextblock || pos < start
    })
  })
  return found.reverse()
}

/** Where an edit also changes lines or rows, as when all tracked changes are accepted. Gives the blocks around each text. */
function deleteLetters(
  { type, mapping }: ProsemirrorBinding,
  before: PmNode,
  changes: StepMap,
  childrenOf: Children,
): (readonly Y.XmlElement[])[] {
  const known = new Map<Y.XmlText, Y.XmlElement[] | null>()
  for (const { from, to } of deletedLetters(before, changes)) {
    const place = textAt(type, before, from, childrenOf)
    if (!place) continue
    const { text, at, blocks } = place
    if (!known.has(text)) {
      const { parent, parentOffset } = before.resolve(from)
      const isShown = lettersOf(text) === shownIn(parent, parentOffset - at, text)
      known.set(text, isShown ? blocks : null)
      if (isShown) for (const block of [text, ...blocks]) mapping.delete(block)
    }
    if (known.get(text)) text.delete(at, to - from)
  }
  return [...known.values()].filter(blocks => blocks !== null)
}

/**
 * Before the binding writes the edit. It adds the looks, and whatever is more than letters; `note` is to be called when it has. `keptLines`
 * are those that go on behind new ones.
 */
export function writeTyped(
  binding: ProsemirrorBinding,
  { before, replacements, changes, mapping }: Edit,
  now: PmNode,
): { keptLines: KeptLines; note: (doc: PmNode) => void } {
  const keptLines = new Map<PmNode, PmNode>()
  const written = new Map<Y.XmlElement, readonly Y.XmlElement[]>()
  const childrenOf = childrenAsTheyAre()
  for (const blocks of changes ? deleteLetters(binding, before, changes, childrenOf) : [])
    written.set(blocks.at(-1)!, blocks)
  for (const replacement of replacements) {
    if (isBeforeLine(replacement)) {
      const { before, to } = replacement
      keptLines.set(now.resolve(mapping.map(to)).parent, before.resolve(to).parent)
      continue
    }
    const blocks = writeLetters(binding, replacement, childrenOf)
    if (blocks) written.set(blocks.at(-1)!, blocks)
  }
  const note = (doc: PmNode) => {
    const childrenOf = childrenAsTheyAre()
    for (const blocks of written.values()) noteBlocks(binding, doc, blocks, childrenOf)
  }
  return { keptLines, note }
}
