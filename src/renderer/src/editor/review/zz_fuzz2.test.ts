// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import { NodeSelection, TextSelection } from '@tiptap/pm/state'
import { CellSelection, TableMap } from '@tiptap/pm/tables'
import { test } from 'vitest'
import { openEditor, randomNumbers } from '../testing/clients'
import { collectRevisions, resolvedDoc, resolveInto } from '.'

const t = (text: string, ...marks: any[]) => ({ type: 'text', text, ...(marks.length ? { marks } : {}) })
/**
 * Takes plain strings and ready nodes side by side, so images and marked text can stand between
 * words.
 */
const p = (...c: any[]) => ({ type: 'paragraph', content: c.map(x => (typeof x === 'string' ? t(x) : x)) })
const cell = (attrs: any, ...c: any[]) => ({ type: 'tableCell', attrs, content: c })
const row = (...content: any[]) => ({ type: 'tableRow', content })
/**
 * The table has three columns: 2 + 1 in the first row, two cells beside the rowspan in the second,
 * and three single cells in the last. Merged cells are thus there from the first step.
 */
const DOC: any = {
  type: 'doc',
  content: [
    p(
      'alpha ',
      t('bold', { type: 'bold' }),
      ' beta ',
      { type: 'image', attrs: { src: 'x:1', width: 10 } },
      ' after',
    ),
    {
      type: 'table',
      content: [
        row(cell({ colspan: 2 }, p('top')), cell({ rowspan: 2 }, p('side'))),
        row(cell({}, p('m1')), cell({}, p('m2'))),
        row(cell({}, p('l1')), cell({}, p('l2')), cell({}, p('l3'))),
      ],
    },
    {
      type: 'orderedList',
      content: [
        { type: 'listItem', content: [p('one')] },
        { type: 'listItem', content: [p('two'), p('more')] },
      ],
    },
    { type: 'codeBlock', content: [t('code line')] },
    { type: 'textBox', content: [p('boxed')] },
    { type: 'sectionBreak' },
    { type: 'pageBreak' },
    p('omega'),
  ],
}
/**
 * Inline objects read as a star, and a cell with spans carries them in its name, as in
 * tableCell2x1 for two columns and one row. Section breaks are dropped, so they never make two
 * documents differ.
 */
const sk = (node: any): any =>
  node.isTextblock
    ? node.type.name[0] + ':' + node.textBetween(0, node.content.size, undefined, '*')
    : node.isLeaf
      ? node.type.name
      : [
          node.type.name +
            (node.attrs.colspan > 1 || node.attrs.rowspan > 1
              ? node.attrs.colspan + 'x' + node.attrs.rowspan
              : ''),
          ...node.content.content.filter((n: any) => n.type.name !== 'sectionBreak').map(sk),
        ]
/**
 * Offers the key to the handlers of the editor first. A made-up event causes no native editing, so
 * the plain deletion of one character is done by hand when no handler took it.
 */
const key = (editor: Editor, name: string) => {
  const e = new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true })
  const done = editor.view.someProp('handleKeyDown', f => f(editor.view, e))
  if (done) return
  const { selection, tr } = editor.state
  // At the start of a block there is no character to delete within it, so nothing happens there.
  if (name === 'Backspace' && selection.empty && selection.$from.parentOffset)
    editor.view.dispatch(tr.delete(selection.from - 1, selection.from))
  if (
    name === 'Delete' &&
    selection.empty &&
    selection.$from.parentOffset < selection.$from.parent.content.size
  )
    editor.view.dispatch(tr.delete(selection.from, selection.from + 1))
}
/**
 * Each entry works on the selection that the loop has set just before. Their names are also the
 * values that ONLY accepts, separated by commas.
 */
const OPS: Record<string, (e: Editor, r: () => number) => void> = {
  type: e => e.view.dispatch(e.state.tr.insertText('xy')),
  back: e => key(e, 'Backspace'),
  del: e => key(e, 'Delete'),
  enter: e => key(e, 'Enter'),
  tab: e => key(e, 'Tab'),
  bold: e => {
    e.commands.toggleBold()
  },
  size: e => {
    ;(e.commands as any).setFontSize('20pt')
  },
  color: e => {
    e.commands.setColor('#ff0000')
  },
  clear: e => {
    e.commands.unsetAllMarks()
  },
  heading: e => {
    e.commands.toggleHeading({ level: 2 })
  },
  list: e => {
    e.commands.toggleBulletList()
  },
  image: e => {
    e.commands.insertContent({ type: 'image', attrs: { src: 'x:2' } })
  },
  table: e => {
    e.commands.insertTable({ rows: 2, cols: 2 })
  },
  box: e => {
    e.commands.insertContent({ type: 'textBox', content: [p('new box')] })
  },
  addRow: e => {
    e.commands.addRowAfter()
  },
  addCol: e => {
    e.commands.addColumnAfter()
  },
  delRow: e => {
    e.commands.deleteRow()
  },
  delCol: e => {
    e.commands.deleteColumn()
  },
  delTable: e => {
    e.commands.deleteTable()
  },
  merge: e => {
    e.commands.mergeCells()
  },
  split: e => {
    e.commands.splitCell()
  },
  all: e => {
    e.commands.selectAll()
    // Works on the selection that the command before has put into the state.
    e.commands.deleteSelection()
  },
  pageBreak: e => {
    e.commands.insertPageBreak()
  },
  hard: e => {
    e.commands.setHardBreak()
  },
  indent: e => {
    e.commands.changeIndent(48)
  },
}
/**
 * After one of these, rejecting is not compared with the starting document. The other checks still
 * apply.
 */
