// Items of lists, in texts and on slides: an empty one comes, goes and changes its level alone, and one that went up goes back
// alone. So does one that was begun above them. All others keep their level.
import { Extension } from '@tiptap/core'
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, Selection, type Transaction } from '@tiptap/pm/state'
import { type Mappable, ReplaceAroundStep, type Transform } from '@tiptap/pm/transform'
import { highlighted } from './selectedParagraphs'

export const isList = ({ type }: PmNode) => type.name.endsWith('List')
export const isItem = ({ type }: PmNode) => type.name.endsWith('Item')

export const isAlike = (list: PmNode | null, next: PmNode | null): boolean =>
  !!list &&
  !!next &&
  isList(list) &&
  next.type === list.type &&
  next.attrs.listStyle === list.attrs.listStyle &&
  next.attrs.type === list.attrs.type

/** After a deletion at `pos`: lists that have met in one item are one, or both would begin with the same number. */
export function joinLists<Change extends Transform>(tr: Change, pos: number): Change {
  const $pos = tr.doc.resolve(pos)
  for (let { depth } = $pos; depth > 1; depth--) {
    const end = $pos.after(depth)
    const isMet = isItem($pos.node(depth - 1)) && isAlike($pos.node(depth), tr.doc.resolve(end).nodeAfter)
    if (isMet) return joinLists(tr.join(end), pos)
  }
  return tr
}

/**
 * Takes out the line at `pos`, the first of a list item with others under it: these stay on their level, under the item
 * before. False for any other line, and where no item is before.
 */
export function removeAbove(tr: Transform, pos: number): boolean {
  const $pos = tr.doc.resolve(pos)
  const under = $pos.parent.maybeChild(1)
  if ($pos.index() || !isItem($pos.parent) || !under || !isList(under) || !$pos.index(-1)) return false
  const end = $pos.before() - 1 // of the item before
  const last = tr.doc.resolve(end).nodeBefore
  tr.delete(end, pos + $pos.nodeAfter!.nodeSize)
  if (isAlike(last, tr.doc.resolve(end).nodeAfter)) tr.join(end)
  return true
}

/** A key in an empty item; null where it doesn't take out the line alone. */
export function deleteEmptyItem({ selection, tr }: EditorState): Transaction | null {
  const { $head, empty } = selection
  if (!empty || $head.depth < 2 || $head.parent.content.size) return null
  const seam = $head.before(-1) - 1
  return removeAbove(tr, $head.before()) ? tr.setSelection(Selection.near(tr.doc.resolve(seam), -1)) : null
}

/**
 * Neighbours go one level deeper, and the points under the last of them from `rest` on stay where they are. False where these
 * are of another kind, such as tasks.
 */
function sinkWithout(tr: Transform, first: number, last: number, rest: number): boolean {
  const $rest = tr.doc.resolve(rest)
  if ($rest.nodeAfter!.type !== tr.doc.nodeAt(last)!.type) return false
  const isParted = $rest.index() > 0
  if (isParted) tr.split(rest)
  const under = isParted ? rest + 1 : rest - 1
  const list = tr.doc.nodeAt(under)!
  const item = tr.doc.nodeAt(last)!.copy()
  const isOne = isAlike(tr.doc.resolve(first - 1).nodeBefore, list)
  const from = isOne ? first - 2 : first - 1 // the end of the list under the item before, or of that item
  const levelled = tr.steps.length
  if (first < last) {
    const above = new Slice(Fragment.from(item.copy(Fragment.from(list.copy()))), isOne ? 2 : 1, 0)
    tr.step(new ReplaceAroundStep(from, last, first, last, above, isOne ? 0 : 1, true))
  }
  const [start, end] = [last, under].map(pos => tr.mapping.slice(levelled).map(pos))
  const isJoined = isOne || first < last
  const shell = Fragment.from(isJoined ? item : list.copy(Fragment.from(item)))
  const slice = new Slice(shell, 0, isJoined ? 0 : 1)
  const seam = start - (isJoined ? 2 : 1)
  tr.step(new ReplaceAroundStep(seam, end + 1, start + 1, end, slice, isJoined ? 1 : 2, true))
  return true
}

/**
 * An empty item goes one level deeper, and the points under it stay where they are: they were those of the item above before
 * it came between. False for any other, and where no item is before.
 */
export function sinkEmptyItem(tr: Transaction): boolean {
  const { $head, empty } = tr.selection
  if (!empty || $head.depth < 2 || $head.parent.content.size) return false
  const item = $head.node(-1)
  const isAbove = isItem(item) && !$head.index(-1) && $head.index(-2) > 0
  if (!isAbove || item.childCount !== 2 || !isList(item.child(1))) return false
  const pos = $head.before(-1)
  return sinkWithout(tr, pos, pos, $head.after() + 1)
}

/**
 * An item that went up a level, or was begun above others, and the first of the points that came under it so. Both are places in
 * them.
 */
interface Raised {
  item: number
  rest: number | null
}

interface RaisedChange {
  added: readonly Raised[]
  /** Those that went back. */
  done: readonly Raised[]
}

/** What was known of the items in a list before something took that back: undo and redo bring the list again as it was. */
interface FormerList {
  /** Before the list. */
  pos: number
  list: PmNode
  /** Places from there. */
  raised: readonly Raised[]
}

interface Known {
  raised: readonly Raised[]
  /** The latest comes last. */
  former: readonly FormerList[]
}

/** As many steps lead back. */
const FORMER = 20

