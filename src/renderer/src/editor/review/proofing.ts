// Proofing while people write: words go to the host's dictionaries, findings are underlined and follow the text.
import { type Editor, Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin, PluginKey, TextSelection, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { bridge } from '../../../../bridge'
import {
  blocksInSight,
  mappingOf,
  moveDecorations,
  onScreenOnly,
  onScrolled,
  type TextBlock,
  textBlocks,
} from '../positions'
import { asSpelt, findIssues, issuesIn, type ProofIssue, readBlock } from './proofingRules'

/** Shared with the panes: they may change the first four and the ignored ones, and then call `refresh`. */
export interface ProofingStorage {
  enabled: boolean
  grammar: boolean // whether findings of the writing rules are underlined too
  bad: Set<string> // words that the dictionaries refuse
  known: Set<string> // words that have been sent to them
  ignored: Set<string> // keys of `ignoreKey`
  issues: ProofIssue[] // the findings of the last check, moved with every edit since
  refresh: () => void
  onChecked: Set<() => void>
}

interface ProofingOptions {
  /** Answers those of the words that no dictionary has. */
  check: (words: string[]) => Promise<string[]>
}

declare module '@tiptap/core' {
  interface Storage {
    proofing: ProofingStorage
  }
}

const FIRST_CHECK = 300 // ms after the view appears
const PAUSE = 600 // ms without typing
/** How long a check may work before keys and frames get their turn, in ms, and how many blocks it redraws at once. */
const SLICE = 4
const BLOCKS_AT_ONCE = 25

/** The blocks whose underlines are drawn anew. */
const key = new PluginKey<DecorationSet>('proofing')

export const Proofing = Extension.create<ProofingOptions, ProofingStorage>({
  name: 'proofing',
  addOptions: () => ({ check: async words => (await bridge?.spell.check(words)) ?? [] }),
  addStorage: () => ({
    enabled: true,
    grammar: true,
    bad: new Set(),
    known: new Set(),
    ignored: new Set(),
    issues: [],
    refresh() {
      // Without a view there is nothing to underline.
    },
    onChecked: new Set(),
  }),
  onTransaction({ transaction, appendedTransactions }) {
    for (const tr of [transaction, ...appendedTransactions])
      if (tr.docChanged) this.storage.issues = moveIssues(this.storage.issues, tr)
  },
  addProseMirrorPlugins() {
    const { storage, options } = this
    return [
      new Plugin<DecorationSet>({
        key,
        state: {
          init: () => DecorationSet.empty,
          apply(tr, underlines) {
            const blocks: TextBlock[] | undefined = tr.getMeta(key)
            if (blocks) return redraw(underlines, tr.doc, blocks, storage)
            return moveDecorations(underlines, tr)
          },
        },
        view(view) {
          let timer: ReturnType<typeof setTimeout> | undefined
          const schedule = (wait: number) => {
            clearTimeout(timer)
            timer = setTimeout(() => checkWords(view, storage, options.check), wait)
          }
          const stopWatching = onScrolled(view, () => drawIssues(view, textBlocks(view.state.doc), storage))
          storage.refresh = () => schedule(0)
          schedule(FIRST_CHECK)
          return {
            update(_view, before) {
              if (view.state.doc !== before.doc) schedule(PAUSE)
            },
            destroy() {
              clearTimeout(timer)
              stopWatching()
            },
          }
        },
      }),
      onScreenOnly(state => key.getState(state)),
    ]
  },
})

/** Findings keep their identity, so that a dialog which shows one still points at its text. */
function moveIssues(issues: ProofIssue[], tr: Transaction): ProofIssue[] {
  const mapping = mappingOf(tr)
  return issues.filter(issue => {
    issue.from = mapping.map(issue.from, 1)
    issue.to = mapping.map(issue.to, -1)
    return issue.from < issue.to
  })
}

const isUnderlined = (issue: ProofIssue, { enabled, grammar }: ProofingStorage) =>
  enabled && (issue.kind === 'spelling' || (issue.kind === 'grammar' && grammar))

const underline = ({ kind, from, to, text }: ProofIssue) =>
  Decoration.inline(
    from,
    to,
    { nodeName: 'span', class: kind === 'spelling' ? 'spell-error' : 'grammar-error', 'data-issue': text },
    { kind, text },
  )

const underlinesOf = (storage: ProofingStorage) => (block: TextBlock) =>
  issuesIn(block.node, block.pos, storage.bad, storage.ignored)
    .filter(issue => isUnderlined(issue, storage))
    .map(underline)

const underlinesIn = (set: DecorationSet, { node, pos }: TextBlock) =>
  set.find(pos + 1, pos + node.nodeSize - 1)

function redraw(
  set: DecorationSet,
  doc: PmNode,
  blocks: TextBlock[],
  storage: ProofingStorage,
): DecorationSet {
  const old = blocks.flatMap(block => underlinesIn(set, block))
  return set.remove(old).add(doc, blocks.flatMap(underlinesOf(storage)))
}

/** Whether a block shows what it should: most do after a check, and are left alone. */
function isDrawn(set: DecorationSet, block: TextBlock, storage: ProofingStorage): boolean {
  const shown = underlinesIn(set, block)
  const wanted = underlinesOf(storage)(block)
  return (
    shown.length === wanted.length &&
    wanted.every(({ from, to, spec }) =>
      shown.some(
        other =>
          other.from === from &&
          other.to === to &&
          other.spec.kind === spec.kind &&
          other.spec.text === spec.text,
      ),
    )
  )
}

/** Waits until the page has nothing to do for keys and frames, but no longer than half a second. */
const pause = () =>
  new Promise<void>(resolve => {
    if (typeof requestIdleCallback === 'function') requestIdleCallback(() => resolve(), { timeout: 500 })
    else setTimeout(resolve)
  })

/**
 * Goes over the text blocks in slices. `work` says when it has done enough for now. False when the document changed on
 * the way: the check after that change begins anew, so that no key waits for this one.
 */
async function inSlices(
  view: EditorView,
  blocks: readonly TextBlock[],
  work: (block: TextBlock) => boolean,
): Promise<boolean> {
  const { doc } = view.state
  let until = 0
  for (const block of blocks) {
    if (performance.now() > until) {
      await pause()
      if (view.isDestroyed || view.state.doc !== doc) return false
      until = performance.now() + SLICE
    }
    if (work(block)) until = 0
  }
  return true
}

/** Sends the words that are new, then underlines. Completes when the check is done or a later one takes over. */
export async function checkWords(
  view: EditorView,
  storage: ProofingStorage,
  check: ProofingOptions['check'],
): Promise<void> {
  const { doc } = view.state
  const blocks = textBlocks(doc)
  const words = new Set<string>()
  const isRead = await inSlices(view, blocks, ({ node }) => {
    for (const { text } of readBlock(node).words)
      if (text.length > 1 && !storage.known.has(text)) words.add(text)
    return false
  })
  if (!isRead) return
  if (words.size) {
    let bad: string[]
    try {
      bad = await check([...words])
    } catch (error) {
      console.error('[proof]', error)
      return // the same words are sent again at the next check
    }
    for (const word of words) storage.known.add(word)
    for (const word of bad) storage.bad.add(word)
  }
  if (view.isDestroyed || view.state.doc !== doc) return
  storage.issues = findIssues(doc, storage.bad, storage.ignored)
  if (!(await drawIssues(view, blocks, storage))) return
  for (const listener of storage.onChecked) listener()
}

/**
 * Underlines what is on screen or near it, a few blocks at a time: each change makes the browser lay out all pages.
 * Scrolling brings the rest. False when the document changed on the way.
 */
async function drawIssues(
  view: EditorView,
  blocks: readonly TextBlock[],
  storage: ProofingStorage,
): Promise<boolean> {
  const [first, last] = blocksInSight(view, blocks)
  const underlines = () => key.getState(view.state) ?? DecorationSet.empty
  // What is out of sight is only looked at where it shows something, which may be wrong by now.
  const candidates = blocks.filter(
    (block, i) => (i >= first && i <= last) || underlinesIn(underlines(), block).length > 0,
  )
  let stale: TextBlock[] = []
  const draw = () => {
    if (stale.length) view.dispatch(view.state.tr.setMeta(key, stale).setMeta('addToHistory', false))
    stale = []
  }
  const isDone = await inSlices(view, candidates, block => {
    if (!isDrawn(underlines(), block, storage)) stale.push(block)
    if (stale.length < BLOCKS_AT_ONCE) return false
    draw()
    return true
  })
  if (isDone) draw()
  return isDone
}

export function proofStorage(editor: Editor): ProofingStorage {
  return editor.storage.proofing
}

/** Puts a text in place of a finding, or nothing for an empty one. False when the finding's text is gone. */
export function replaceIssue(
  editor: Editor,
  { from, to, text: found }: Pick<ProofIssue, 'from' | 'to'> & { text?: string },
  text: string,
): boolean {
  const { tr, doc, schema } = editor.state
  if (to > doc.content.size) return false
  const shown = doc.textBetween(from, to, '\n', ({ type }) => (type.spec.isPlace ? '' : '\ufffc'))
  if (found !== undefined && asSpelt(shown) !== asSpelt(found)) return false
  const places: PmNode[] = []
  doc.nodesBetween(from, to, node => {
    if (node.type.spec.isPlace) places.push(node)
  })
  tr.replaceWith(from, to, [...(text ? [schema.text(text, doc.nodeAt(from)?.marks)] : []), ...places])
  editor.view.dispatch(tr)
  return true
}

export function selectIssue(editor: Editor, { from, to }: Pick<ProofIssue, 'from' | 'to'>): void {
  const { tr } = editor.state
  editor.view.dispatch(tr.setSelection(TextSelection.create(tr.doc, from, to)).scrollIntoView())
}