const STRUCTURE = new Set(['heading', 'list', 'merge', 'split', 'tab'])
test('fuzz2', () => {
  const seeds = Number(process.env.SEEDS ?? 100),
    STEPS = Number(process.env.STEPS ?? 1)
  const only = process.env.SEED ? [Number(process.env.SEED)] : Array.from({ length: seeds }, (_, i) => i + 1)
  const names = process.env.ONLY ? process.env.ONLY.split(',') : Object.keys(OPS)
  // Besides total, it gets one entry for each kind of failure.
  const count: any = { total: 0 }
  let shown = 0
  for (const seed of only) {
    const r = randomNumbers(seed)
    const e = openEditor(DOC)
    Object.assign(e.storage.trackChanges, { enabled: true, author: 'A' })
    const before = e.state.doc
    const log: string[] = []
    // Stays true for the rest of the seed, as later documents still contain the structural change.
    let structural = false
    for (let i = 0; i < STEPS; i++) {
      // With TWO set, each step after the first has a chance of 0.3 to change the author, so
      // revisions of two people meet. The extra draw shifts the random sequence: one seed gives
      // other operations with TWO than without.
      if (process.env.TWO && i && r() < 0.3)
        e.storage.trackChanges.author = e.storage.trackChanges.author === 'A' ? 'B' : 'A'
      const size = e.state.doc.content.size
      const $a = e.state.doc.resolve(Math.floor(r() * size)),
        $b = r() < 0.6 ? $a : e.state.doc.resolve(Math.floor(r() * size))
      let sel: any = TextSelection.between($a, $b)
      // Collected anew for each step, since the step before may have added, removed or moved
      // cells.
      const cells: number[] = []
      e.state.doc.descendants((n, pos) => {
        if (n.type.name === 'tableCell') cells.push(pos)
      })
      const name = names[Math.floor(r() * names.length)]
      // Table operations are always aimed at a cell while there is one, and the others in about a
      // fifth of the cases.
      if (
        cells.length &&
        (r() < 0.2 || ['merge', 'split', 'addRow', 'addCol', 'delRow', 'delCol', 'delTable'].includes(name))
      ) {
        const c1 = cells[Math.floor(r() * cells.length)],
          c2 = cells[Math.floor(r() * cells.length)]
        // Half the time a selection of cells is spanned between the two, which may be the same
        // cell. Where it cannot be created, a caret in the first cell takes its place.
        try {
          sel =
            r() < 0.5
              ? CellSelection.create(e.state.doc, c1, c2)
              : TextSelection.near(e.state.doc.resolve(c1 + 1))
        } catch {
          sel = TextSelection.near(e.state.doc.resolve(c1 + 1))
        }
      }
      // Written before the operation runs, so that one that throws is the last in the log.
      log.push(`${e.storage.trackChanges.author} ${name} ${sel.constructor.name}(${sel.from},${sel.to})`)
      if (STRUCTURE.has(name)) structural = true
      count.total++
      // Errors from the commands, from the schema checks and from the checks below all end in the
      // same catch and are counted alike.
      try {
        e.view.dispatch(e.state.tr.setSelection(sel))
        OPS[name](e, r)
        e.state.doc.check()
        // Called for the sake of its errors alone: it must be able to read every tracked document.
        collectRevisions(e.state.doc)
        // Accepting and rejecting both start from a new transaction on the live state that is
        // never dispatched, so neither affects the other or the next step.
        const acc = resolveInto(e.state.tr, true, () => true).doc
        acc.check()
        // Once everything is accepted, no revision may remain. The same holds for rejecting below.
        if (collectRevisions(acc).length)
          throw new Error(
            'left after accept ' +
              JSON.stringify(collectRevisions(acc)) +
              JSON.stringify(sk(acc)) +
              JSON.stringify(e.state.doc.child(1).children.map((x: any) => x.attrs.trackBlock)),
          )
        const back = resolveInto(e.state.tr, false, () => true).doc
        back.check()
        if (collectRevisions(back).length)
          throw new Error('left after reject ' + JSON.stringify(collectRevisions(back)))
        for (const doc of [e.state.doc, acc, back])
          doc.descendants(n => {
            // The problems of a table map are null when its rows and spans fit together, so a
            // truthy value means a broken grid.
            if (n.type.name === 'table' && TableMap.get(n).problems)
              throw new Error(
                'table problems ' +
                  JSON.stringify(TableMap.get(n).problems) +
                  (doc === acc ? ' acc' : doc === back ? ' back' : ' live'),
              )
          })
        if (!structural && JSON.stringify(sk(back)) !== JSON.stringify(sk(before)))
          throw new Error(
            'REJECT\n back   ' + JSON.stringify(sk(back)) + '\n before ' + JSON.stringify(sk(before)),
          )
      } catch (error: any) {
        // Groups failures by operation and the first line of the message, cut to 60 characters. A
        // mismatch after bold counts under "bold: REJECT", whatever the documents were.
        const k = name + ': ' + error.message.slice(0, 60).split('\n')[0]
        count[k] = (count[k] ?? 0) + 1
        // Prints the first 6 failures unless SHOW says otherwise; the count goes on without
        // output.
        if (shown++ < Number(process.env.SHOW ?? 6))
          console.log(
            seed,
            log.join(' | '),
            '\n',
            error.message.slice(0, 1600),
            process.env.SEED ? error.stack : '',
            '\n tracked',
            JSON.stringify(sk(e.state.doc)),
          )
        // The document may be broken from here on, so the remaining steps of this seed are
        // dropped.
        break
      }
    }
    e.destroy()
  }
  console.log(count)
}, 600_000)
