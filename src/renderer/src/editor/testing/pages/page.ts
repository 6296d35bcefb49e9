// An editor on a bare sheet, as the editing screen shows it: for tests and measurements in a real browser.
import '../../../ui/styles/index.css'
import '../../workspace/document.css'
import '../../workspace/numberForms.css'
import '../../view/features.css'
import '../../pageLayout/pages.css'
import { Editor } from '@tiptap/core'
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { Awareness } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { seenDocument } from '../../actions/seenDocument'
import { designCss, designOf, linesCss } from '../../design'
import { editorExtensions, openUndo } from '../../live/extensions'
import {
  type ColumnPreset,
  DEFAULT_LAYOUT,
  type DocLayout,
  effectiveLayout,
  pageBox,
  pageExtensions,
  presetColumns,
  sheetCss,
} from '../../pageLayout'
import * as objects from '../../pageLayout/objects'
import { setReferenceContext } from '../../references'
import { type DocumentJson, documentSchema, type NodeJson, type SeenNode } from '../../schema'
import { applyColumns } from '../../tools/pageLayout/sections'
import { type SampleOptions, sampleDocument } from './samples'
import { misplaced } from './textInPlace'

const TEST_CSS = `
html, body { height: auto; overflow: visible; background: var(--window) }
.page-sheet { margin: 0 auto }
@media print { html, body { background: none } .page-sheet { margin: 0 } }
`

export interface TestEditor {
  editor: Editor
  ydoc: Y.Doc
  layout: DocLayout
  passes: number
  lastPass: number
  dress: (layout: DocLayout) => void
  endStep: () => void
}

export const opened: TestEditor[] = []

export interface OpenOptions {
  content?: DocumentJson
  sample?: SampleOptions
  layout?: Partial<DocLayout>
  font?: string
  /** State of another editor's document, to write in it together. */
  shareWith?: number
}

interface Times {
  /** Until the editor stands, the first pages are seen, and all are laid out. In ms. */
  opened: number
  seen: number
  paged: number
}

/** Opens a document as the program does, from its shared state, and answers once the pages stand. */
export async function open(options: OpenOptions): Promise<Times> {
  const ydoc = new Y.Doc()
  const other = options.shareWith === undefined ? null : opened[options.shareWith]
  const content = options.content ?? (options.sample && sampleDocument(options.sample))
  if (other) Y.applyUpdate(ydoc, Y.encodeStateAsUpdate(other.ydoc))
  else if (content)
    Y.applyUpdate(ydoc, Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), content, 'default')))
  const layout = { ...DEFAULT_LAYOUT, ...options.layout }
  const sheet = document.createElement('div')
  sheet.className = 'page-sheet'
  const style = document.createElement('style')
  const font = options.font ?? 'Noto Naskh Arabic'
  const dress = (now: DocLayout) => {
    const lines = now.fontLines ? linesCss(designOf(now), now) : ''
    style.textContent = `${TEST_CSS}${designCss(designOf(now))}${lines}
      .doc-content { font-family: Carlito, '${font}', sans-serif }\n${sheetCss(now)}`
  }
  dress(layout)
  document.body.append(style, sheet)
  const start = performance.now()
  const { manager } = openUndo(ydoc)
  const one: TestEditor = {
    editor: null as unknown as Editor,
    ydoc,
    layout,
    passes: 0,
    lastPass: 0,
    dress,
    endStep: () => manager.stopCapturing(),
  }
  const pages = pageExtensions({
    getLayout: () => one.layout,
    onPagesChange: () => {
      one.passes++
      one.lastPass = performance.now()
    },
  })
  one.editor = new Editor({
    element: sheet,
    injectCSS: false, // a style sheet that comes after the text lays out all of it a second time
    extensions: [
      ...editorExtensions({
        ydoc,
        awareness: new Awareness(ydoc),
        user: { name: `user ${opened.length}`, color: '#1565c0' },
        undoManager: manager,
      }),
      ...pages,
    ],
    editorProps: { attributes: { class: 'doc-content', spellcheck: 'false' } },
  })
  setReferenceContext(one.editor, { ydoc, layout: () => one.layout })
  opened.push(one)
  if (other) connect(one.ydoc, other.ydoc)
  const openTime = performance.now() - start
  // The frame that shows them may be followed by a long one at once, so its own start counts.
  while (!sheet.querySelector('.pw-header')) await new Promise(requestAnimationFrame)
  const seen = performance.now() - start
  while (!one.passes) await nextPaint()
  let paged = 0
  for (let passes = 0; passes !== one.passes; await new Promise(resolve => setTimeout(resolve, 100))) {
    passes = one.passes
    paged = one.lastPass - start
  }
  return { opened: openTime, seen, paged }
}

