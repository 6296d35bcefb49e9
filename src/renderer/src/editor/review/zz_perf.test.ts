// @vitest-environment happy-dom
import { test } from 'vitest'
import { openEditor } from '../testing/clients'
import { fieldFormatPlugin } from '../schema/live/keptMarks'
import { directionDecorations } from '../paragraph/direction'
import { changeBars, changeBarsPlugin } from './bars'
import { trackedTransaction } from './replay'
import { resolveInto, collectRevisions, resolvedDoc } from '.'
import { EditorState } from '@tiptap/pm/state'
// Prints how long edits and review operations take on a document of 3080 blocks. Single insertions
// are averaged over many runs, while a bulk replacement is timed once per stage; its tracked
// result feeds collecting, accepting and resolving, so those must come after it. Nothing is
// asserted: slow figures show only in the console.
test('perf', () => {
  const words = 'the a of people report shows that every year more students read long books about old cities and their history'.split(' ')
  const para = (i: number) => ({ type: 'paragraph', content: [{ type: 'text', text: Array.from({ length: 48 }, (_, k) => words[(i * 7 + k) % 20]).join(' ') }] })
  // Blocks 50, 150 and so on up to 3050 are tables, 31 in all.
  const content: any[] = Array.from({ length: 3080 }, (_, i) => i % 100 === 50 ? { type: 'table', content: [1, 2, 3].map(() => ({ type: 'tableRow', content: [1, 2].map(c => ({ type: 'tableCell', content: [para(c)] })) })) } : para(i))
  // Opened with one block, just for its schema; the long document is built without a view.
  const e = openEditor({ type: 'doc', content: [content[0]] })
  const doc = e.schema.nodeFromJSON({ type: 'doc', content })
  // The first call of `f` stays outside the clock, so a stateful `f` makes n + 1 edits.
  const time = (name: string, f: () => void, n = 50) => { f(); const t = performance.now(); for (let i = 0; i < n; i++) f(); console.log(name, ((performance.now() - t) / n).toFixed(2), 'ms') }
  // Each insertion builds on the state before it, so plugins update from their earlier state
  // instead of starting anew.
  const run = (name: string, plugins: any[]) => { let state = EditorState.create({ doc, plugins }); time(name, () => { state = state.apply(state.tr.insertText('x', 5000)) }) }
  run('bare', [])
  run('kept marks', [fieldFormatPlugin()])
  run('bars', [changeBarsPlugin()])
  let d = doc
  time('direction', () => { d = EditorState.create({ doc: d }).tr.insertText('x', 5000).doc; directionDecorations(d) })
  time('changeBars whole', () => changeBars(doc), 5)
  let state = EditorState.create({ doc })
  const o = { author: 'A', trackFormatting: true }
  time('tracked type', () => { state = state.apply(trackedTransaction(state.tr.insertText('x', 5000), state, o)!) })
  // replace every "history" in one edit
  const places: number[] = []
  // `at + 1` moves past the last match; `pos + at` turns an offset in the text into a document
  // position.
  doc.descendants((n, pos) => { if (n.isText) { let at = -1; while ((at = n.text!.indexOf('history', at + 1)) >= 0) places.push(pos + at) } })
  // From the last place to the first, so that positions still to come stay valid without mapping.
  const big = () => { const tr = EditorState.create({ doc }).tr; for (const p of places.toReversed()) tr.insertText('past', p, p + 7); return tr }
  // Each replacement shortens the text by 3, so the third place p is mapped to p - 6.
  const bigF = () => { const tr = EditorState.create({ doc }).tr; for (const p of places) { const q = tr.mapping.map(p); tr.insertText('past', q, q + 7) } return tr }
  console.log(places.length, 'places')
  let t = performance.now(); const b = big(); console.log('replace all plain', performance.now() - t)
  t = performance.now(); const tb = trackedTransaction(b, EditorState.create({ doc }), o)!; console.log('tracked', performance.now() - t)
  t = performance.now(); const f = bigF(); console.log('forward plain', performance.now() - t)
  t = performance.now(); trackedTransaction(f, EditorState.create({ doc }), o)!; console.log('tracked forward', performance.now() - t)
  t = performance.now(); console.log(collectRevisions(tb.doc).length, 'collect', performance.now() - t)
  t = performance.now(); resolveInto(EditorState.create({ doc: tb.doc }).tr, true, () => true); console.log('accept all', performance.now() - t)
  // Made before the clock starts, so that serialising does not count.
  const json = tb.doc.toJSON()
  t = performance.now(); resolvedDoc(json, true); console.log('resolvedDoc', performance.now() - t)
}, 600000)