/** As many items are known, the latest ones: each change of the text moves their places. */
const RAISED = 200

const raisedItems = new PluginKey<Known>('raisedItems')

const movedBy = ({ item, rest }: Raised, by: number): Raised => ({
  item: item + by,
  rest: rest === null ? null : rest + by,
})

/** The outermost lists around the items, each with what is known of it. */
function formerLists(doc: PmNode, raised: readonly Raised[]): FormerList[] {
  const found = new Map<number, Raised[]>()
  for (const each of raised) {
    const $item = doc.resolve(each.item)
    const depth = Array.from({ length: $item.depth }, (_, i) => i + 1).find(i => isList($item.node(i)))
    if (!depth) continue
    const pos = $item.before(depth)
    found.set(pos, [...(found.get(pos) ?? []), movedBy(each, -pos)])
  }
  return [...found].map(([pos, raised]) => ({ pos, list: doc.nodeAt(pos)!, raised }))
}

function changeRaised(tr: Transaction, { added = [], done = [] }: Partial<RaisedChange>): void {
  const before: RaisedChange | undefined = tr.getMeta(raisedItems)
  tr.setMeta(raisedItems, {
    added: [...(before?.added ?? []), ...added],
    done: [...(before?.done ?? []), ...done],
  })
}

interface RaisedOptions {
  mappingOf: (tr: Transaction) => Mappable
  /** Whether it shows what the shared document has, as undo does. */
  isTakenOver: (tr: Transaction) => boolean
}

/** Remembers which points only came under an item because that went up or was begun there: they stay where they are when it goes down. */
export const RaisedItems = Extension.create<RaisedOptions>({
  name: 'raisedItems',
  addOptions: () => ({
    mappingOf: ({ mapping }) => mapping,
    isTakenOver: tr => !!tr.getMeta('preventUpdate'),
  }),
  addProseMirrorPlugins() {
    const { mappingOf, isTakenOver } = this.options
    return [
      new Plugin<Known>({
        key: raisedItems,
        state: {
          init: () => ({ raised: [], former: [] }),
          apply(tr, before) {
            const change: RaisedChange | undefined = tr.getMeta(raisedItems)
            if (!tr.docChanged && !change) return before
            const mapping = mappingOf(tr)
            const place = (pos: number) => {
              const { pos: now, deletedAcross } = mapping.mapResult(pos, -1)
              return deletedAcross ? null : now
            }
            const isBack = isTakenOver(tr)
            const moved = (each: FormerList) => ({ ...each, pos: mapping.map(each.pos, -1) })
            const isIn = (doc: PmNode, { pos, list }: FormerList) => !!doc.nodeAt(pos)?.eq(list)
            const lists = isBack || change?.done.length ? formerLists(tr.before, before.raised) : []
            const left = lists.filter(each => !isIn(tr.doc, moved(each)))
            const former = [...before.former, ...left].slice(-FORMER)
            // Only a list that comes back: of one that stays, all is known still, and would be known twice.
            const again = isBack
              ? former.findLast(each => !isIn(tr.before, each) && isIn(tr.doc, moved(each)))
              : undefined
            const returned = again?.raised.map(raised => movedBy(raised, moved(again).pos)) ?? []
            const known = before.raised.flatMap(raised => {
              const item = change?.done.includes(raised) ? null : place(raised.item)
              const isKnown = item !== null && !returned.some(each => each.item === item)
              return isKnown ? [{ item, rest: raised.rest && place(raised.rest) }] : []
            })
            const raised = [...known, ...returned, ...(change?.added ?? [])].slice(-RAISED)
            return { raised, former: former.map(moved) }
          },
        },
      }),
    ]
  },
})

/** To be asked before the item at `last` goes up, with the points behind it; what it answers, after that. */
export function noteRaised(tr: Transaction, last: number): (() => void) | null {
  const $last = tr.doc.resolve(last)
  if (!isItem($last.node(-1))) return null
  const behind = last + $last.nodeAfter!.nodeSize
  const steps = tr.steps.length
  return () => {
    const place = (pos: number) => tr.mapping.slice(steps).map(pos + 1, -1)
    const rest = behind < $last.end() ? place(behind) : null
    changeRaised(tr, { added: [{ item: place(last), rest }] })
  }
}

/** After a line of an item was parted: the new one below stands above the points that stood under both. */
export function noteBegun(tr: Transaction): void {
  const { $head } = tr.selection
  const item = $head.depth > 1 ? $head.node(-1) : null
  const under = item && isItem(item) && !$head.index(-1) ? item.maybeChild(1) : null
  if (under && isList(under))
    changeRaised(tr, { added: [{ item: $head.start(-1), rest: $head.after() + 2 }] })
}

/**
 * Neighbours of which the last went up, or was begun there, go down without the points that came under it so. False for any others,
 * and where these points are selected as well.
 */
export function sinkRaised(state: EditorState, tr: Transaction, first: number, last: number): boolean {
  const raised = raisedItems.getState(state)?.raised.findLast(({ item }) => item === last + 1)
  if (!raised || !tr.doc.resolve(first).index()) return false
  const { rest } = raised
  if (rest !== null && highlighted(tr.selection).to > rest) return false
  changeRaised(tr, { done: [raised] })
  const $rest = rest === null ? null : tr.doc.resolve(rest)
  const isUnder = !!$rest && $rest.depth > 2 && isItem($rest.parent) && $rest.before(-2) === last
  return isUnder && sinkWithout(tr, first, last, $rest.before())
}
