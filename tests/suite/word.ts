// The word processor's scenes for the walk through every control.

import type { Editor } from '@tiptap/core'
import type { Page } from 'playwright-core'
import type * as Y from 'yjs'
import { renderDrawing } from '../../src/renderer/src/drawing'
import { plant } from '../../src/renderer/src/editor/live/firstContent'
import type { DocumentJson, NodeJson } from '../../src/renderer/src/editor/schema'
import { TABLE_LOOKS } from '../../src/renderer/src/editor/table/model/tableStyles'
import { go, PICTURE, showNew } from './documents'
import { type App, TAB_STRIP } from './walker'

/**
 * Holds a document with a table, pictures, an attachment and a text box, and the scenes in which
 * the walker selects them and presses the word processor's controls. `hooks` runs in the page and
 * sets the global `wordEditor`, on which `select` depends, so it must run before the first `enter`
 * or `select`; the walker does so right after `open`. Things are found by name or by the beginning
 * of their text, so the words in CONTENT and in the scenes belong together.
 */
declare const wordEditor: () => Editor

/**
 * Marks are given by type name: text('Good tea', 'italic') gets marks [{ type: 'italic' }], and no
 * names give an empty list.
 */
const text = (text: string, ...marks: string[]) => ({
  type: 'text',
  text,
  marks: marks.map(type => ({ type })),
})
const paragraph = (...content: NodeJson[]) => ({ type: 'paragraph', content })
const heading = (level: number, words: string) => ({
  type: 'heading',
  attrs: { level },
  content: [text(words)],
})
const row = (...cells: string[]) => ({
  type: 'tableRow',
  content: cells.map(words => ({ type: 'tableCell', content: [paragraph(text(words))] })),
})
/**
 * Serves twice in CONTENT: drawn as the picture's source, and kept as JSON in its `drawing`
 * attribute.
 */
const CHART = {
  kind: 'chart' as const,
  type: 'column',
  title: 'Sales',
  categories: ['North', 'South'],
  series: [{ name: 'Tea', values: [4, 7] }],
}
const size = { width: 120, height: 80 }

const CONTENT: DocumentJson = {
  type: 'doc',
  content: [
    heading(1, 'Report'),
    paragraph(text('The first lines.')),
    heading(2, 'Sales'),
    paragraph(text('We sold '), text('Good tea', 'italic'), text(' all year.')),
    heading(2, 'Figures'),
    {
      type: 'table',
      attrs: { tableStyle: TABLE_LOOKS[0].id },
      content: [row('Town', 'Tea', 'Dates'), row('South', '12', '4'), row('North', '3', '15')],
    },
    paragraph({ type: 'image', attrs: { src: PICTURE, name: 'photo', ...size } }),
    paragraph({
      type: 'image',
      attrs: { src: renderDrawing(CHART).src, drawing: JSON.stringify(CHART), name: 'chart', ...size },
    }),
    paragraph({
      type: 'attachment',
      attrs: { name: 'notes.txt', size: 2, data: 'data:text/plain;base64,SGk=' },
    }),
    { type: 'textBox', content: [paragraph(text('Boxed'))] },
    paragraph(text('The end.')),
  ],
}

/** Selects the text that begins with these words, or the object of that name. */
const select = (name: string) => (page: Page) =>
  page.evaluate(name => {
    const editor = wordEditor()
    editor.view.focus()
    // The search does not stop at a match, so of two matches the later one in the document stays
    // selected. The words must begin a text node: 'Good' is found because the italic makes 'Good
    // tea' a node of its own.
    editor.state.doc.descendants((node, from) => {
      if (node.attrs.name === name) editor.commands.setNodeSelection(from)
      if (node.text?.startsWith(name)) editor.commands.setTextSelection({ from, to: from + name.length })
    })
  }, name)

export const WORD: App = {
  kind: 'word',
  hooks: () => {
    // Looked up at each call, as a press may have removed or replaced the element.
    const editor = () => document.querySelector<HTMLElement & { editor: Editor }>('.doc-content')?.editor
    Object.assign(globalThis, { wordEditor: editor })
    return {
      content: () => {
        const state = editor()?.state
        const ydoc: Y.Doc | undefined = state && Reflect.get(state, 'y-sync$').doc
        // The 'default' part is left out because state.doc already stands for the text.
        const beside = [...(ydoc?.share ?? [])].filter(([name]) => name !== 'default')
        // Empty parts are dropped, so a shared map that was merely created does not count as a
        // change. Without an editor the result is '[null,[]]'.
        return JSON.stringify([
          state?.doc,
          beside.map(([, part]) => part.toJSON()).filter(part => part && Object.keys(part).length),
        ])
      },
      // Stored marks wait for the next typing: bold switched on at a bare cursor changes these and
      // not the selection.
      selection: () => JSON.stringify([editor()?.state.selection, editor()?.state.storedMarks]),
      undo: () => editor()?.commands.undo(),
    }
  },
  async open(program, page) {
    await showNew(program, page, 'word', ydoc => plant(ydoc, { content: CONTENT }))
    // These words are in the last paragraph of CONTENT, so seeing them means that the content has
    // arrived.
    await page.locator('.doc-content').getByText('The end.').waitFor()
  },
  scenes: [
    {
      name: 'text',
      // Something to paste. Whether a press before has copied anything depends on how fast the page came to rest.
      enter: async page => {
        // The scene's own `select` comes after `enter`, so the words to copy are selected here.
        await select('Good')(page)
        await page.evaluate(() => document.execCommand('copy'))
      },
      select: select('Good'),
      tabs: [
        'Home',
        'Insert',
        'Draw',
        'Design',
        'Layout',
        'References',
        'Mailings',
        'Review',
        'View',
        'Developer',
        'Help',
        'File',
      ],
      bars: TAB_STRIP,
    },
    { name: 'a table', select: select('12'), tabs: ['Table Design', 'Table Layout'] },
    { name: 'a picture', select: select('photo'), tabs: ['Format'] },
    { name: 'a chart', select: select('chart'), tabs: ['Format'] },
    { name: 'an attachment', select: select('notes.txt'), tabs: ['Format'] },
    { name: 'a text box', select: select('Boxed'), tabs: ['Format'] },
    {
      name: 'the outline',
      enter: page => go(page, 'View', 'Outline'),
      select: select('Sales'),
      tabs: ['Outline'],
    },
    { name: 'the reader', enter: page => go(page, 'View', 'Immersive Reader'), tabs: ['Immersive Reader'] },
  ],
}