function connect(a: Y.Doc, b: Y.Doc): void {
  for (const [from, to] of [
    [a, b],
    [b, a],
  ])
    from.on('update', (update: Uint8Array, origin: unknown) => {
      if (origin !== 'network') Y.applyUpdate(to, update, 'network')
    })
}

/** Once no pass has come for a while. Frames tell of new heights, and come late on a busy machine. */
export async function settled(at = 0): Promise<number> {
  const one = opened[at]
  for (let quiet = 0, passes = -1; quiet < 3; ) {
    await nextPaint()
    await new Promise(resolve => setTimeout(resolve, 50))
    const isLoading = [...one.editor.view.dom.querySelectorAll('img')].some(({ complete }) => !complete)
    if (one.passes === passes && passes > 0 && !isLoading) quiet++
    else quiet = 0
    passes = one.passes
  }
  return one.editor.storage.pagination.pages
}

export interface PageFacts {
  pages: number
  /** Height from one page's top to the next, on screen. */
  steps: number[]
  /** The first words of the text of every page. */
  starts: string[]
}

export function facts(at = 0): PageFacts {
  const { editor } = opened[at]
  const headers = [...editor.view.dom.querySelectorAll('.pw-header')]
  const tops = headers.map(header => header.getBoundingClientRect().top)
  const { pageByPos, pages } = editor.storage.pagination
  const first = new Map<number, number>()
  for (const [pos, page] of pageByPos) if (!first.has(page)) first.set(page, pos)
  const { doc } = editor.state
  const starts = Array.from({ length: pages }, (_, i) => {
    const pos = first.get(i + 1)
    return pos === undefined ? '' : doc.textBetween(pos, Math.min(doc.content.size, pos + 90), ' ').trim()
  })
  return { pages, steps: tops.slice(1).map((top, i) => Math.round((top - tops[i]) * 100) / 100), starts }
}

const nextPaint = () => new Promise<void>(resolve => requestAnimationFrame(() => setTimeout(resolve, 0)))

/** Puts the caret into the middle of the document. */
export async function toMiddle(at = 0): Promise<void> {
  const { doc } = opened[at].editor.state
  const middle = doc.resolve(Math.floor(doc.content.size / 2))
  select(middle.pos, middle.pos, at)
  await nextPaint()
}

const keyTimes: number[] = []

/** From now on takes the time from every key to the frame that shows it. */
export function watchKeys(): void {
  window.addEventListener(
    'keydown',
    ({ timeStamp }) => void nextPaint().then(() => keyTimes.push(performance.now() - timeStamp)),
    true,
  )
}

export function keysSoFar(): { median: number; slow: number; count: number } {
  const times = keyTimes.splice(0).sort((a, b) => a - b)
  const { length } = times
  return { median: times[length >> 1], slow: times[Math.floor(length * 0.95)], count: length }
}

/** From Enter in the first paragraph to the end of the frame that shows the last pass over the pages. */
export async function timeEnter(at = 0): Promise<number> {
  const one = opened[at]
  const { view } = one.editor
  const pos = 2 + (view.state.doc.firstChild?.nodeSize ?? 0)
  select(pos, pos, at)
  await settled(at)
  let drawn = one.passes
  let end = Number.POSITIVE_INFINITY
  const start = performance.now()
  one.editor.commands.splitBlock()
  while (performance.now() - end < 300) {
    // Counted as the frame begins: a pass that comes later is not in it.
    const passes = await new Promise<number>(go => requestAnimationFrame(() => setTimeout(go, 0, one.passes)))
    if (passes !== drawn) [drawn, end] = [passes, performance.now()]
  }
  return end - start
}

