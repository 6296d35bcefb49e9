// Letters change as the user changed them. The binding only compares the texts of a line: a word that replaces another
// would keep the letters that both have, and lose them when someone else deletes the old word meanwhile.
import { Fragment, type Node as PmNode, type ResolvedPos, type Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { AddMarkStep, Mapping, RemoveMarkStep, ReplaceStep, StepMap } from '@tiptap/pm/transform'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { isFromSync, joinedChanges, toldMapping } from '../../positions'
import { ACCEPTED, REJECTED, SETTLED, TRACK_SKIP } from '../../schema/trackSkip'
import { writeBesideGone } from './besideGone'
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

/** By the lines that an edit writes, those that they were: of a text that is replaced whole, all others are gone. */
export const KNOWN_LINES = 'knownLines'

/** For an edit of this device that counts as one from elsewhere in all else. */
export const writtenHere = (tr: Transaction): Transaction => tr.setMeta(key, true)

/** Whether the editor alone has made it of what has arrived, such as merged cells that end with their table. */
export const followsFromOthers = ({ root }: Edit): boolean => !isOwn(root)

const isLettersOnly = ({ content, openStart, openEnd }: Slice): boolean =>
  !openStart && !openEnd && content.content.every(node => node.isText)

function changesLettersOnly({ before, from, to, slice }: Replacement): boolean {
  const { parent, parentOffset: start } = before.resolve(from)
  const end = start + to - from
  return (
    isLettersOnly(slice) && end <= parent.content.size && parent.textBetween(start, end).length === to - from
  )
}

/** Whether all that it does is to take something out of a line, with an object in it. */
function takesObject({ before, from, to, slice }: Replacement): boolean {
  const $from = before.resolve(from)
  if (slice.size || from === to || !$from.parent.isTextblock || to > $from.end()) return false
  return before.slice(from, to).content.content.some(({ isText }) => !isText)
}

/** Whether its user has only written in lines, be it over all that one of them had: none of its words stand in another one then. */
export const writesInLines = ({ replacements, isMending }: Edit): boolean =>
  !isMending && !!replacements.length && replacements.every(changesLettersOnly)

const isDecision = (tr: Transaction): boolean =>
  [ACCEPTED, REJECTED, SETTLED].includes(tr.getMeta(TRACK_SKIP))

const isOwn = (tr: Transaction): boolean => !isFromSync(tr) || !!tr.getMeta(key)

function replacementsOf(tr: Transaction): Replacement[] {
  if (!isOwn(tr) || toldMapping(tr) !== tr.mapping) return []
  const found: Replacement[] = []
  for (const [i, step] of tr.steps.entries()) {
    if (step instanceof AddMarkStep || step instanceof RemoveMarkStep) continue // tracked typing: letters and their mark
    if (!(step instanceof ReplaceStep)) return []
    const { from, to, slice } = step
    found.push({ before: tr.docs[i], from, to, slice })
  }
  // Each must leave the shared letters as the next one finds them. An object goes by itself: the words on its sides stay as they are.
  return (found.length === 1 && !takesObject(found[0])) || found.every(changesLettersOnly) ? found : []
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
        const mapping = toldMapping(tr)
        if (last?.root === root)
          return {
            ...last,
            mapping: new Mapping([...last.mapping.maps, ...mapping.maps]),
            looks: [...mapped(last.looks, mapping), ...looks],
          }
        const event = tr.getMeta('uiEvent')
        const isMending = !!tr.getMeta(key)
        const { before } = tr
        const replacements = replacementsOf(tr)
        const changes = replacements.length || !isOwn(tr) ? null : joinedChanges(tr, isDecision(tr))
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

/** From the top to the line. */
function blocksAround(
  fragment: Y.XmlFragment,
  $pos: ResolvedPos,
  childrenOf: Children,
): Y.XmlElement[] | null {
  if (!$pos.parent.isTextblock) return null
  const blocks: Y.XmlElement[] = []
  for (let depth = 0; depth < $pos.depth; depth++) {
    const block = childrenOf(blocks.at(-1) ?? fragment)[$pos.index(depth)]
    if (!(block instanceof Y.XmlElement) || block.nodeName !== $pos.node(depth + 1).type.name) return null
    blocks.push(block)
  }
  return blocks
}

/** `isBehind`: between two texts, the place is in the second one. */
function textAt(
  fragment: Y.XmlFragment,
  doc: PmNode,
  pos: number,
  childrenOf: Children,
  isBehind: boolean,
): TextPlace | null {
  const $pos = doc.resolve(pos)
  const blocks = blocksAround(fragment, $pos, childrenOf)
  if (!blocks) return null
  let at = $pos.parentOffset
  const children = childrenOf(blocks.at(-1)!)
  for (const [i, text] of children.entries()) {
    const length = text instanceof Y.XmlText ? text.length : 1
    const isNext = isBehind && at === length && children[i + 1] instanceof Y.XmlText
    if (text instanceof Y.XmlText && at <= length && !isNext) return { text, at, blocks }
    at -= length
  }
  return null
}

/** The texts that letters belong to, from the first to the last. */
function textsIn(
  fragment: Y.XmlFragment,
  doc: PmNode,
  { from, to }: { from: number; to: number },
  childrenOf: Children,
): (TextPlace & { from: number; length: number })[] {
  const found: (TextPlace & { from: number; length: number })[] = []
  while (from < to) {
    const place = textAt(fragment, doc, from, childrenOf, true)
    const length = place ? Math.min(to - from, place.text.length - place.at) : 0
    if (!length) break
    found.push({ ...place!, from, length })
    from += length
  }
  return found
}

/** Gives the blocks around the object that was there; null where the shared line has another one. */
function deleteObject(fragment: Y.XmlFragment, doc: PmNode, pos: number): Y.XmlElement[] | null {
  const $pos = doc.resolve(pos)
  const blocks = blocksAround(fragment, $pos, parent => parent.toArray())
  const line = blocks?.at(-1)
  let at = $pos.parentOffset
  for (const [index, child] of line?.toArray().entries() ?? []) {
    if (child instanceof Y.XmlElement && !at) {
      if (child.nodeName !== $pos.nodeAfter!.type.name) return null
      line!.delete(index, 1)
      return blocks
    }
    at -= child instanceof Y.XmlText ? child.length : 1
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

/**
 * Whether lines come in or go before one that stays, whole or from some place on: it keeps its letters, and others who work in it find it
 * again.
 */
function isBeforeLine({ before, from, to, slice: { content, openStart, openEnd } }: Replacement): boolean {
  const [$from, $to] = [before.resolve(from), before.resolve(to)]
  const isCut = from < $to.start() && $to.parent.isTextblock
  if (!openEnd || (from === to ? $from.parentOffset > 0 : !isCut)) return false
  let [first, last] = [content.firstChild, content.lastChild]
  for (let depth = 1; depth < openStart; depth++) first = first?.firstChild ?? null
  for (let depth = 1; depth < openEnd; depth++) last = last?.lastChild ?? null
  return !!last?.isTextblock && !last.childCount && (last !== first || (isCut && !openStart))
}

/** Whether this device has written all that stands before a place in a text, and above what follows. */
function isWrittenBefore({ text, at }: TextPlace): boolean {
  const above: Y.Item[] = []
  let rest = at
  let next = text._start
  for (; next && rest > 0; next = next.right)
    if (!next.deleted && next.countable) {
      above.push(next)
      rest -= next.length
    }
  while (next && (next.deleted || !next.countable)) next = next.right
  if (!next || rest < 0 || !above.length) return false
  const stood = [next, ...above]
  const stands = ({ client, clock }: Y.ID) =>
    stood.some(({ id, length }) => id.client === client && clock >= id.clock && clock < id.clock + length)
  const { clientID } = text.doc!
  return above.every(({ id, rightOrigin }) => id.client === clientID && !!rightOrigin && stands(rightOrigin))
}

/**
 * Whether the second half of a line that an edit parts has what stood below that in its block, such as the points under one: that half
 * stays with all of this, and the first one is written anew. So it does where the first one was written above it, as a new line.
 */
function goesOnBelow(
  { before, from, to, slice: { openStart, openEnd } }: Replacement,
  placeAt: (pos: number) => TextPlace | null,
): boolean {
  const $to = before.resolve(to)
  if (openStart !== openEnd || !$to.parent.isTextblock || !$to.sameParent(before.resolve(from))) return false
  const place = from === to ? placeAt(to) : null
  if (place && place.at === $to.parentOffset && isWrittenBefore(place)) return true
  const depths = Array.from({ length: openEnd - 1 }, (_, i) => $to.depth - 1 - i)
  return depths.some(depth => $to.index(depth) < $to.node(depth).childCount - 1)
}

/** Gives the blocks around the changed letters, from the top. */
function writeLetters(
  { type, mapping }: ProsemirrorBinding,
  replacement: Replacement,
  childrenOf: Children,
): readonly Y.XmlElement[] | null {
  const { before, to, slice } = replacement
  const from = startOf(replacement)
  const place = from !== null && from <= to && textAt(type, before, from, childrenOf, from < to)
  if (!place) return null
  const { text, at, blocks } = place
  const { parent, parentOffset } = before.resolve(from)
  if (lettersOf(text) !== shownIn(parent, parentOffset - at, text)) return null
  const ending = lineEnding(slice)
  const placeAt = () => place
  if (
    ending &&
    !ending.childCount &&
    parentOffset < parent.content.size &&
    goesOnBelow(replacement, placeAt)
  ) {
    const length = to - from + at
    if (parentOffset !== at || !length || length > text.length) return null
    text.delete(0, length)
    for (const block of [text, ...blocks]) mapping.delete(block)
    return blocks
  }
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

/** Letters and objects that were deleted in lines that stay, from the last to the first. */
function deletedInLines(before: PmNode, changes: StepMap): { from: number; to: number; isText: boolean }[] {
  const found: { from: number; to: number; isText: boolean }[] = []
  changes.forEach((start, end, newStart, newEnd) => {
    if (start === end) return
    const isGone = newStart === newEnd // an object that looks different is written in place of itself
    before.nodesBetween(start, end, (node, pos) => {
      const { isText, isInline, nodeSize } = node
      if (isText || (isInline && isGone))
        found.push({ from: Math.max(start, pos), to: Math.min(end, pos + nodeSize), isText })
      return !node.isTextblock || pos < start
    })
  })
  return found.reverse()
}

/** Where an edit also changes lines or rows, as when all tracked changes are accepted. Gives the blocks around each text. */
function deleteInLines(
  { type, mapping }: ProsemirrorBinding,
  before: PmNode,
  changes: StepMap,
  childrenOf: Children,
  onObject: (line: Y.XmlElement, pos: number) => void,
): (readonly Y.XmlElement[])[] {
  const known = new Map<Y.XmlText | Y.XmlElement, Y.XmlElement[] | null>()
  for (const { from, to, isText } of deletedInLines(before, changes)) {
    if (!isText) {
      const around = deleteObject(type, before, from)
      for (const block of around ?? []) mapping.delete(block)
      if (around) known.set(around.at(-1)!, around)
      if (around) onObject(around.at(-1)!, from)
      continue
    }
    for (const { text, at, blocks, from: start, length } of textsIn(type, before, { from, to }, childrenOf)) {
      if (!known.has(text)) {
        const { parent, parentOffset } = before.resolve(start)
        const isShown = lettersOf(text) === shownIn(parent, parentOffset - at, text)
        known.set(text, isShown ? blocks : null)
        if (isShown) for (const block of [text, ...blocks]) mapping.delete(block)
      }
      if (known.get(text)) text.delete(at, length)
    }
  }
  return [...known.values()].filter(blocks => blocks !== null)
}

/** By a present line, the one that it was, where a decision on tracked changes has only taken marks or some words from it. */
function* decidedLines(before: PmNode, changes: StepMap, now: PmNode): Generator<[now: PmNode, old: PmNode]> {
  const lines: [line: PmNode, pos: number][] = []
  before.descendants((line, pos) => {
    if (line.isTextblock && line.childCount) lines.push([line, pos])
    return !line.isTextblock
  })
  for (const [old, pos] of lines) {
    const at = changes.map(pos)
    const line = at < now.content.size ? now.nodeAt(at) : null
    if (!line?.isTextblock || !line.childCount) continue
    // Where lines were joined, what stands here is not its own alone.
    const isAllOfIt =
      changes.map(pos + 1, -1) === at + 1 && changes.map(pos + old.nodeSize - 1) === at + line.nodeSize - 1
    if (isAllOfIt || line.textContent === old.textContent) yield [line, old]
  }
}

/**
 * Before the binding writes the edit. It adds the looks, and whatever is more than letters; `note` is to be called when it has. `keptLines`
 * are those that go on behind new ones.
 */
export function writeTyped(
  binding: ProsemirrorBinding,
  { root, before, replacements, changes, mapping }: Edit,
  now: PmNode,
): { keptLines: KeptLines; note: (doc: PmNode) => void } {
  const known: KeptLines['lines'] | undefined = root.getMeta(KNOWN_LINES)
  if (known) return { keptLines: { lines: known, parted: new Set(), areAll: true }, note: () => undefined }
  const lines = new Map(changes && isDecision(root) ? decidedLines(before, changes, now) : [])
  const parted = new Set<PmNode>()
  const written = new Map<Y.XmlElement, readonly Y.XmlElement[]>()
  const childrenOf = childrenAsTheyAre()
  /** Those in which an object has gone, by what they are now. */
  const without = new Map<Y.XmlElement, PmNode>()
  const onObject = (line: Y.XmlElement, pos: number) =>
    without.set(line, now.resolve(mapping.map(pos)).parent)
  const deleteIn = (before: PmNode, changes: StepMap) => {
    for (const blocks of deleteInLines(binding, before, changes, childrenOf, onObject))
      written.set(blocks.at(-1)!, blocks)
  }
  if (changes) deleteIn(before, changes)
  for (const replacement of replacements) {
    const { before, from, to } = replacement
    const line = before.resolve(to).parent
    const isBefore = isBeforeLine(replacement)
    const placeAt = (pos: number) => textAt(binding.type, before, pos, childrenOf, false)
    const isAbove = !isBefore && !!lineEnding(replacement.slice) && goesOnBelow(replacement, placeAt)
    if (isAbove && before.resolve(to).parentOffset === line.content.size) {
      const above = now.resolve(mapping.map(from, -1)).parent
      for (const sign of [line, above, above.firstChild]) if (sign) parted.add(sign)
    } else if (isBefore || isAbove) lines.set(now.resolve(mapping.map(to)).parent, line)
    if (isBefore) {
      // The line stays from there on.
      const start = before.resolve(to).start()
      if (from < start) deleteIn(before, new StepMap([start, to - start, 0]))
      if (from === to || !before.resolve(from).parent.isTextblock) continue
    }
    const blocks = writeLetters(binding, replacement, childrenOf)
    if (blocks) written.set(blocks.at(-1)!, blocks)
  }
  for (const [line, node] of without) writeBesideGone(binding, line, node)
  writeBesideGone(binding, binding.type, now)
  const note = (doc: PmNode) => {
    const childrenOf = childrenAsTheyAre()
    for (const blocks of written.values()) noteBlocks(binding, doc, blocks, childrenOf)
  }
  return { keptLines: { lines, parted }, note }
}
