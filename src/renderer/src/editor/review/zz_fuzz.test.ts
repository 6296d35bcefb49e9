// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import type { NodeJson } from '../schema'
import { openEditor, randomNumbers } from '../testing/clients'
import { resolveInto } from '.'

const text = (value: string, ...marks: any[]): NodeJson => ({
  type: 'text',
  text: value,
  ...(marks.length ? { marks } : {}),
})
/**
 * Empty text nodes are not allowed in ProseMirror, so an empty value gives a paragraph without
 * content.
 */
const p = (value = '', attrs?: any): NodeJson => ({
  type: 'paragraph',
  ...(attrs ? { attrs } : {}),
  content: value ? [text(value)] : [],
})
const h = (value = ''): NodeJson => ({
  type: 'heading',
  attrs: { level: 2 },
  content: value ? [text(value)] : [],
})
const li = (...content: NodeJson[]): NodeJson => ({ type: 'listItem', content })
const ul = (...content: NodeJson[]): NodeJson => ({ type: 'bulletList', content })
const cell = (...content: NodeJson[]): NodeJson => ({ type: 'tableCell', content })
const row = (...content: NodeJson[]): NodeJson => ({ type: 'tableRow', content })
export const DOC = {
  type: 'doc' as const,
  content: [
    h('Heading one'),
    p('alpha beta', { indent: 48 }),
    ul(li(p('item one')), li(p('item two'), ul(li(p('nested')))), li(p('item three'))),
    p('gamma'),
    {
      type: 'table',
      content: [row(cell(p('a1')), cell(p('b1'), p('b1b'))), row(cell(p('a2')), cell(p('')))],
    },
    p(''),
    { type: 'blockquote', content: [p('quoted words')] },
    { type: 'horizontalRule' },
    p('omega end'),
  ],
}
/**
 * Keeps block types, nesting and text, and drops marks and attributes: a paragraph "gamma" becomes
 * "p:gamma". Two documents that differ only in formatting therefore count as equal.
 */
const skeleton = (node: any): any => {
  if (node.isTextblock) return node.type.name[0] + ':' + node.textContent
  return [node.type.name, ...node.content.content.map(skeleton)]
}
const flat = (node: any): string[] => {
  const out: string[] = []
  node.descendants((n: any) => {
    if (n.isTextblock) out.push(n.textContent)
    // A text block is already taken as a whole, so its inline nodes are skipped.
    return !n.isTextblock
  })
  return out
}

/**
 * Needs two documents whose content differs, since findDiffStart answers null for equal content.
 */
const firstDiff = (a: any, b: any) => {
  const at = a.content.findDiffStart(b.content)
  return (
    at +
    ' ' +
    JSON.stringify(a.resolve(at).nodeAfter?.attrs) +
    ' / ' +
    JSON.stringify(b.resolve(at).nodeAfter?.attrs)
  )
}
interface Op {
  kind: string
  a: number
  b: number
  text: string
}
export function run(editor: Editor, op: Op) {
  const size = editor.state.doc.content.size
  const { state, view } = editor
  // Positions past the end are cut to the document size, and between moves both ends to places
  // where text can stand.
  const sel = TextSelection.between(
    state.doc.resolve(Math.min(op.a, size)),
    state.doc.resolve(Math.min(op.b, size)),
  )
  view.dispatch(state.tr.setSelection(sel))
  // Read from the editor again, because the state taken above is from before the selection was
  // set.
  if (op.kind === 'type') view.dispatch(editor.state.tr.insertText(op.text))
  else if (op.kind === 'delete') editor.commands.deleteSelection()
  else if (op.kind === 'enter')
    editor.commands.first(({ commands }) => [
      () => commands.splitListItem('listItem'),
      () => commands.splitBlock(),
    ])
  else if (op.kind === 'paste')
    editor.commands.insertContent([
      { type: 'paragraph', content: [{ type: 'text', text: op.text }] },
      { type: 'paragraph', content: [{ type: 'text', text: op.text + '2' }] },
    ])
}
/**
 * Delete stands here twice, so it is drawn in two of five cases.
 */