/** Where pages end inside paragraphs. */
export function cutsInText(at = 0): { pos: number; page: number; before: string; after: string }[] {
  const { editor } = opened[at]
  const { doc } = editor.state
  return [...editor.storage.pagination.pageByPos].flatMap(([pos, page]) => {
    const $pos = doc.resolve(pos)
    if (!$pos.parent.isTextblock) return []
    const { parent, parentOffset } = $pos
    const textOf = (from: number, to: number) =>
      parent.textBetween(Math.max(0, from), Math.min(parent.content.size, to))
    const before = textOf(parentOffset - 12, parentOffset)
    return [{ pos, page, before, after: textOf(parentOffset, parentOffset + 12) }]
  })
}

export function select(from: number, to = from, at = 0): void {
  const { editor } = opened[at]
  editor.commands.setTextSelection({ from, to })
  editor.commands.scrollIntoView()
  editor.view.focus()
}

export function state(at = 0): {
  from: number
  to: number
  head: number
  text: string
  pages: number
  undo: number
} {
  const { editor } = opened[at]
  const { selection, doc } = editor.state
  const { from, to, head } = selection
  return {
    from,
    to,
    head,
    text: doc.textBetween(0, doc.content.size, '\n'),
    pages: editor.storage.pagination.pages,
    undo: 0,
  }
}

export function change(patch: Partial<DocLayout>, at = 0): void {
  const one = opened[at]
  one.layout = { ...one.layout, ...patch }
  one.dress(one.layout)
  one.editor.storage.pagination.refresh()
}

export const run = (command: string, ...args: unknown[]): unknown =>
  (opened[0].editor.commands as unknown as Record<string, (...args: unknown[]) => unknown>)[command](...args)

/** Where a block of the text stands. */
export const startOf = (block: number): number =>
  opened[0].editor.state.doc.children.slice(0, block).reduce((sum, { nodeSize }) => sum + nodeSize, 0)

export function type(words: string, pos: number, at = 0): void {
  const { view } = opened[at].editor
  view.dispatch(view.state.tr.insertText(words, pos))
}

export const textBetween = (from: number, to: number): string =>
  opened[0].editor.state.doc.textBetween(from, to, '\n')

/** What copying a part of the text puts on the clipboard. */
export function copied(from: number, to: number): string {
  const { view } = opened[0].editor
  return view.serializeForClipboard(view.state.doc.slice(from, to)).text
}

export const paste = (html: string): boolean => opened[0].editor.view.pasteHTML(html)

/** What files are told of each table, picture or list; null for one that is as it says. */
export function seenInFile(type: 'table' | 'image' | 'bulletList'): (SeenNode | null)[] {
  const all = (node: NodeJson): NodeJson[] => [node, ...(node.content ?? []).flatMap(all)]
  return all(seenDocument(opened[0].editor)).flatMap(node => (node.type === type ? (node.seen ?? null) : []))
}

/** Calls one of the commands on pictures. */
export const tool = (name: keyof typeof objects, ...args: unknown[]): unknown =>
  (new Map(Object.entries(objects)).get(name) as (...args: unknown[]) => unknown)(opened[0].editor, ...args)

/** Every picture with its place in the document, in order. */
export function pictures(): {
  pos: number
  attrs: Record<string, unknown>
  page: number
  x: number
  y: number
}[] {
  const { editor } = opened[0]
  const found: ReturnType<typeof pictures> = []
  editor.state.doc.descendants((node, pos) => {
    if (node.type.name !== 'image') return
    const { x = -1, y = -1, page = 0 } = objects.pageRect(editor, pos) ?? {}
    found.push({ pos, attrs: node.attrs, page, x: Math.round(x), y: Math.round(y) })
  })
  return found
}

export const layoutOf = (at = 0): DocLayout => opened[at].layout

