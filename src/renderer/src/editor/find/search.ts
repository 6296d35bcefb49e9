// The search of an editor: its hits, the current one, and replacing them.
import { type Editor, Extension } from '@tiptap/core'
import {
  type EditorState,
  Plugin,
  PluginKey,
  type SelectionBookmark,
  TextSelection,
  type Transaction,
} from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import {
  blocksInSight,
  makeDecorations,
  mappingOf,
  onScreenOnly,
  onScrolled,
  remakeDecorations,
  type TextBlock,
  textBlocks,
} from '../positions'
import { mayDispatch } from '../review'
import { isDeleted } from '../schema'
import { asOneStep } from '../undo/steps'
import { replaceInEntries } from './entries'
import { createSearch, type DocumentSearch, type SearchMatch, type SearchOptions } from './model/find'
import { replacementNodes } from './model/replace'

export interface SearchState {
  query: string
  options: SearchOptions
  matches: SearchMatch[]
  index: number
  decorations: DecorationSet
  search: DocumentSearch
  /** The stretch whose hits are highlighted when there are too many to draw them all. */
  sight: Stretch | null
  /** While a hit is selected: it, and what was selected before the search went there. */
  away: (Stretch & { home: SelectionBookmark }) | null
}

interface Stretch {
  from: number
  to: number
}

type SearchChange = Partial<Pick<SearchState, 'query' | 'options' | 'index' | 'sight' | 'away'>>

const key = new PluginKey<SearchState>('search')

/** One letter has a hundred thousand hits in a book: past this many, only those in sight are highlighted. */
const MOST_DRAWN = 1000

const noSearch = (): SearchState => ({
  query: '',
  options: {},
  matches: [],
  index: 0,
  decorations: DecorationSet.empty,
  search: createSearch('', {}),
  sight: null,
  away: null,
})

const HIT = { class: 'search-hit' }

function highlights(search: DocumentSearch, sight: Stretch | null) {
  return ({ node, pos }: TextBlock): Decoration[] =>
    sight && (pos < sight.from || pos >= sight.to)
      ? []
      : search.hitsIn(node).map(hit => Decoration.inline(pos + 1 + hit.from, pos + 1 + hit.to, HIT))
}

function nextState(tr: Transaction, state: SearchState): SearchState {
  const change: SearchChange | undefined = tr.getMeta(key)
  if (!change && !tr.docChanged) return state
  const query = change?.query ?? state.query
  const options = change?.options ?? state.options
  const isNew = query !== state.query || options !== state.options
  const search = isNew ? createSearch(query, options) : state.search
  const matches = isNew || tr.docChanged ? search.find(tr.doc) : state.matches
  const index = Math.max(0, Math.min(change?.index ?? state.index, matches.length - 1))
  const sight = matches.length > MOST_DRAWN ? nextSight(tr, isNew ? null : state.sight, change) : null
  const make = highlights(search, sight)
  let { decorations } = state
  if (!matches.length) decorations = DecorationSet.empty
  else if (isNew || change?.sight || !state.matches.length || !sight !== !state.sight)
    decorations = makeDecorations(tr.doc, make)
  else decorations = remakeDecorations(decorations, tr, make)
  const away = change?.away === undefined ? nextAway(tr, state.away) : change.away
  return { query, options, search, matches, index, decorations, sight, away }
}

function nextAway(tr: Transaction, away: SearchState['away']): SearchState['away'] {
  if (!away || !tr.docChanged) return away
  const mapping = mappingOf(tr)
  return { from: mapping.map(away.from, 1), to: mapping.map(away.to, -1), home: away.home.map(mapping) }
}

/** Nothing is in sight until the view has looked. */
function nextSight(tr: Transaction, sight: Stretch | null, change: SearchChange | undefined): Stretch {
  if (change?.sight) return change.sight
  if (!sight) return { from: 0, to: 0 }
  const mapping = mappingOf(tr)
  return { from: mapping.map(sight.from, -1), to: mapping.map(sight.to, 1) }
}

/** Tells the state what is in sight, after a new search and after scrolling. */
function lookAround(view: EditorView) {
  let timer: ReturnType<typeof setTimeout> | undefined
  const look = () => {
    if (view.isDestroyed || !key.getState(view.state)?.sight) return
    const blocks = textBlocks(view.state.doc)
    const [first, last] = blocksInSight(view, blocks)
    const sight = { from: blocks[first].pos, to: blocks[last].pos + blocks[last].node.nodeSize }
    view.dispatch(view.state.tr.setMeta(key, { sight }).setMeta('addToHistory', false))
  }
  const stopWatching = onScrolled(view, look)
  return {
    update() {
      if (key.getState(view.state)?.sight?.to !== 0) return
      clearTimeout(timer)
      timer = setTimeout(look)
    },
    destroy() {
      clearTimeout(timer)
      stopWatching()
    },
  }
}

/** The current hit is drawn apart: stepping through thousands of hits redraws two. */
function currentHit(state: EditorState): DecorationSet | undefined {
  const hit = currentMatch(state)
  return hit && DecorationSet.create(state.doc, [Decoration.inline(hit.from, hit.to, { class: 'current' })])
}

export const Search = Extension.create({
  name: 'search',
  addProseMirrorPlugins: () => [
    new Plugin<SearchState>({
      key,
      state: { init: noSearch, apply: nextState },
      view: lookAround,
    }),
    onScreenOnly(state => key.getState(state)?.decorations),
    onScreenOnly(currentHit),
  ],
})