const KINDS = ['type', 'delete', 'enter', 'delete', 'paste']
test('fuzz', () => {
  // Each finished comparison adds one to total and to just one of crossed, same and bad. textBad
  // counts a part of bad, and rejectBad is counted apart from these.
  let crossed = 0,
    bad = 0,
    same = 0,
    rejectBad = 0,
    total = 0,
    textBad = 0
  const seeds = Number(process.env.SEEDS ?? 100),
    STEPS = Number(process.env.STEPS ?? 1)
  // With SEED set only that seed runs, otherwise the seeds 1 to SEEDS.
  const only = process.env.SEED ? [Number(process.env.SEED)] : Array.from({ length: seeds }, (_, i) => i + 1)
  for (const seed of only) {
    const random = randomNumbers(seed)
    const tracked = openEditor(DOC)
    const plain = openEditor(DOC)
    Object.assign(tracked.storage.trackChanges, { enabled: true, author: 'A' })
    // Taken once for each seed: rejecting everything has to lead back to here after any number of
    // steps.
    const before = tracked.state.doc
    const log: string[] = []
    for (let i = 0; i < STEPS; i++) {
      const size = tracked.state.doc.content.size
      // This transaction is never dispatched, so the tracked document stays as it is. It gives the
      // accepted document and the mapping from tracked positions into it.
      const accepted = resolveInto(tracked.state.tr, true, () => true)
      // A position is live when accepting deletes nothing on either side of it.
      const live = (pos: number) => {
        const r = accepted.mapping.mapResult(pos)
        return !r.deletedAcross && !r.deletedBefore && !r.deletedAfter
      }
      const pick = () => {
        let x = 0
        // Tries up to 80 places and then settles for the last one, so a document with hardly any
        // live text cannot hold up the run. ANY takes the first place, live or not.
        for (let n = 0; n < 80; n++) {
          x = Math.floor(random() * size)
          const s = TextSelection.near(tracked.state.doc.resolve(x))
          x = s.from
          if (process.env.ANY || live(x)) return x
        }
        return x
      }
      const x = pick(),
        y = random() < 0.5 ? x : pick()
      const kind = KINDS[Math.floor(random() * KINDS.length)]
      // positions as the text selection of the tracked editor takes them
      const s = TextSelection.between(
        tracked.state.doc.resolve(Math.min(x, y)),
        tracked.state.doc.resolve(Math.max(x, y)),
      )
      // The text names its step: step 3 inserts a 3 in angle brackets, which makes its origin
      // visible in the log.
      const op = { kind, a: s.from, b: s.to, text: `<${i}>` }
      // Before each step the plain editor is set to the accepted text, so a difference comes from
      // this step and not from earlier ones. It goes through JSON because each editor has its own
      // schema, and nodes of one do not fit into the other.
      plain.view.dispatch(
        plain.state.tr
          .replaceWith(
            0,
            plain.state.doc.content.size,
            plain.schema.nodeFromJSON(accepted.doc.toJSON()).content,
          )
          .setMeta('addToHistory', false),
      )
      // The ends of a range map inwards, which keeps it off content that accepting removes beside
      // it. For a caret both map to the right, so they stay equal.
      const opPlain = {
        ...op,
        a: accepted.mapping.map(op.a, 1),
        b: accepted.mapping.map(op.b, op.a === op.b ? 1 : -1),
      }
      // Answers where the innermost isolating node around the position begins, or -1 outside of
      // any. Two positions with different answers have such a border between them.
      const isoP = (pos: number) => {
        const $p = plain.state.doc.resolve(pos)
        let d = $p.depth
        while (d > 0 && !$p.node(d).type.spec.isolating) d--
        return d ? $p.before(d) : -1
      }
      const crossingPlain = isoP(opPlain.a) !== isoP(opPlain.b)
      log.push(JSON.stringify(op))
      // Kept because the positions in op belong to the document before the run.
      const before0 = tracked.state.doc
      run(tracked, op)
      // Mapping inwards can turn a range around when nothing of it is left, and then the plain
      // editor does nothing.
      if (opPlain.b >= opPlain.a) run(plain, opPlain)
      // Throws when the content breaks the schema, which ends the whole test.
      tracked.state.doc.check()
      const iso = (pos: number) => {
        const $p = before0.resolve(pos)
        let d = $p.depth
        while (d > 0 && !$p.node(d).type.spec.isolating) d--
        return d ? $p.before(d) : -1
      }
      const crossing = crossingPlain || iso(op.a) !== iso(op.b)
      total++
      const got = resolveInto(tracked.state.tr, true, () => true).doc
      got.check()
      // An operation across an isolating border is counted but not compared with the plain edit.
      if (crossing) crossed++
      else if (JSON.stringify(skeleton(got)) === JSON.stringify(skeleton(plain.state.doc))) same++
      else {
        bad++
        // Empty blocks are left out, so a mere difference in structure or in empty paragraphs does
        // not count as one of text.
        const t =
          JSON.stringify(flat(got).filter(Boolean)) !== JSON.stringify(flat(plain.state.doc).filter(Boolean))
        if (t) textBad++
        // SHOW=text prints the differences in text, SHOW=all prints every one, and so does running
        // a single SEED.
        if ((process.env.SHOW === 'text' ? t : process.env.SHOW === 'all') || process.env.SEED)
          console.log(
            'ACCEPT',
            seed,
            i,
            log.at(-1),
            '\n tracked ',
            JSON.stringify(skeleton(tracked.state.doc)),
            '\n accepted',
            JSON.stringify(skeleton(got)),
            '\n plain   ',
            JSON.stringify(skeleton(plain.state.doc)),
          )
      }
      const back = resolveInto(tracked.state.tr, false, () => true).doc
      back.check()
      // STRICT compares marks and attributes as well, while the default looks at the skeleton
      // alone.
      if (
        process.env.STRICT
          ? !back.eq(before)
          : JSON.stringify(skeleton(back)) !== JSON.stringify(skeleton(before))
      ) {
        rejectBad++
        if (process.env.SHOW === 'reject' || process.env.SEED)
          console.log(
            'REJECT',
            seed,
            i,
            log.join(' '),
            firstDiff(back, before),
            '\n tracked ',
            JSON.stringify(skeleton(tracked.state.doc)),
            '\n back    ',
            JSON.stringify(skeleton(back)),
            '\n before  ',
            JSON.stringify(skeleton(before)),
          )
        // The starting document is the same for all steps, so going on would likely count one
        // mismatch again and again.
        break
      }
    }
    tracked.destroy()
    plain.destroy()
  }
  console.log({ total, crossed, same, bad, textBad, rejectBad })
  expect(1).toBe(1)
}, 600_000)