/** Whether a line of text runs where a picture stands. */
export function hasTextBehind(at: number, pictures = '[data-object-placed]'): boolean {
  const { view } = opened[0].editor
  const picture = view.dom.querySelectorAll(pictures)[at].getBoundingClientRect()
  const range = document.createRange()
  return [...view.dom.querySelectorAll('p')].some(block => {
    range.selectNodeContents(block)
    const walker = document.createTreeWalker(block, NodeFilter.SHOW_TEXT)
    while (walker.nextNode()) {
      range.selectNodeContents(walker.currentNode)
      for (const { left, right, top, bottom } of range.getClientRects())
        if (left < picture.right && right > picture.left && top < picture.bottom && bottom > picture.top)
          return true
    }
    return false
  })
}

export function close(): void {
  for (const { editor } of opened.splice(0)) editor.destroy()
  document.body.replaceChildren()
}

type Change =
  | { do: 'move'; picture: number; posX: number; posY: number }
  | { do: 'wrap'; picture: number; wrap: objects.WrapKind }
  | { do: 'position'; picture: number; spot: objects.SpotPreset }
  | { do: 'write' | 'add'; at: number; words: string }
  | { do: 'remove' | 'break'; at: number }
  | { do: 'columns'; at: number; blocks: number; preset: ColumnPreset }
  | { do: 'undo' }

/** Scales the sheet as the screen does: no line breaks elsewhere. */
export function zoom(scale: number): void {
  const sheet = opened[0].editor.view.dom.parentElement!
  sheet.style.transform = scale === 1 ? '' : `scale(${scale})`
}

/**
 * Makes a change as a user would; numbers beyond the last picture or block count on from the first. Each is a step of its
 * own to undo, however soon it follows.
 */
export function apply(step: Change): void {
  const { editor, layout, endStep } = opened[0]
  endStep()
  const { state, view } = editor
  const { tr, doc, schema } = state
  if (step.do === 'undo') {
    editor.commands.undo()
  } else if ('picture' in step) {
    const all = pictures()
    if (!all.length) return
    const { pos, attrs } = all[step.picture % all.length]
    if (step.do === 'move') {
      const { posX, posY } = step
      if (objects.isPositioned(attrs))
        view.dispatch(tr.setNodeMarkup(pos, undefined, { ...attrs, posX, posY }))
      return
    }
    objects.selectObject(editor, pos)
    if (!objects.canFloat(editor)) return
    if (step.do === 'wrap') objects.setWrap(editor, step.wrap)
    else objects.setPosition(editor, layout, step.spot)
  } else if (step.do === 'columns') {
    const ends: number[] = []
    doc.forEach((node, pos) => {
      if (node.isTextblock) ends.push(pos + 1)
    })
    const first = step.at % ends.length
    const last = ends[Math.min(ends.length - 1, first + step.blocks)]
    editor.commands.setTextSelection({ from: ends[first], to: last })
    const columns = presetColumns(step.preset, pageBox(effectiveLayout(layout)).textW)
    applyColumns(editor, { layout, setLayout: patch => change(patch) }, columns, 'section')
  } else {
    const texts: { node: (typeof doc)['firstChild'] & object; pos: number }[] = []
    doc.forEach((node, pos) => {
      if (node.type.name === 'paragraph') texts.push({ node, pos })
    })
    const { node, pos } = texts[step.at % texts.length]
    if (step.do === 'break') {
      select(pos + 1 + (node.content.size >> 1))
      editor.commands.insertPageBreak()
    } else if (step.do === 'write') view.dispatch(tr.insertText(step.words, pos + 1))
    else if (step.do === 'add')
      view.dispatch(tr.insert(pos, schema.node('paragraph', node.attrs, schema.text(step.words))))
    else if (texts.length > 5) view.dispatch(tr.delete(pos, pos + node.nodeSize))
  }
}

/** Words in paragraphs of a kind that are broken in two, be it by a page's end: nobody finds them in a PDF. */
export function brokenWords(paragraphs: string): string[] {
  const broken: string[] = []
  const range = document.createRange()
  for (const paragraph of opened[0].editor.view.dom.querySelectorAll(paragraphs)) {
    const walker = document.createTreeWalker(paragraph, NodeFilter.SHOW_TEXT)
    const letters: [Text, number][] = []
    while (walker.nextNode()) {
      const node = walker.currentNode as Text
      if (node.parentElement?.closest('.ProseMirror-widget')) continue
      for (let i = 0; i < node.length; i++) letters.push([node, i])
    }
    const text = letters.map(([node, i]) => node.data[i]).join('')
    for (const { 0: word, index } of text.matchAll(/\S+/g)) {
      range.setStart(...letters[index])
      const [last, at] = letters[index + word.length - 1]
      range.setEnd(last, at + 1)
      const [first, ...others] = range.getClientRects()
      if (others.some(({ top, width }) => width > 0 && top > first.top + 4)) broken.push(word)
    }
  }
  return broken
}