function currentMatch(state: EditorState): SearchMatch | undefined {
  const search = key.getState(state)
  return search?.matches[search.index]
}

export interface SearchInfo {
  count: number
  index: number
  /** The pattern was too much work and finds nothing, which the find bar says. */
  stopped: boolean
}

export function searchInfo(state: EditorState): SearchInfo {
  const search = key.getState(state)
  return {
    count: search?.matches.length ?? 0,
    index: search?.index ?? 0,
    stopped: search?.search.stopped ?? false,
  }
}

/** Starts a search. The first hit becomes current and is selected; without one, what was selected before is again. */
export function setSearch(editor: Editor, query: string, options: SearchOptions): void {
  changeSearch(editor, { query, options: { ...options }, index: 0 })
  if (currentMatch(editor.state)) reveal(editor)
  else goHome(editor)
}

/** Leaves the selection where it is. */
export const endSearch = (editor: Editor): void =>
  changeSearch(editor, { query: '', options: {}, index: 0, away: null })

/** Where the hit is still selected that the search went to. */
function awayOf(state: EditorState): SearchState['away'] {
  const away = key.getState(state)?.away
  const { from, to } = state.selection
  return away && away.from === from && away.to === to ? away : null
}

function goHome(editor: Editor): void {
  const away = awayOf(editor.state)
  if (!away) return
  const { doc, tr } = editor.state
  editor.view.dispatch(tr.setSelection(away.home.resolve(doc)).setMeta(key, { away: null }).scrollIntoView())
}

function changeSearch(editor: Editor, change: SearchChange): void {
  editor.view.dispatch(editor.state.tr.setMeta(key, change))
}

/** Moves to the next or the previous hit, from the last on to the first and back. */
export function stepSearch(editor: Editor, delta: 1 | -1): void {
  const { count, index } = searchInfo(editor.state)
  if (!count) return
  changeSearch(editor, { index: (index + delta + count) % count })
  reveal(editor)
}

function reveal(editor: Editor): void {
  const hit = currentMatch(editor.state)
  if (!hit) return
  const { selection, tr } = editor.state
  const home = awayOf(editor.state)?.home ?? selection.getBookmark()
  const away = { from: hit.from, to: hit.to, home }
  tr.setSelection(TextSelection.create(tr.doc, hit.from, hit.to)).setMeta(key, { away })
  editor.view.dispatch(tr.scrollIntoView())
}

/** Adds the replacement of one hit to a transaction. Positions are those of the document before it. */
export function replaceOne(
  editor: Editor,
  tr: Transaction,
  match: SearchMatch,
  replacement: string,
  options: SearchOptions,
): void {
  const format = options.replaceFormat ? editor.schema.marks[options.replaceFormat] : undefined
  if (!replacement && format) {
    tr.addMark(match.from, match.to, format.create())
    return
  }
  const { doc } = editor.state
  const nodes = replacementNodes(doc, match, replacement, options)
  replaceInEntries(tr, doc, match, nodes.map(({ text = '' }) => text).join(''))
  if (nodes.length) tr.replaceWith(match.from, match.to, nodes)
  else tr.delete(match.from, match.to)
}

export function replaceCurrent(editor: Editor, replacement: string): void {
  const before = editor.state.doc.content.size
  const hit = currentMatch(editor.state)
  if (!hit) return
  if (isReplaceable(editor, hit)) {
    const { tr } = editor.state
    replaceOne(editor, tr, hit, replacement, key.getState(editor.state)!.options)
    asOneStep(editor, () => editor.view.dispatch(tr))
  }
  // The new words may hold the old ones ("cat" in "cats"): the next hit is one behind them.
  const end = hit.to + editor.state.doc.content.size - before
  const { matches } = key.getState(editor.state)!
  const start = Math.max(
    0,
    matches.findIndex(({ from }) => from >= end),
  )
  const coming = [...matches.slice(start), ...matches.slice(0, start)]
  const steps = coming.findIndex(match => isReplaceable(editor, match))
  if (steps >= 0) changeSearch(editor, { index: (start + steps) % matches.length })
  reveal(editor)
}

/** Words that are struck out are still found, but stay as they are: who rejects that wants the old ones back. */
function isReplaceable({ state }: Editor, { from, to }: SearchMatch): boolean {
  let isLeft = false
  state.doc.nodesBetween(from, to, node => {
    isLeft ||= node.isInline && !isDeleted(node)
  })
  return isLeft
}

/**
 * Replaces every hit that may be changed, as one step of the undo history, and tells how many those were; null when
 * protection has refused them all, which it says itself.
 */
export function replaceAll(editor: Editor, replacement: string): number | null {
  const { matches = [], options = {} } = key.getState(editor.state) ?? {}
  const { doc } = editor.state
  const replaced = (hits: readonly SearchMatch[]) => {
    const { tr } = editor.state
    // From the last to the first, so that the places of those before stay right.
    for (const hit of hits.toReversed()) replaceOne(editor, tr, hit, replacement, options)
    // Looking for new addresses to link takes longer than all the replacing.
    return tr.setMeta('preventAutolink', true)
  }
  const hits = matches.filter(hit => isReplaceable(editor, hit))
  if (!hits.length) return 0
  const whole = replaced(hits)
  // Of a protected text, what is open.
  const isOpen = mayDispatch(editor, whole)
  const open = isOpen ? hits : hits.filter(hit => mayDispatch(editor, replaced([hit])))
  asOneStep(editor, () => editor.view.dispatch(isOpen || !open.length ? whole : replaced(open)))
  if (!open.length) return null
  return editor.state.doc === doc ? 0 : open.length
}