export const json = (): unknown => opened[0].editor.getJSON()

/** Every page's place in the text, and what stands wrong: pages of another height, lines outside their page or covered. */
export function judge(): { places: string; faults: string[] } {
  const { editor, layout } = opened[0]
  const { dom } = editor.view
  const { h, top: above, bottom: below } = pageBox(effectiveLayout(layout))
  const { pageByPos, pages } = editor.storage.pagination
  const faults: string[] = []
  const bands = [...dom.querySelectorAll('.pw-header')].map(band => band.getBoundingClientRect())
  const headers = bands.map(({ top }) => top)
  bands.forEach(({ left }, i) => {
    if (Math.abs(left - bands[0].left) > 2)
      faults.push(`page ${i + 1} stands ${Math.round(left - bands[0].left)} aside`)
  })
  const footers = [...dom.querySelectorAll('.pw-footer:not(.pw-beside *)')].map(
    band => band.getBoundingClientRect().bottom,
  )
  if (headers.length !== pages) faults.push(`${headers.length} sheets for ${pages} pages`)
  headers.forEach((top, i) => {
    if (Math.abs(footers[i] - top - h) > 1.5)
      faults.push(`page ${i + 1} is ${Math.round(footers[i] - top)} high`)
  })
  const solid: DOMRect[] = []
  editor.state.doc.descendants((node, pos) => {
    const frame = node.type.name === 'image' ? editor.view.nodeDOM(pos) : null
    const isPassed = objects.isPositioned(node.attrs) || /left|right/.test(node.attrs.wrap)
    if (!(frame instanceof HTMLElement) || !isPassed || /front|behind/.test(node.attrs.wrapType)) return
    solid.push(frame.getBoundingClientRect())
  })
  const walker = document.createTreeWalker(dom, NodeFilter.SHOW_TEXT)
  const range = document.createRange()
  const lines: { top: number; bottom: number; left: number; right: number; word: string }[] = []
  while (walker.nextNode()) {
    const node = walker.currentNode as Text
    const isNote = node.parentElement?.closest('.pw-notes') // one that goes on elsewhere has more lines than it shows
    if (!isNote && node.parentElement?.closest('.page-widget, .ProseMirror-widget')) continue
    // Nobody sees a space that finds no room beside a picture.
    range.setStart(node, Math.max(0, node.data.search(/\S/)))
    range.setEnd(node, node.data.trimEnd().length)
    for (const box of range.getClientRects()) {
      if (box.width < 2) continue
      const middle = (box.top + box.bottom) / 2
      const word = node.data.slice(0, 12)
      const page = headers.findLastIndex(top => top <= middle)
      const y = middle - headers[page]
      if (!isNote) lines.push({ top: middle - 4, bottom: middle + 4, left: box.left, right: box.right, word })
      if (!isNote && (page < 0 || y < above || y > h - below))
        faults.push(`"${word}" stands at ${Math.round(y)} of page ${page + 1}`)
      if (
        solid.some(
          ({ left, right, top, bottom }) =>
            left < box.right - 1 && right > box.left + 1 && top < middle + 2 && bottom > middle - 2,
        )
      )
        faults.push(`"${word}" runs behind a picture on page ${page + 1}`)
    }
  }
  faults.push(...misplaced(editor.view))
  lines.sort((a, b) => a.top - b.top)
  lines.forEach((line, i) => {
    for (let j = i + 1; j < lines.length && lines[j].top < line.bottom; j++)
      if (lines[j].left < line.right - 1 && lines[j].right > line.left + 1)
        faults.push(`"${line.word}" and "${lines[j].word}" stand on each other`)
  })
  return { places: JSON.stringify([...pageByPos]), faults: [...new Set(faults)].slice(0, 12) }
}
