// @vitest-environment happy-dom
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Selection } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { afterEach, expect, test } from 'vitest'
import * as Y from 'yjs'
import { designOf, linesCss } from '../design'
import { setReferenceContext } from '../references'
import { documentSchema, type NodeJson } from '../schema'
import { contentsSide, withEmptySides } from '../schema/sides'
import { merge, openClient, openEditor } from '../testing/clients'
import { press, select, type } from '../testing/edits'
import { placeOf } from '../testing/plainEditor'
import { collectHeadings, followItems, letteredSide, turnTable, withDirections } from '.'

/**
 * Shared by the tests of this file. An editor that `open` makes is put in here, and the hook below
 * destroys it when the test ends, whether that passed or threw.
 */
const editors: ReturnType<typeof openEditor>[] = []
afterEach(() => {
  // `splice(0)` hands out the editors and empties the array in one go, so an editor is destroyed
  // once and the next test begins with an empty array.
  for (const editor of editors.splice(0)) editor.destroy()
})
/**
 * Blocks go in as they would stand in a document, without the `doc` around them. A test may open
 * several editors, as the one with random edits does; they stay alive together until the hook
 * above runs.
 */
const open = (...content: NodeJson[]) => {
  const editor = openEditor({ type: 'doc', content })
  editors.push(editor)
  return editor
}
/**
 * An empty text gives no text node at all, because ProseMirror allows no empty ones. The
 * attributes are passed on as they are, and what is left out gets the default of the schema.
 */
const p = (text = '', attrs = {}): NodeJson => ({
  type: 'paragraph',
  attrs,
  content: text ? [{ type: 'text', text }] : [],
})
/**
 * The attributes of `p` are replaced as a whole by the level. A test that needs more on a heading
 * has to spread it and give `attrs` anew, the level included.
 */
const heading = (level: number, text: string): NodeJson => ({ ...p(text), type: 'heading', attrs: { level } })
/**
 * Goes through the whole tree in document order and takes lines at whatever depth, also those in
 * cells and items. Lists and tables are not in the result, so an index into it counts lines and
 * not blocks of the document.
 */
const attrsOf = (editor: ReturnType<typeof openEditor>) => {
  const found: Record<string, unknown>[] = []
  editor.state.doc.descendants(node => {
    if (node.isTextblock) found.push(node.attrs)
  })
  return found
}

test.each([
  ['12 apples', 'ltr'],
  ['١٢ تفاحة and more', 'rtl'],
  ['123 …', null],
  ['Ωμέγα', 'ltr'],
])('the text %s gives its container a direction', (text, side) => {
  // Digits alone decide nothing and give null. In a mixed text the first letters decide: "١٢ تفاحة
  // and more" is rtl although Latin words follow.
  expect(letteredSide(null, text)).toBe(side)
})

test('empty lines run as Arabic does, and containers follow their own text', () => {
  const list = (text: string): NodeJson => ({
    type: 'bulletList',
    content: [{ type: 'listItem', content: [p(text)] }],
  })
  const editor = open(p(), list('one'), list('واحد'), p('', { dir: 'ltr' }), p())
  const classes = () => [...editor.view.dom.children].map(child => child.className)
  // The fourth block is as empty as the first and the last, but has a side of its own and so gets
  // no class.
  expect(classes()).toEqual(['empty-rtl', 'container-ltr', 'container-rtl', '', 'empty-rtl'])
  // Place 0 is before the first paragraph and 1 is inside it. Once it holds a letter it is no
  // longer an empty line, and a paragraph is no container, so no class is left.
  editor.commands.insertContentAt(1, 'x')
  expect(classes()[0]).toBe('')
})

test('an empty line is as high as the text above it, so that pages end alike in every language of the window', () => {
  const editor = open(p(), p('one'), p(), p('واحد'), p(), p('two'))
  // One number for each top-level block, 1 where the attribute is there. Lines with text have 0 in
  // either script, so only the empty ones tell anything.
  const latin = () => [...editor.view.dom.children].map(line => Number(line.hasAttribute('data-latin-line')))
  // The third line takes after "one" above it and the fifth after the Arabic word. The first has
  // nothing above, and it is marked as long as the first text below it is Latin.
  expect(latin()).toEqual([1, 0, 1, 0, 0, 0])
  // The first paragraph is empty and has size 2, so "one" lies from 3 to 6. The edit below
  // replaces exactly these letters, from 2 + 1 to 2 + 4, and leaves the paragraph in place.
  const second = editor.state.doc.firstChild!.nodeSize
  editor.view.dispatch(editor.state.tr.insertText('ألف ', second + 1, second + 4))
  // An edit in one line must reach its neighbours on both sides: the empty line above it loses the
  // mark as well as the one below.
  expect(latin()).toEqual([0, 0, 0, 0, 0, 0])
})

test('a box on a line of its own stands where its text begins', () => {
  const box = (...content: NodeJson[]): NodeJson => ({ type: 'textBox', attrs: { float: 'none' }, content })
  // The first two boxes hold the same words, and only a side set on the paragraph sets them apart.
  // The third begins with digits, which have no side, so its second paragraph decides.
  const editor = open(box(p('PDF ملف', { dir: 'rtl' })), box(p('PDF ملف')), box(p('2026'), p('الأحد')))
  const sides = [...editor.view.dom.querySelectorAll('.text-box')].map(
    ({ className }) => /box-(rtl|ltr)/.exec(className)?.[1],
  )
  expect(sides).toEqual(['rtl', 'ltr', 'rtl'])
})

/** A paragraph with a picture around which the text runs. */
const beside = (height: number): NodeJson => ({
  type: 'paragraph',
  content: [
    { type: 'image', attrs: { src: 'data:image/gif;base64,R0lGODlhAQABAAAAACw=', wrap: 'left', height } },
  ],
})

test('pictures and boxes keep room for the bullets of every list that they may reach', () => {
  const bullets: NodeJson = { type: 'bulletList', content: [{ type: 'listItem', content: [p('واحد')] }] }
  const box = { type: 'textBox', attrs: { float: 'left' } }
  // The height tells the two pictures apart. Both stand over the same list, but only the one of
  // 200 comes down far enough to need room for the bullets.
  const editor = open(
    beside(200),
    beside(20),
    { ...box, content: [p('bring cash')] },
    p('plan'),
    p('at the fair:'),
    bullets,
  )
  const shown = () => [...editor.view.dom.children].map(block => block.getAttribute('data-above-list'))
  // The last paragraph before the list is marked because it touches the list, the tall picture and
  // the box because they reach it. "plan" lies between and is not marked. The value is the side of
  // the list, whose one item is Arabic.
  expect(shown()).toEqual(['rtl', null, 'rtl', null, 'rtl', null])
  const { doc, tr } = editor.state
  // The last block is the list, so the range runs from the end of the document back by its size.
  // Five blocks are left, and without a list below them none may keep its mark.
  editor.view.dispatch(tr.delete(doc.content.size - doc.lastChild!.nodeSize, doc.content.size))
  expect(shown()).toEqual([null, null, null, null, null])
  // A paragraph with a number and a hanging first line counts like a list here. It is set on "at
  // the fair:", now the last block; null for the type in `setNodeMarkup` keeps the node a
  // paragraph.
  const clause = { numbered: '1|decimal,decimal|%1.%2', textIndent: -38 }
  editor.view.dispatch(
    editor.state.tr.setNodeMarkup(
      editor.state.doc.content.size - editor.state.doc.lastChild!.nodeSize,
      null,
      clause,
    ),
  )
  // The numbered line stands one block higher than the list did, and now the small picture is
  // marked too. The side is ltr after the Latin words, and "plan", right above, has no mark here.
  expect(shown()).toEqual(['ltr', 'ltr', 'ltr', null, null])
})

test('a number in Latin digits gives its line no height of Arabic letters', () => {
  const marks = [{ type: 'textStyle', attrs: { fontFamily: 'Arial' } }]
  const content = [{ type: 'text', text: 'واحد', marks }]
  const numbered = ['0|decimal|%1.', '0|arabicAbjad|(%1)']
  // Both lines have the same Arabic word in the same font and differ only in the form of their
  // number. So what differs in the result can come from nothing but the number.
  const editor = open(...numbered.map(numbered => ({ type: 'paragraph', attrs: { numbered }, content })))
  const heights = [...editor.view.dom.children].map(line =>
    (line as HTMLElement).style.getPropertyValue('--run-arabic').includes('--arabic-base'),
  )
  expect(heights).toEqual([false, true])
})

test('English beside Arabic takes no room for Arabic letters that a file has in another font', () => {
  const marks = [{ type: 'textStyle', attrs: { fontFamily: 'Calibri' } }]
  // The word is Latin and in a font of its own, so its line refers to a variable for that font.
  // The two style sheets below are then asked what they make of such a font.
  const editor = open({ type: 'paragraph', content: [{ type: 'text', text: 'one', marks }] })
  const height = (editor.view.dom.firstChild as HTMLElement).style.getPropertyValue('--run-arabic')
  const cssOf = (body: string, side: string, fontFamily: string) => {
    const fontScheme = { id: 'custom', name: body, heading: body, body }
    const fileLooks = [{ kind: 'text', others: { side, fontFamily } }]
    return linesCss(designOf({ fontScheme }), { fontLines: true, arabicFontLines: true, fileLooks })
  }
  // The name of the variable is read out of the line's own style, from the place where it falls
  // back to 1.56. The test therefore need not know how names are made, but it fails here if the
  // fallback changes.
  const [, name] = /var\((--[\w-]+), 1\.56\)/.exec(height)!
  expect(cssOf('Arial', 'ltr', 'Calibri')).toContain(`${name}: 1.22 }`)
  expect(cssOf('Calibri', 'rtl', 'Arial')).toContain('.doc-content { --arabic-base: 1.22 }')
})

test('after every edit all blocks look as in a document opened anew', () => {
  const list = (text: string): NodeJson => ({
    type: 'bulletList',
    content: [{ type: 'listItem', content: [p(text)] }],
  })
  const blocks = [
    p(),
    p('one'),
    p('واحد'),
    p('12'),
    p('', { dir: 'ltr' }),
    list('one'),
    list('واحد'),
    list(''),
    beside(60),
  ]
  // A fixed first value makes the run the same each time, so a failure can be repeated. Another
  // value, or one more call of `next` in the loop, changes all edits that follow.
  let state = 7
  // Gives a whole number from 0 to `below` - 1. The lowest eight bits are dropped, as they vary
  // least in such a row of numbers. From 7 the state becomes 1282168116, shifted 5008469, and
  // below 3 that gives 2.
  const next = (below: number) => {
    state = (state * 1103515245 + 12345) % 2 ** 31
    return (state >> 8) % below
  }
  // Only what the view adds to the top-level blocks is compared: the class and the mark for a list
  // below. A missing attribute is undefined on both sides and so counts as equal.
  const looks = ({ view }: ReturnType<typeof openEditor>) =>
    [...view.dom.children].map(({ className, attributes }) => [
      className,
      attributes.getNamedItem('data-above-list')?.value,
    ])
  const editor = open(p('start'), p('end'))
  for (let i = 0; i < 30; i++) {
    const { doc, tr } = editor.state
    // The places between top-level blocks, that before the first and that behind the last
    // included. For "start" and "end" these are 0, 7 and 12. Edits at these places never cut
    // through a block.
    const starts = [0]
    for (const { nodeSize } of doc.children) starts.push(starts.at(-1)! + nodeSize)
    const from = next(starts.length)
    // Nought to two blocks are replaced by one or two new ones, so the document never runs empty.
    // Where `from` is the last place, as in the first round, where it is 12, the edit only adds.
    const to = Math.min(starts.length - 1, from + next(3))
    const added = Array.from({ length: 1 + next(2) }, () =>
      doc.type.schema.nodeFromJSON(blocks[next(blocks.length)]),
    )
    editor.view.dispatch(tr.replaceWith(starts[from], starts[to], added))
    // The editor that was changed step by step is held against one that builds its looks from
    // nothing. Whatever an edit failed to bring up to date in blocks around it shows as a
    // difference here.
    expect(looks(editor)).toEqual(looks(open(...editor.getJSON().content!.map(node => node as NodeJson))))
  }
})

test('lines that turn are aligned as in a mirror, and those that ran this way already stay where they are', () => {
  const cell = (text: string, attrs = {}): NodeJson => ({ type: 'tableCell', content: [p(text, attrs)] })
  const table: NodeJson = {
    type: 'table',
    content: [{ type: 'tableRow', content: [cell('Total'), cell('1,250', { textAlign: 'right' })] }],
  }
  const sides = ['left', 'right', 'center']
  // The texts are the outer loop: three Arabic lines with left, right and center, then three
  // English ones with the same, then the two cells. The ninth value expected below is a line that
  // the editor itself has behind the table.
  const editor = open(
    ...['نص', 'text'].flatMap(text => sides.map(textAlign => p(text, { textAlign }))),
    table,
  )
  const aligned = () => attrsOf(editor).map(({ textAlign }) => textAlign)
  const turn = (dir: string) => {
    editor.commands.selectAll()
    editor.commands.setBlockAttr({ dir })
    return aligned()
  }
  const [arabic, english] = [sides, [null, 'left', 'center']]
  // Turned to rtl, the Arabic lines keep their sides, while the English ones are mirrored: right
  // becomes left, and left becomes right, which is where rtl lines begin and so is stored as null.
  // The amount in its cell goes from right to left.
  expect(turn('rtl')).toEqual([...arabic, ...english, null, 'left', null])
  // The same command again must change nothing, since by now all the lines run this way. Without
  // that rule a second click would mirror them back.
  expect(turn('rtl')).toEqual([...arabic, ...english, null, 'left', null])
  // Now all turn. In an ltr line the left is where it begins, so right becomes null for the second
  // Arabic line, and the English one that had become left is right again, as it was at first.
  expect(turn('ltr')).toEqual(['right', null, 'center', null, 'right', 'center', null, 'right', null])
})

test('a translated heading stays above the numbers of its column when its table turns', () => {
  const cell = (text: string, textAlign?: string): NodeJson => ({
    type: 'tableCell',
    content: [p(text, textAlign ? { textAlign } : {})],
  })
  // The attributes are replaced, not added to. That is enough here, because the alignment is on
  // the paragraph in the cell and not on the cell.
  const joined = (name: string, count: number, one: NodeJson) => ({ ...one, attrs: { [name]: count } })
  const row = (...content: NodeJson[]): NodeJson => ({ type: 'tableRow', content })
  // The table is told to run ltr although its words are Arabic, as after a translation. The result
  // has one value for each cell, row by row, and then one for the line behind the table, which the
  // slices below cut off.
  const turned = (...rows: NodeJson[]) => {
    const editor = open({ type: 'table', attrs: { dir: 'ltr' }, content: rows })
    editor.commands.selectAll()
    editor.commands.setBlockAttr({ dir: 'rtl' })
    return attrsOf(editor).map(({ textAlign }) => textAlign)
  }
  const goods = turned(
    row(cell('الصنف'), cell('الكمية', 'right'), cell('السعر')),
    row(cell('مضخة', 'right'), cell('1,250', 'right'), cell('30.5', 'right')),
  )
  // The third heading had no alignment, but 30.5 below it goes from right to left, so it goes left
  // as well. "مضخة" is Arabic and no number, ran rtl already, and stays on the right.
  expect(goods.slice(0, 6)).toEqual([null, 'left', 'left', 'right', 'left', 'left'])
  // Joined cells move others to the side, but not to another column.
  const fees = turned(
    row(joined('rowspan', 2, cell('الوحدة')), joined('colspan', 2, cell('الأجر', 'center'))),
    row(cell('للساعة'), cell('للصفحة')),
    row(cell('ترجمة'), cell('12', 'right'), cell('شامل')),
    row(joined('colspan', 2, cell('المجموع')), cell('شامل')),
  )
  // The cell of two rows takes up the first column of the second row too. So "للساعة", the first
  // cell in its row, is in the second column and gets left from the 12 below, while "للصفحة" has
  // only words under it and gets nothing.
  expect(fees.slice(0, 9)).toEqual([null, 'center', 'left', null, null, 'left', null, null, null])
})

test('a line that its style aligns turns too, and back', () => {
  const editor = open(p('Signature'))
  const turned = (dir: string) => {
    // The second argument answers the alignment that the style gives, here right, while the line
    // itself has none. It has to be asked for, because the attributes of the line would not show
    // that there is anything to mirror.
    editor.commands.setBlockAttr({ dir }, () => 'right')
    return attrsOf(editor)[0].textAlign
  }
  // English runs ltr already, so the first step changes nothing. For rtl the line needs a left of
  // its own against the right of its style. Back in auto that goes, and the style holds again.
  expect(['ltr', 'rtl', 'auto'].map(turned)).toEqual([null, 'left', null])
})

test('a side chosen for an item turns its list, and for a table that is selected whole the table', () => {
  const item = (text: string): NodeJson => ({ type: 'listItem', content: [p(text)] })
  const cell = (text: string): NodeJson => ({ type: 'tableCell', content: [p(text)] })
  const line = { s: 'solid', w: 1, c: '#000000' }
  const outer = { ...cell('Region'), attrs: { borders: { top: line, left: line } } }
  const row = { type: 'tableRow', content: [outer, cell('Site')] }
  const editor = open(
    { type: 'bulletList', content: [item('AquaPure P300: وحدة'), item('UV-55W')] },
    { type: 'table', attrs: { dir: 'ltr' }, content: [row] },
  )
  const sides = () => [0, 1].map(i => editor.state.doc.child(i).attrs.dir)
  // List, item and paragraph open at 0, 1 and 2, so 3 is before the first letter of the first
  // item. A caret there is enough to turn the whole list, and the table behind it is left alone.
  select(editor, 3)
  editor.commands.setBlockAttr({ dir: 'rtl' })
  expect(sides()).toEqual(['rtl', 'ltr'])
  editor.commands.setBlockAttr({ dir: 'auto' })
  expect(sides()).toEqual(['auto', 'ltr'])

  const table = editor.state.doc.child(0).nodeSize
  // The table begins where the list ends; two places further, past the openings of table and row,
  // is its first cell. "Region" has six letters, with paragraph and cell around them ten places,
  // so the second cell is ten further on.
  const [first, last] = [table + 2, table + 2 + 10]
  editor.view.dispatch(editor.state.tr.setSelection(CellSelection.create(editor.state.doc, first) as never))
  editor.commands.setBlockAttr({ dir: 'rtl' })
  // With one of two cells selected the table is not selected whole, so the command is for the text
  // in that cell and the side of the table stays.
  expect(sides()).toEqual(['auto', 'ltr'])
  editor.view.dispatch(
    editor.state.tr.setSelection(CellSelection.create(editor.state.doc, first, last) as never),
  )
  editor.commands.setBlockAttr({ dir: 'rtl' })
  expect(sides()).toEqual(['auto', 'rtl'])
  // What was its outer line still is.
  expect(editor.state.doc.child(1).firstChild!.firstChild!.attrs.borders).toEqual({ top: line, right: line })
})

test('the other items of a turned list are no longer told to run the old way', () => {
  const item = (text: string): NodeJson => ({
    type: 'listItem',
    content: [p(text, { dir: 'rtl', textAlign: 'right' })],
  })
  const editor = open({ type: 'orderedList', attrs: { dir: 'rtl' }, content: ['one', 'two'].map(item) })
  select(editor, 3)
  editor.commands.setBlockAttr({ dir: 'ltr' })
  const list = editor.state.doc.child(0)
  // The line with the caret gets the chosen side itself. The second had rtl of its own, which
  // would hold against the list, so it goes back to auto, and its words then decide.
  expect([list, ...list.children.map(item => item.firstChild!)].map(({ attrs }) => attrs.dir)).toEqual([
    'ltr',
    'ltr',
    'auto',
  ])
  // The right was set for a line that ran rtl. It has to go together with the side, or "two" would
  // stand away from its number.
  expect(list.lastChild!.firstChild!.attrs.textAlign).toBeNull()
})

test('the other items of a turned list have their words in the same order, unless they are all in one script', () => {
  const item = (text: string): NodeJson => ({ type: 'listItem', content: [p(text)] })
  // Three of these have both scripts, two beginning with Latin letters and one with Arabic. "See
  // page 4." has one script, so the order of its words is the same whatever the list does.
  const texts = ['AquaPure P300: وحدة', 'UV-55W: مصباحان', 'See page 4.', 'وحدة Aqua']
  const editor = open({ type: 'bulletList', content: texts.map(item) })
  const turn = (dir: string) => {
    editor.commands.setBlockAttr({ dir })
    return editor.state.doc.child(0).children.map(({ firstChild }) => firstChild!.attrs.dir)
  }
  select(editor, 3)
  // The first has the caret. The second would run ltr after its first letters, so it is told to
  // run rtl. The fourth begins in Arabic and comes out right by auto, and so does the one in a
  // single script.
  expect(turn('rtl')).toEqual(['rtl', 'rtl', 'auto', 'auto'])
  // The other way round: now the second runs ltr by itself and goes back to auto, and the fourth,
  // which begins in Arabic, has to be told.
  expect(turn('ltr')).toEqual(['ltr', 'auto', 'auto', 'ltr'])
  expect(turn('auto')).toEqual(['auto', 'auto', 'auto', 'auto'])
})

test('a turned list turns with all its levels, whichever of them the item is on', () => {
  const list = (...content: NodeJson[]): NodeJson => ({ type: 'bulletList', content })
  const inner = list({ type: 'listItem', content: [p('UV-55W: مصباح')] })
  const editor = open(list({ type: 'listItem', content: [p('one'), inner] }))
  const sides = () => {
    const found: string[] = []
    editor.state.doc.firstChild!.descendants(({ type, attrs }) => {
      if (/List$|paragraph/.test(type.name)) found.push(attrs.dir)
    })
    // In the order outer list, "one", inner list, inner line. The outer list is put in front by
    // hand, since `descendants` begins with the children of a node and not with the node.
    return [editor.state.doc.firstChild!.attrs.dir, ...found]
  }
  select(editor, 3)
  editor.commands.setBlockAttr({ dir: 'rtl' })
  expect(sides()).toEqual(['rtl', 'rtl', 'rtl', 'rtl'])
  // "one" ends at 6, and the inner list, item and line open at 7, 8 and 9, so 12 is within
  // "UV-55W". The turn must go up from there to the outer list as well as down.
  select(editor, 12)
  editor.commands.setBlockAttr({ dir: 'ltr' })
  // The line with the caret is told its side. "one" loses the rtl from before, as a line in one
  // script needs none.
  expect(sides()).toEqual(['ltr', 'auto', 'ltr', 'ltr'])
})

test('a list made of lines that were given a side has it too', () => {
  const editor = open(p('AquaPure P300', { dir: 'rtl' }))
  select(editor, 2)
  // Both commands are in one chain, so `followItems` sees the list that was just made. By its
  // Latin letters the list would run ltr; the rtl can come only from the side that was set on the
  // line.
  editor.chain().toggleBulletList().command(followItems).run()
  expect(editor.state.doc.child(0).attrs.dir).toBe('rtl')
})

test.each<[string, string, string, 1 | -1, string]>([
  ['a clause goes with those under it', 'c', 'c', 1, 'a b(c(d)) e'],
  ['a first one has nothing to go under', 'a', 'a', 1, 'a b c(d) e'],
  ['what stands above the selected ones stays', 'd', 'e', 1, 'a b c(d e)'],
  ['up, too', 'd', 'e', -1, 'a b c d | e'],
  ['neighbours stay side by side', 'b', 'c', 1, 'a(b c(d)) e'],
])('levels of items: %s', (_name, from, to, by, shown) => {
  const item = (text: string, ...under: NodeJson[]): NodeJson => ({
    type: 'listItem',
    content: [p(text), ...(under.length ? [list(...under)] : [])],
  })
  const list = (...content: NodeJson[]): NodeJson => ({ type: 'orderedList', content })
  const editor = open(list(item('a'), item('b'), item('c', item('d')), item('e')), p())
  // Each text in the document is one letter and occurs once, so it can serve as the key to its
  // place. The selection then runs from before the first letter to behind the last one.
  const places = new Map<string, number>()
  editor.state.doc.descendants((node, pos) => void (node.text && places.set(node.text, pos)))
  select(editor, places.get(from)!, places.get(to)! + 1)
  editor.commands.changeItemLevel(by)
  // Writes an item as its line with the lists under it in brackets: "c(d)" is d one level below c.
  // It counts on the first child of an item being its line and the others being lists.
  const words = (node: PmNode): string =>
    node.type.name === 'orderedList'
      ? node.children
          .map(
            ({ children: [line, ...under] }) =>
              line.textContent + under.map(one => `(${words(one)})`).join(''),
          )
          .join(' ')
      : node.textContent
  // Top-level blocks are parted by a bar, and the empty paragraph at the end is filtered out. So
  // "a b c d | e" tells that e, already on the top level, has left the list and become text.
  expect(editor.state.doc.children.map(words).filter(Boolean).join(' | ')).toBe(shown)
})

test('an item that comes to another level has the look of the numbers there, or its own words’', () => {
  const item = (text: string, numberLook: string | null, ...under: NodeJson[]): NodeJson => ({
    type: 'listItem',
    attrs: { numberLook },
    content: [p(text), ...under],
  })
  const bold = item('x', 'bold')
  // The item x has bold words as well as a bold number, unlike b and c beside it. This makes it
  // the one item whose words could give its number a look of its own.
  bold.content![0].content![0].marks = [{ type: 'bold' }]
  const list = (...content: NodeJson[]): NodeJson => ({ type: 'orderedList', content })
  const editor = open(
    list(item('a', 'bold', list(item('b', null), item('c', null), bold)), item('d', 'bold')),
    p(),
  )
  const move = (text: string, by: 1 | -1) => {
    editor.commands.setTextSelection(placeOf(editor, text))
    editor.commands.changeItemLevel(by)
    let look: unknown
    editor.state.doc.descendants(node => {
      if (node.type.name === 'listItem' && node.firstChild!.textContent === text) look = node.attrs.numberLook
    })
    return look
  }
  // The moves build on one another in the same editor. c goes up beside items with bold numbers
  // and takes their look, then loses it on its way back down; d loses its own under a.
  expect([move('c', -1), move('c', 1), move('d', 1), move('x', -1)]).toEqual(['bold', null, null, 'bold'])
})

test.each([
  ['numbered as', 'orderedList', 'arabicAlpha)'],
  ['a bullet where', 'bulletList', 'dash'],
])('the first item under another one is %s those on its level are', (_how, type, listStyle) => {
  const item = (text: string, ...under: NodeJson[]): NodeJson => ({
    type: 'listItem',
    content: [p(text), ...under],
  })
  const under = { type, attrs: { listStyle }, content: [item('b')] }
  // Only a has a list under it. So when d goes under c there is no list to join, and a new one has
  // to be made, which takes its kind and style from the one under a.
  const content = [item('a', under), item('c'), item('d')]
  const editor = open({ type: 'orderedList', attrs: { listStyle: 'multilevel' }, content }, p())
  editor.commands.setTextSelection(placeOf(editor, 'd'))
  editor.commands.changeItemLevel(1)
  // The second item of the outer list is c, and its last child is the list that the move has made
  // for d. Kind and style are both compared, since a new list is numbered in one case and has
  // dashes in the other.
  expect(editor.state.doc.child(0).child(1).lastChild).toMatchObject({
    type: { name: type },
    attrs: { listStyle },
  })
})

test.each([
  ['b', 'a | b(c d x)'],
  ['c', 'a(b) | c(d x)'],
])('item %s takes along what follows its list in the item above', (moved, shown) => {
  const item = (text: string, ...under: NodeJson[]): NodeJson => ({
    type: 'listItem',
    content: [p(text), ...under],
  })
  const list = (...content: NodeJson[]): NodeJson => ({ type: 'orderedList', content })
  // The item a holds four things: its line, a list with b and c, a second list with d, and a
  // further line x. What goes up leaves the rest of its own list and all that comes after it in a
  // without a place, so these go under it.
  const editor = open(list(item('a', list(item('b'), item('c')), list(item('d')), p('x'))), p())
  editor.commands.setTextSelection(placeOf(editor, moved))
  editor.commands.changeItemLevel(-1)
  editor.state.doc.check()
  // Names the lines under an item without regard to the lists they are in. That the two lists
  // became one is therefore not seen here but in the count of children below.
  const under = ({ children: [line, ...rest] }: PmNode) => {
    const lines = rest.flatMap(one => (one.isTextblock ? [one] : one.children)).map(one => one.textContent)
    return line.textContent + (lines.length ? `(${lines.join(' ')})` : '')
  }
  expect(editor.state.doc.child(0).children.map(under).join(' | ')).toBe(shown)
  expect(editor.state.doc.child(0).lastChild!.childCount).toBe(3) // its line, one list, and x
})

test.each<[string, Record<string, unknown>, Record<string, unknown>]>([
  ['bulletList', { indent: 64, listStyle: 'square' }, { indent: 32, listStyle: 'circle' }],
  ['orderedList', { indent: 32, listStyle: 'alpha' }, { indent: null, listStyle: 'decimal', start: 3 }],
  [
    'orderedList',
    { indent: 32, listStyle: 'multilevel', under: '4' },
    { indent: null, listStyle: 'multilevel', under: null, start: 5 },
  ],
])('a point of a deeper level that stands by itself goes up one level: %s %j', (type, attrs, wanted) => {
  const item = (text: string): NodeJson => ({ type: 'listItem', content: [p(text)] })
  const list = (attrs: Record<string, unknown>, ...texts: string[]): NodeJson => ({
    type,
    attrs,
    content: texts.map(item),
  })
  const editor = open(list({}, 'one', 'two'), p('text'), list(attrs, 'a', 'b', 'c'), p())
  editor.commands.setTextSelection(placeOf(editor, 'b'))
  editor.commands.changeItemLevel(-1)
  editor.state.doc.check()
  // The first two blocks are the list above and the text. The list of three is now in three parts,
  // since b alone changes its level: a stays, b is by itself one level up, and c goes on below.
  const lists = editor.state.doc.children.slice(2, 5)
  expect(lists.map(({ textContent }) => textContent)).toEqual(['a', 'b', 'c'])
  expect(lists[0].attrs).toMatchObject(attrs)
  // A level is 32 wide, so 64 becomes 32, and 32 becomes null for the top. The number counts on
  // from what is above: two items before the text make 3, and a point under 4 that goes up makes
  // 5.
  expect(lists[1].attrs).toMatchObject(wanted)
  // The rest of the list now stands under another number and begins at 1 again. For bullets no
  // start is wanted above, so none is looked at here either.
  expect(lists[2].attrs).toMatchObject({
    indent: attrs.indent,
    ...(wanted.start !== undefined && { start: 1 }),
  })
})

test('Enter leads from a last list to one line, which keeps its look', () => {
  const item = (text: string): NodeJson => ({
    type: 'listItem',
    content: [p(text, { textAlign: 'center' })],
  })
  const editor = open({ type: 'bulletList', content: [item('one'), item('')] }, p())
  // The second item opens at 8 and its paragraph at 9, so 10 is inside the empty one. Enter there
  // leaves the list instead of adding an item.
  editor.commands.setTextSelection(10)
  press(editor, 'Enter')
  editor.commands.insertContent('on')
  const { children } = editor.state.doc
  // Two blocks, not three: the line that comes out of the list and the empty one that stood behind
  // it are one line afterwards, with the centering of the item.
  expect(children.map(block => block.textContent)).toEqual(['one', 'on'])
  expect(children[1].attrs.textAlign).toBe('center')
})

test('Enter in an empty line makes another', () => {
  const editor = open(p('one'), p())
  editor.commands.setTextSelection(6)
  press(editor, 'Enter')
  press(editor, 'Enter')
  editor.commands.insertContent('on')
  // Both presses add a line and the caret goes along, so the words come in the last of three. Two
  // empty lines are left, where an editor that took Enter as leaving the line would have fewer.
  expect(editor.state.doc.children.map(block => block.textContent)).toEqual(['one', '', '', 'on'])
})

test('a paragraph above a list keeps room for its bullets, whoever changes it', () => {
  const bullets: NodeJson = { type: 'bulletList', content: [{ type: 'listItem', content: [p('one')] }] }
  const content = [p('first'), p('plan'), bullets, p('last')]
  const start = Y.encodeStateAsUpdate(
    prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default'),
  )
  // Both begin from the same bytes, so they share one history and can be merged. Had each made the
  // document for itself, Yjs would take the two as different content and a merge would show it
  // twice.
  const clients = ['here', 'there'].map(name => openClient(name, start))
  const [here, there] = clients
  const shown = () => clients.map(({ editor }) => editor.view.dom.children[1].getAttribute('data-above-list'))
  const steps: [string, () => unknown][] = [
    ['centre', () => here.editor.chain().setTextSelection(9).setTextAlign('center').run()],
    ['type', () => here.editor.commands.insertContent('x')],
    ['undo', () => here.editor.commands.undo()],
    ['redo', () => here.editor.commands.redo()],
    ['type elsewhere', () => there.editor.commands.insertContentAt(9, 'y')],
  ]
  for (const [name, step] of steps) {
    const before = here.editor.getHTML()
    step()
    merge(clients)
    // First makes sure that the step did change the text. Without this an undo that did nothing
    // would pass, and the marks below would prove nothing about it.
    expect(here.editor.getHTML(), name).not.toBe(before)
    // Checked in both windows after each merge. Here the paragraph is changed by a command, there
    // by what comes in from the other side, and the mark must outlive both ways.
    expect(shown(), name).toEqual(['ltr', 'ltr'])
  }
  for (const client of clients) client.close()
})

test('a live date alone in a line runs like its language, on screen and in files', () => {
  const content: NodeJson[] = ['en-long', 'iso', 'ar-long', 'time'].map(format => ({
    type: 'paragraph',
    content: [{ type: 'docField', attrs: { kind: 'date', format } }],
  }))
  const classes = [...open(...content).view.dom.children].map(({ classList }) => [...classList].at(-1))
  expect(classes).toEqual(['follows-ltr', 'follows-ltr', 'follows-rtl', 'follows-rtl'])
  const written = withDirections({ type: 'doc', content }).content
  expect(written.map(({ attrs }) => attrs?.dir)).toEqual(['ltr', 'ltr', 'rtl', 'rtl'])
})

test('a list in an item has its marks where the list around it has them, on screen and in files', () => {
  const item = (text: string, ...inner: NodeJson[]) => ({ type: 'listItem', content: [p(text), ...inner] })
  const list = (dir: string | null, ...content: NodeJson[]): NodeJson => ({
    type: 'orderedList',
    attrs: { dir },
    content,
  })
  const beans = list(null, item('Beans', list(null, item('Dark'))))
  const content = [
    list(null, item('قهوة'), item('Coffee', beans)),
    list(
      null,
      item('Coffee', list(null, item('قهوة')), list('rtl', item('Beans', list(null, item('Dark'))))),
    ),
  ]
  // The sides of all lists of one top-level block, outermost first. In the first the Arabic item
  // on top rules the Latin ones below. In the second the inner list with an rtl of its own breaks
  // away, and the list in it follows that one.
  const expected = ['rtl rtl rtl', 'ltr ltr rtl rtl']
  const shown = [...open(...content).view.dom.children].map(top =>
    [top, ...top.querySelectorAll('ol')]
      .map(({ className }) => /container-(\w+)/.exec(className)?.[1])
      .join(' '),
  )
  expect(shown).toEqual(expected)
  // Goes down depth first, a list before what is in it, which is the order that `querySelectorAll`
  // gives for the screen. So the same expected strings serve both checks.
  const sidesIn = ({ type, attrs, content = [] }: NodeJson): string[] => [
    ...(type === 'orderedList' ? [attrs!.dir] : []),
    ...content.flatMap(sidesIn),
  ]
  const written = withDirections({ type: 'doc', content }).content
  expect(written.map(top => sidesIn(top).join(' '))).toEqual(expected)
})

test('a quotation runs as its first line does, on screen and in files', () => {
  const quote = (...lines: NodeJson[]): NodeJson => ({ type: 'blockquote', content: lines })
  // The year has no letters and is passed over. The next line begins in Latin but was set to rtl,
  // and what was set counts before the letters, so the whole quotation runs rtl.
  const letter = quote(p('1989'), p('Marseille، في تشرين', { dir: 'rtl' }), p('عزيزتي'))
  const content = [letter, quote(p('Marseille')), quote(p('عزيزتي', { dir: 'ltr' }))]
  const shown = [...open(...content).view.dom.children].map(({ className }) => className)
  expect(shown).toEqual(['container-rtl', 'container-ltr', 'container-ltr'])
  const written = withDirections({ type: 'doc', content }).content
  expect(written.map(({ attrs }) => attrs!.dir)).toEqual(['rtl', 'ltr', 'ltr'])
})

test('a text runs as its translation does, not as the words struck out for it, on screen and in files', () => {
  const struck = { type: 'text', text: 'Units', marks: [{ type: 'deletion' }] }
  const line = (...texts: string[]): NodeJson => ({
    type: 'paragraph',
    content: [struck, ...texts.map(text => ({ type: 'text', text }))],
  })
  const list = { type: 'orderedList', content: [{ type: 'listItem', content: [line('الوحدات')] }] }
  // Arabic behind struck English, struck words alone, digits behind struck words, and the same in
  // a list. In the middle two nothing is left that has a side, and the struck English must not be
  // taken for one.
  const content: NodeJson[] = [line('الوحدات'), line(), line('12'), list]
  const { dom } = open(...content).view
  expect([...dom.querySelectorAll('p')].map(({ dir }) => dir)).toEqual(['rtl', 'auto', 'auto', 'rtl'])
  expect(dom.lastElementChild!.className).toContain('container-rtl')
  const written = withDirections({ type: 'doc', content }).content
  expect(written.map(({ attrs }) => attrs?.dir)).toEqual(['rtl', undefined, undefined, 'rtl'])
})

test('digits run like their table, else like the paragraph before them, on screen and in files', () => {
  const table = (dir: string | null, ...texts: string[]): NodeJson => ({
    type: 'table',
    attrs: { dir },
    content: [{ type: 'tableRow', content: texts.map(text => ({ type: 'tableCell', content: [p(text)] })) }],
  })
  const content = [p('1'), p('one'), p(), p('٢'), table('rtl', 'Latin', '3'), p('4'), p('نص'), p('5 + 6')]
  const editor = open(...content)
  const classes = () => [...editor.view.dom.children].map(({ classList }) => [...classList].at(-1) ?? '')
  // Nothing is before the first digits, and they run rtl. The fourth line follows "one" across an
  // empty line, and "4" does too, across the table, whose own side does not count for the text
  // below it.
  expect(classes().join()).toBe('follows-rtl,,empty-rtl,follows-ltr,container-rtl,follows-ltr,,follows-rtl')
  const written = withDirections({ type: 'doc', content }).content
  expect(written.map(({ attrs }) => attrs?.dir).join()).toBe('rtl,,,ltr,rtl,ltr,,rtl')
  // The second cell of the row. Its digits take the rtl of the table, not the ltr that the Latin
  // word in the cell beside them would give.
  expect(written[4].content![0].content![1].content![0].attrs).toEqual({ dir: 'rtl' })

  editor.view.dispatch(editor.state.tr.insertText('ع', 4))
  // Place 4 is before the "o" of "one", which now begins with an Arabic letter. The digits two
  // lines further down were not touched, yet have to turn with it.
  expect(classes()[3]).toBe('follows-rtl')
})

test.each<[text: string, dir: string, looks?: NodeJson['attrs']]>([
  ['-300', 'ltr'],
  ['−1,250.50', 'ltr'],
  ['+5%', 'ltr'],
  ['(-25)', 'ltr'],
  ['-$ 40', 'ltr'],
  ['-5 €', 'ltr'],
  ['-٣٠٠٫٥', 'rtl'],
  ['-٥٪', 'rtl'],
  ['300', 'rtl'],
  ['300-', 'rtl'],
  ['3 - 5', 'rtl'],
  ['3-5', 'rtl'],
  ['05/01/2027', 'rtl'],
  ['2027-01-05', 'rtl'],
  ['077 279 3146', 'rtl'],
  ['+962 79 555 1234', 'rtl'],
  ['-', 'rtl'],
  ['\t-300', 'rtl'],
  ['-301', 'rtl', { indent: 40 }],
  ['-302', 'rtl', { indentRight: 40 }],
  ['-303', 'rtl', { textIndent: 40 }],
  ['-304', 'rtl', { namedStyle: 'own' }],
])(
  '%s alone in a cell of an Arabic table is read from its %s side, on screen and in files',
  (text, dir, looks) => {
    const cell = (line: NodeJson): NodeJson => ({ type: 'tableCell', content: [line] })
    const row = {
      type: 'tableRow',
      content: [cell(p('الرصيد')), cell(p(text, looks)), cell(p(text, { ...looks, textAlign: 'center' }))],
    }
    const content = [{ type: 'table', content: [row] }]
    const lines = [...open(...content).view.dom.querySelectorAll('td p')]
    expect(lines.map(line => line.hasAttribute('data-amount'))).toEqual([false, dir === 'ltr', dir === 'ltr'])
    const [, alone, centred] = withDirections({ type: 'doc', content }).content[0].content![0].content!
    // An amount that is written as ltr would go over to the left of its cell. The right is written
    // along with it, so that it stays where lines of an rtl table begin. A line that is no amount
    // gets its side and nothing else.
    expect(alone.content![0].attrs).toEqual(dir === 'ltr' ? { dir, textAlign: 'right' } : { ...looks, dir })
    // A line that was centered keeps that, amount or not: only its side depends on how it is read.
    expect(centred.content![0].attrs).toEqual({ ...looks, dir, textAlign: 'center' })
  },
)

test('a number typed into an Arabic table of a received file reads from the left, and all others stay', () => {
  // All four lines are told to run rtl, as a file may do it. Two hold amounts already, and of the
  // two empty ones the second has an indent, which keeps it from being read as an amount.
  const lines = [...['-1', '', '-2'].map(text => p(text, { dir: 'rtl' })), p('', { dir: 'rtl', indent: 40 })]
  const cells = lines.map(line => ({ type: 'tableCell', content: [line] }))
  const table = (dir: string) => ({
    type: 'table',
    attrs: { dir },
    content: [{ type: 'tableRow', content: cells }],
  })
  const editor = open(table('rtl'), table('ltr'))
  const sides = () => attrsOf(editor).map(({ dir }) => dir)
  const empty: number[] = []
  editor.state.doc.descendants((node, pos) => {
    // Put in front, so that the places run from the last to the first. Typing at a later place
    // does not move those that are still to come.
    if (node.isTextblock && !node.childCount) empty.unshift(pos + 1)
  })
  // The last four in the array are the empty lines of the two tables. An empty line behind the
  // tables would be at the front of the array and is left out.
  for (const place of empty.slice(-4)) {
    select(editor, place)
    for (const letter of '-30') type(editor, letter)
  }
  // Only the second line of the rtl table has given up its side. The amounts that were there stay,
  // and so do the indented line and the whole ltr table, although the same was typed there.
  expect(sides().slice(0, 8).join()).toBe('rtl,auto,rtl,rtl,rtl,rtl,rtl,rtl')
})

test('in files, empty lines run like the text before them, in tables like these', () => {
  const cell = { type: 'tableCell', content: [p()] }
  const table = { type: 'table', attrs: { dir: 'rtl' }, content: [{ type: 'tableRow', content: [cell] }] }
  const content = [p(), p('نص'), p(), p('one'), p(), table, p('', { dir: 'rtl' })]
  // Goes over what `withDirections` has written, since empty lines take their sides from the text
  // around them. That first pass leaves out the sides of lines which show their own, hence the
  // gaps in the expected row.
  const written = withEmptySides(withDirections({ type: 'doc', content })).content
  expect(written.map(({ attrs }) => attrs?.dir).join()).toBe('rtl,,rtl,,ltr,rtl,rtl')
  // The text before the table is Latin, but the empty line in the cell goes by its table, which
  // runs rtl.
  expect(written[5].content![0].content![0].content![0].attrs?.dir).toBe('rtl')
})

test.each([
  ['line-height: 115%', { lineHeight: 1.15 }],
  ['line-height: 24pt; font-size: 12pt', { lineHeight: 2 }],
  ['line-height: 115', { lineHeight: 10 }],
  ['line-height: normal', { lineHeight: null }],
  [
    'text-indent: 0.5in; margin-top: 6pt; margin-bottom: 10%',
    { textIndent: 48, spaceBefore: 8, spaceAfter: null },
  ],
])('a paragraph in HTML with %s', (style, attrs) => {
  const editor = open(p())
  editor.commands.setContent(`<p style="${style}">a</p>`)
  // Lengths come out in pixels at 96 to the inch: 0.5in is 48 and 6pt is 8. A line height in
  // points is divided by the font size, 24 by 12 being 2; a bare 115 ends at the limit of 10, and
  // a share in a margin gives null.
  expect(attrsOf(editor)[0]).toMatchObject(attrs)
})

test('indents stay between nothing and five inches', () => {
  const editor = open(p('a', { indent: 30 }), p('b'))
  select(editor, 1, 5)
  editor.commands.changeIndent(1000)
  // Five inches of 96 pixels are 480. Both lines stop there, although they began 30 apart, so the
  // distance between them is lost.
  expect(attrsOf(editor).map(attrs => attrs.indent)).toEqual([480, 480])
  for (let i = 0; i < 12; i++) press(editor, 'Tab', { shiftKey: true })
  // Twelve presses are enough to bring 480 down to nothing. The lowest value is stored as null and
  // not as 0, and the lines do not go below it.
  expect(attrsOf(editor).map(attrs => attrs.indent)).toEqual([null, null])
})

test('indented lines that become items stand beside their marks', () => {
  const lines = [p('one', { indent: 48 }), p('two', { indent: 96 })]
  const editor = open(...lines, p('-', { indent: 48 }), heading(1, 'end'))
  const indents = () => attrsOf(editor).map(({ indent }) => indent)
  const makers = [
    () => editor.commands.toggleBulletList(),
    () => editor.commands.setListStyle('orderedList', 'roman'),
  ]
  for (const make of makers) {
    // "one" lies from 1 to 4 and "two" from 6 to 9, so the selection holds both lines and not the
    // third, whose indent of 48 must stay.
    select(editor, 1, 8)
    make()
    expect(indents()).toEqual([null, null, 48, null])
    // Puts the paragraphs back for the next way of making a list, and after the last one for the
    // dash below.
    editor.commands.setContent({
      type: 'doc',
      content: [...lines, p('-', { indent: 48 }), heading(1, 'end')],
    })
  }
  select(editor, 12)
  // The caret is right behind the dash, and the space makes a bullet of it. That line alone loses
  // its indent this time, as the other two become no items.
  type(editor, ' ')
  expect(indents()).toEqual([48, 96, null, null])
  expect(editor.state.doc.child(2).type.name).toBe('bulletList')
})

test('Tab goes on from a chosen picture, which stays', () => {
  const picture = { type: 'image', attrs: { src: 'data:image/gif;base64,R0lGODlhAQABAAAAACw=' } }
  const editor = open({ ...p(), content: [picture, { type: 'text', text: 'x' }] })
  editor.commands.setNodeSelection(1)
  press(editor, 'Tab')
  // If the picture were still selected this would replace it. The letter standing before the x
  // shows that Tab has put the caret right behind the picture.
  editor.commands.insertContent('a')
  const line = editor.state.doc.firstChild!
  expect([line.firstChild!.type.name, line.textContent]).toEqual(['image', 'ax'])
})

test('Tab writes a tab in text, and neither in a list nor in a table', () => {
  const items = ['a', 'b'].map(text => ({ type: 'listItem', content: [p(text)] }))
  const editor = open(p('x'), { type: 'bulletList', content: items }, p('y'))
  select(editor, 2)
  press(editor, 'Tab')
  expect(editor.state.doc.firstChild!.textContent).toBe('x\t')
  // The tab just typed has moved all that follows by one: the list opens at 4, and 7 is before the
  // "a". Before the counting was 6.
  select(editor, 7) // the first item has nowhere deeper to go
  press(editor, 'Tab')
  expect(editor.state.doc.child(1).textContent).toBe('ab')
  select(editor, 12)
  press(editor, 'Tab')
  // One item on the top level is left, because b is now under a. The caret was before its first
  // letter, where Tab changes the level.
  expect(editor.state.doc.child(1).childCount).toBe(1)
})

test.each([
  ['from the words of an item to the next cell', 1, 1, 'c', true],
  ['on through a cell of items', 1, 2, 'next', true],
  ['before the first letter a level down', 0, 1, 'b', false],
])('in a cell of a table Tab leads %s', (_name, offset, times, line, isUnchanged) => {
  const list = (...texts: string[]): NodeJson => ({
    type: 'bulletList',
    content: texts.map(text => ({ type: 'listItem', content: [p(text)] })),
  })
  const row = [list('a', 'b'), list('c', 'd'), p('next')].map(cell => ({
    type: 'tableCell',
    content: [cell],
  }))
  const editor = open({ type: 'table', content: [{ type: 'tableRow', content: row }] })
  // An offset of 1 is behind the b and 0 is before it. That alone decides whether Tab goes to the
  // next cell or moves the item.
  select(editor, placeOf(editor, 'b') + offset)
  const before = editor.state.doc
  for (let i = 0; i < times; i++) press(editor, 'Tab')
  const { doc, selection } = editor.state
  // The second press leads from c right to "next" and skips d: Tab goes by cells and not by the
  // items in them. The document may change only where the level does.
  expect([selection.$from.parent.textContent, doc.eq(before)]).toEqual([line, isUnchanged])
})

test('Enter takes along what belongs to every paragraph, and leaves what belongs to one', () => {
  const own = { dropCap: 'drop', dropLines: 4, caption: 'شكل', pageBreakBefore: true }
  const shared = { indent: 48, border: 'box', namedStyle: 'quote', dir: 'rtl' }
  const text = p('abc', { ...own, ...shared })
  const inList: NodeJson = { type: 'bulletList', content: [{ type: 'listItem', content: [text] }] }
  // Enter is pressed at the start, within and at the end of "abc", in a plain paragraph and in an
  // item. An item adds two openings before the text, so the caret is two places further there.
  for (const [start, caret] of [text, inList].flatMap(block => [1, 2, 4].map(at => [block, at] as const))) {
    const editor = open(start, p('d'))
    select(editor, start === text ? caret : caret + 2)
    press(editor, 'Enter')
    const [first, second] = attrsOf(editor)
    // At the start of the text the new line comes above and is the first of the two. Elsewhere the
    // first one is the paragraph that was there, and keeps the caption, the drop cap and the page
    // break.
    const [kept, added] = caret === 1 ? [second, first] : [first, second]
    expect(kept).toMatchObject({ ...own, ...shared })
    expect(added).toMatchObject({ ...shared, dropCap: null, caption: null, pageBreakBefore: null })
  }
})

test.each([
  [
    'a caption',
    { caption: 'Figure' },
    [
      { type: 'seqField', attrs: { label: 'Figure' } },
      { type: 'text', text: ': x' },
    ],
  ],
  [
    'an entry of a list',
    { gen: '{}' },
    [{ type: 'text', text: 'x' }, { type: 'leaderTab' }, { type: 'text', text: '1' }],
  ],
])(
  '%s stays one below a title typed in front of it, and above what is typed behind it',
  (_, own, content) => {
    // The first round puts a T before the words and presses Enter behind it, the second puts it at
    // the end and presses Enter before it. Fields have no text and count as one place, so the end
    // of the caption is 1 + 1 + 3 = 5.
    for (const [typed, at, isRest] of [
      [0, 1, true],
      [content.length, 1 + content.reduce((size, { text = ' ' }) => size + text.length, 0), false],
    ] as const) {
      const words = { type: 'text', text: 'T' }
      const editor = open({ type: 'paragraph', attrs: own, content: content.toSpliced(typed, 0, words) })
      select(editor, isRest ? at + 1 : at)
      press(editor, 'Enter')
      const [name, value] = Object.entries(own)[0]
      // In the first round the title above gets nothing and the words below keep the attribute; in
      // the second it is the other way round. What counts is where the words of the caption go,
      // not which line is the first.
      expect(attrsOf(editor).map(attrs => attrs[name])).toEqual(isRest ? [null, value] : [value, null])
    }
  },
)

test('two captions that came into one line are two again', () => {
  const caption = (text: string) => [
    { type: 'seqField', attrs: { label: 'Figure' } },
    { type: 'text', text },
  ]
  const content = [...caption('a'), ...caption('b')]
  const editor = open({ type: 'paragraph', attrs: { caption: 'Figure' }, content })
  // The field takes one place and the "a" another, so 3 is right before the second field. Each
  // half then holds a field of its own and keeps the attribute.
  select(editor, 3)
  press(editor, 'Enter')
  expect(attrsOf(editor).map(attrs => attrs.caption)).toEqual(['Figure', 'Figure'])
})

test.each([true, false])('lines of a cell stand as close as one, in files of others alone: %s', fullPages => {
  const cell: NodeJson = { type: 'tableCell', content: [p('abc', { spaceAfter: 5 })] }
  const editor = open({ type: 'table', content: [{ type: 'tableRow', content: [cell] }] }, p('def'))
  // The lines of a cell get their distance only where the layout has full pages, and this is how
  // the editor learns it. It has to be set before the first Enter.
  setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => ({ fullPages }) })
  // 7 is behind "abc" in the cell. The line that Enter adds there takes two places, so by the
  // second round the text "def" begins at 14, and 16 is before its f.
  for (const caret of [7, 16]) {
    select(editor, caret)
    press(editor, 'Enter')
  }
  const spaces = attrsOf(editor).map(({ spaceBefore, spaceAfter }) => [spaceBefore, spaceAfter])
  // With full pages a 0 is written above both lines, so also above the one that was there, and
  // otherwise nothing. The 5 below is taken along in either case, and text outside the table gets
  // neither.
  const inCell = [fullPages ? 0 : null, 5]
  expect(spaces).toEqual([inCell, inCell, [null, null], [null, null]])
})

test('the text under a title is neither centred nor as large', () => {
  const large = { type: 'textStyle', attrs: { fontSize: '28pt' } }
  const attrs = { level: 1, textAlign: 'center', lineHeight: 2 }
  const editor = open({ type: 'heading', attrs, content: [{ type: 'text', text: 'Title', marks: [large] }] })
  select(editor, 6)
  press(editor, 'Enter')
  expect(attrsOf(editor)[1]).toMatchObject({ textAlign: null, lineHeight: 2 })
  editor.view.dispatch(editor.state.tr.insertText('text'))
  // A node written as a string names its marks around the text. Plain quotes therefore prove that
  // the large font of the title has not come along.
  expect(String(editor.state.doc.child(1))).toBe('paragraph("text")')
})

test('the text under a title of a Word file is text, where the file says so, and the rest of a title is not', () => {
  const large = { type: 'textStyle', attrs: { fontSize: '28pt' } }
  const attrs = { fileStyle: 'Title', textAlign: 'center' }
  const editor = open(
    { ...p('The title', attrs), content: [{ type: 'text', text: 'The title', marks: [large] }] },
    p('text', { spaceAfter: 8 }),
  )
  const fileLooks = [{ kind: 'style', id: 'Title', isBeforeText: true }]
  // That text follows this style is known only from the looks of the file, so these are handed to
  // the editor first.
  setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => ({ fileLooks }) })
  select(editor, 10)
  press(editor, 'Enter')
  type(editor, 'new')
  // The second Enter is behind "The", in the middle of the title. Here both halves stay a title
  // with its centering and its font, unlike at the end.
  select(editor, 4)
  press(editor, 'Enter')
  const lines = editor.state.doc.children.map(line => [
    line.textContent,
    line.attrs.textAlign,
    line.attrs.spaceAfter,
    line.firstChild?.marks.length,
  ])
  expect(lines).toEqual([
    ['The', 'center', null, 1],
    [' title', 'center', null, 1],
    ['new', null, 8, 0],
    ['text', null, 8, 0],
  ])
})

test('the text under a numbered heading begins where the number did, and looks like the text that stands there', () => {
  const times = { type: 'textStyle', attrs: { fontFamily: 'Times New Roman', fontSize: '12pt' } }
  // The first line hangs out by as much as the heading is indented, 48 - 48 = 0. The number begins
  // at the margin, and so must the text under it, with neither value taken over.
  const title = { ...heading(1, 'Title'), attrs: { level: 1, indent: 48, textIndent: -48 } }
  const editor = open(title, {
    type: 'paragraph',
    content: [{ type: 'text', text: 'below', marks: [times] }],
  })
  select(editor, 6)
  press(editor, 'Enter')
  expect(attrsOf(editor)[1]).toMatchObject({ indent: null, textIndent: null })
  editor.view.dispatch(editor.state.tr.insertText('new'))
  const [, own, below] = editor.state.doc.children
  // The words below the heading are in a font of their own, and the new line takes it from them.
  // Compared are the marks, so family and size are both in it.
  expect(own.firstChild!.marks).toEqual(below.firstChild!.marks)
})

test('the text under a heading has the distances of other text, and not the look of a title below it', () => {
  const large = { type: 'textStyle', attrs: { fontSize: '26pt' } }
  const title = { type: 'paragraph', attrs: { textAlign: 'center', spaceBefore: 90 } }
  const editor = open(
    { ...p('text'), attrs: { spaceAfter: 6 } },
    { ...heading(1, 'New'), attrs: { level: 1, spaceBefore: 60 } },
    { ...title, content: [{ type: 'text', text: 'Title', marks: [large] }] },
  )
  select(editor, 10)
  press(editor, 'Enter')
  editor.view.dispatch(editor.state.tr.insertText('x'))
  // Neither 60 of the heading nor 90 of the title below comes along. The 6 is from the text above
  // the heading, since the block below is no ordinary text to go by.
  expect(attrsOf(editor)[2]).toMatchObject({ spaceBefore: null, spaceAfter: 6 })
  expect(String(editor.state.doc.child(2))).toBe('paragraph("x")')
})

test('a list gets its style, and an outer list keeps its own', () => {
  const editor = open(p('a'))
  editor.commands.setListStyle('orderedList', 'roman')
  expect(editor.getAttributes('orderedList').listStyle).toBe('roman')
  // Enter makes a second item, and Tab puts it under the first. From here on the caret is in an
  // inner list, and a style is for that one unless the third argument says otherwise.
  press(editor, 'Enter')
  press(editor, 'Tab')
  editor.commands.setListStyle('orderedList', 'alpha')
  expect(editor.state.doc.firstChild!.attrs.listStyle).toBe('roman')
  // Numbers of several levels begin with the outermost.
  editor.commands.setListStyle('orderedList', 'multilevel', true)
  expect(editor.state.doc.firstChild!.attrs.listStyle).toBe('multilevel')
  expect(editor.getAttributes('orderedList').listStyle).toBeNull()
})

test('every selected cell gets a list, and all lose theirs together', () => {
  const item = { type: 'bulletList', content: [{ type: 'listItem', content: [p('three')] }] }
  const cells = [p('one'), p('two'), item].map(block => ({ type: 'tableCell', content: [block] }))
  const editor = open({ type: 'table', content: [{ type: 'tableRow', content: cells }] })
  const blocks = () =>
    editor.state.doc.firstChild!.firstChild!.children.map(cell => cell.firstChild!.type.name)
  const { doc, tr } = editor.state
  // The first cell is seven places long and begins at 2, so the others begin at 9 and 16. Of the
  // two selected, one has a list already: the first toggle fills the other, and the second takes
  // both away.
  editor.view.dispatch(tr.setSelection(CellSelection.create(doc, 9, 16) as unknown as Selection))
  editor.commands.toggleBulletList()
  expect(blocks()).toEqual(['paragraph', 'bulletList', 'bulletList'])
  editor.commands.toggleBulletList()
  expect(blocks()).toEqual(['paragraph', 'paragraph', 'paragraph'])
})

test('numbers given to a column of cells go on from row to row, and from the row above', () => {
  const row = (text: string) => ({
    type: 'tableRow',
    content: [text, 'x'].map(each => ({ type: 'tableCell', content: [p(each)] })),
  })
  const editor = open({ type: 'table', content: ['No.', 'a', 'b', 'c', 'd'].map(row) })
  const number = (from: string, to: string) => {
    const { doc, tr } = editor.state
    // Around the letter are a table, a row and a cell at depths 1, 2 and 3. A cell selection wants
    // the place right before a cell, hence `before(3)`.
    const cell = (text: string) => doc.resolve(placeOf(editor, text)).before(3)
    const cells = CellSelection.create(doc, cell(from), cell(to)) as unknown as Selection
    editor.view.dispatch(tr.setSelection(cells))
    editor.commands.toggleOrderedList()
  }
  const column = () =>
    editor.state.doc.firstChild!.children.map(({ firstChild: cell }) => {
      const { type, attrs } = cell!.firstChild!
      // A list shows the number it begins with before its text, and a cell without one shows the
      // text alone. As each cell holds a single item, that is the number seen in its row.
      return (type.name === 'orderedList' ? attrs.start : '') + cell!.textContent
    })
  // Selected from below upwards on purpose: the numbers must follow the rows, whichever end the
  // selection began at.
  number('b', 'a')
  expect(column()).toEqual(['No.', '1a', '2b', 'c', 'd'])
  number('c', 'd')
  // The two cells above are not selected, but end at 2, so these go on with 3. Had they no
  // numbers, they would begin at 1.
  expect(column()).toEqual(['No.', '1a', '2b', '3c', '4d'])
  number('a', 'd')
  expect(column()).toEqual(['No.', 'a', 'b', 'c', 'd'])
  const toggle = (text: string) =>
    editor.chain().setTextSelection(placeOf(editor, text)).toggleOrderedList().run()
  for (const text of ['a', 'b', 'd']) toggle(text)
  // Given one by one, b goes on from a. Above d is a cell without a number, so d begins at 1
  // again.
  expect(column()).toEqual(['No.', '1a', '2b', 'c', '1d'])
  number('b', 'a')
  number('b', 'a')
  toggle('c')
  // c now fills the gap and counts on from b. The d below it keeps its 1, as it was numbered by
  // itself before.
  expect(column()).toEqual(['No.', '1a', '2b', '3c', '1d'])
  toggle('b')
  toggle('b')
  expect(column()).toEqual(['No.', '1a', '2b', '3c', '1d'])
  editor.commands.setListStyle('orderedList', 'arabic')
  const styles = () =>
    editor.state.doc.firstChild!.children.map(row => row.firstChild!.firstChild!.attrs.listStyle)
  // The caret is in b, and the style goes to the cells whose numbers run on from 1 to 3. The d
  // begins its own count and stays without one; the heading has a paragraph, which knows no such
  // attribute.
  expect(styles()).toEqual([undefined, 'arabic', 'arabic', 'arabic', null])
})

const itemOf = (...content: NodeJson[]): NodeJson => ({ type: 'listItem', content })
const numbers = (...content: NodeJson[]): NodeJson => ({ type: 'orderedList', content })
/** Items in brackets, with a sign for their kind. */
const shape = (node: PmNode, list = ''): string => {
  if (node.isTextblock) return node.textContent
  // The kind of a list is told to its items from here, as an item does not know it. So "[#a[•b]]"
  // is a bullet under a numbered item, and a line that an item has besides its first follows
  // without brackets.
  const inner = node.children.map(child => shape(child, node.type.name === 'bulletList' ? '•' : '#'))
  return node.type.name === 'listItem' ? `[${list}${inner.join('')}]` : inner.join('')
}

test.each<[string, NodeJson[], string, string, string]>([
  [
    'text and a list',
    [p('a'), numbers(itemOf(p('b'), numbers(itemOf(p('c')))), itemOf(p('d')))],
    'ab',
    '[•a][•b[•c]][•d]',
    'ab[•c][•d]',
  ],
  ['items with those below', [numbers(itemOf(p('a'), numbers(itemOf(p('b')))))], 'ab', '[•a[•b]]', 'ab'],
  ['one below others', [numbers(itemOf(p('a'), numbers(itemOf(p('b')))))], 'b', '[#a[•b]]', '[#a]b'],
])('bullets for %s change no level, and go altogether', (_name, content, lines, made, gone) => {
  const editor = open(...content)
  editor.commands.setTextSelection({
    from: placeOf(editor, lines[0]),
    to: placeOf(editor, lines.at(-1)!) + 1,
  })
  editor.commands.toggleBulletList()
  // In the first case c and d were not selected but are in the list that b is in, and become
  // bullets with it. In the last only the inner list is b's, so a keeps its number.
  expect(shape(editor.state.doc)).toBe(made)
  editor.commands.toggleBulletList()
  // Now only the selected lines lose their marks. Items that were not selected keep the bullets
  // that they got by the first toggle and do not go back to numbers.
  expect(shape(editor.state.doc)).toBe(gone)
})

test('Enter in an empty point leads up a level also between others, and from the topmost to a line without a number', () => {
  const editor = open(numbers(itemOf(p('a'), numbers(itemOf(p('b')), itemOf(p('c')))), itemOf(p('d'))))
  editor.commands.setTextSelection(placeOf(editor, 'b') + 1)
  const enter = () => {
    press(editor, 'Enter')
    return shape(editor.state.doc)
  }
  expect(enter()).toBe('[#a[#b][#][#c]][#d]')
  // The empty item has gone up beside a. As c came after it in the inner list, it goes along and
  // is now under the empty item.
  expect(enter()).toBe('[#a[#b]][#[#c]][#d]')
  enter()
  editor.commands.insertContent('x')
  // On the top level the number goes altogether. The line becomes a further one of the item above,
  // behind b, and the list with c follows it there, so nothing below changes its level.
  expect(shape(editor.state.doc)).toBe('[#a[#b]x[#c]][#d]')
})

test('a style for new items is none for the list beside them', () => {
  const editor = open({ ...numbers(itemOf(p('a'))), attrs: { start: 3 } }, p('b'), numbers(itemOf(p('c'))))
  editor.commands.setTextSelection(placeOf(editor, 'b'))
  editor.commands.setListStyle('orderedList', 'alpha')
  const lists = editor.state.doc.children.slice(0, 3)
  // Three lists remain three: b does not join the one above it, which would number it 4 without
  // its letters, and the list below keeps its own look and start.
  expect(lists.map(({ attrs, textContent }) => [textContent, attrs.listStyle, attrs.start])).toEqual([
    ['a', null, 3],
    ['b', 'alpha', 1],
    ['c', null, 1],
  ])
})

test('the table of contents lists the headings as they are', () => {
  const toc = (attrs = {}): NodeJson => ({ type: 'tableOfContents', attrs })
  const editor = open(
    toc({ title: '', levels: 2 }),
    toc({ showPages: false }),
    heading(1, 'One'),
    heading(3, 'Deep'),
    heading(2, ' '),
  )
  const [first, second] = editor.view.dom.querySelectorAll<HTMLElement>('.toc')
  // The first list goes down to level 2, so "Deep" on level 3 is not in it, and a heading of a
  // mere blank is in neither. The 1 behind "One" is its page.
  expect(first.textContent).toBe('One1')
  expect(first.dir).toBe('ltr')
  expect(second.textContent).toBe('جدول المحتوياتOneDeep')
  // Each table of contents takes one place, so the first heading opens at 2 and 3 is before its
  // "O". The lists must follow an edit made outside them.
  editor.commands.insertContentAt(3, 'X')
  expect(first.textContent).toBe('XOne1')
  // Places are those before the headings, so a click can lead there. "XOne" takes 4 + 2 places
  // from 2 on, which puts the next at 8.
  expect(collectHeadings(editor)).toEqual([
    { level: 1, text: 'XOne', pos: 2, page: '1', side: 'ltr' },
    { level: 3, text: 'Deep', pos: 8, page: '1', side: 'ltr' },
  ])
  editor.commands.deleteRange({ from: 2, to: editor.state.doc.content.size })
  // With no headings left the list does not go empty, but shows a hint in their place.
  expect(first.textContent).toBe('أضف عناوين للمستند لتظهر هنا.')
})

test('of several documents in a text, each has contents of its own', () => {
  const toc: NodeJson = { type: 'tableOfContents', attrs: { title: '', showPages: false } }
  const anew = { type: 'pageBreak', attrs: { numbersAnew: true } }
  const editor = open(toc, heading(1, 'Ali'), anew, toc, heading(1, 'Mona'))
  const lists = () => [...editor.view.dom.querySelectorAll('.toc')].map(({ textContent }) => textContent)
  // A break that begins the numbers anew parts the documents. Each list takes the headings of its
  // own part only, though both are in one editor.
  expect(lists()).toEqual(['Ali', 'Mona'])
  expect(collectHeadings(editor).map(({ document }) => document)).toEqual([undefined, 1])
  // The first list is at 0 and "Ali" from 1 to 6, so the range holds just the break. Without it
  // there is one document, and both lists show all its headings.
  editor.commands.deleteRange({ from: 6, to: 7 })
  expect(lists()).toEqual(['AliMona', 'AliMona'])
})

test('the contents run as most headings were set to run, on screen and in a file', () => {
  const turned = { ...heading(1, 'الأول'), attrs: { level: 1, dir: 'ltr' } }
  // Two of the three headings are set to ltr against their Arabic letters. They outvote the one
  // that goes by its text.
  const editor = open({ type: 'tableOfContents' }, turned, heading(1, 'الثاني'), turned)
  expect(editor.view.dom.querySelector<HTMLElement>('.toc')!.dir).toBe('ltr')
  expect(contentsSide(collectHeadings(editor))).toBe('ltr')
  // Here no side is given and the texts decide, one for each way. Such a tie ends in rtl.
  expect(contentsSide([{ text: '1 الأول' }, { text: 'Two' }])).toBe('rtl')
})

test('a heading is listed with the number that its Word file gives it', () => {
  const numbered = (level: number, form: string, text: string) => {
    const node = heading(level, text)
    return { ...node, attrs: { ...node.attrs, numbered: form } }
  }
  const [chapter, section] = ['0|decimal|%1', '1|decimal,lowerLetter|%1.%2)']
  const editor = open(
    numbered(1, chapter, 'One'),
    numbered(2, section, 'Deep'),
    numbered(1, chapter, 'Two'),
    numbered(2, section, 'First'),
    numbered(2, section, 'Second'),
  )
  const texts = collectHeadings(editor).map(({ text }) => text)
  // The letters begin at a again under the second chapter, and they take its number in front. Each
  // number is worked out from the headings above it, so their order in the document matters.
  expect(texts).toEqual(['1 One', '1.a) Deep', '2 Two', '2.a) First', '2.b) Second'])
})

test('a heading is listed without the words that are struck out of it', () => {
  const struck = { type: 'text', text: 'Draft', marks: [{ type: 'deletion' }] }
  const title = { ...heading(1, ''), content: [struck, { type: 'text', text: 'Final' }] }
  const editor = open(title, { ...heading(1, ''), content: [struck] })
  // The second heading has nothing but struck words. It is left out altogether and not listed as
  // an empty line.
  expect(collectHeadings(editor).map(({ text }) => text)).toEqual(['Final'])
})

test('keys align paragraphs and break pages', () => {
  const editor = open(p('abc'))
  press(editor, 'e', { ctrlKey: true })
  expect(attrsOf(editor)[0].textAlign).toBe('center')
  select(editor, 4)
  press(editor, 'Enter', { ctrlKey: true })
  // The caret was at the end of the text, so the paragraph behind the break is empty. It gives a
  // place to write on below.
  expect(editor.state.doc.children.map(node => node.type.name)).toEqual([
    'paragraph',
    'pageBreak',
    'paragraph',
  ])
})

const list = (type: string, ...items: string[]): NodeJson => ({
  type,
  content: items.map(item => ({ type: 'listItem', content: [p(item)] })),
})
const rows = (...texts: string[]): NodeJson => ({
  type: 'table',
  content: texts.map(text => ({ type: 'tableRow', content: [{ type: 'tableCell', content: [p(text)] }] })),
})

test.each<[string, NodeJson, string, string[]]>([
  ['at the end of an item', list('bulletList', 'one', 'two|', 'three'), 'X', ['one two', 'BREAK', 'X three']],
  ['within an item', list('orderedList', 'one', 'tw|o', 'three'), 'X', ['one tw', 'BREAK', 'Xo three']],
  ['at the start of an item', list('bulletList', 'one', '|two'), 'X', ['one', 'BREAK', 'Xtwo']],
  ['in a table', rows('one', 't|wo', 'three'), 'X', ['one', 'BREAK', 'tXwo three']],
  ['within a paragraph', p('on|e'), 'X', ['on', 'BREAK', 'Xe']],
  ['before a paragraph', p('|one'), 'X', ['BREAK', 'Xone']],
  ['behind a paragraph', p('one|'), 'X', ['one', 'BREAK', 'X']],
  ['in a quotation', { type: 'blockquote', content: [p('on|e'), p('two')] }, 'X', ['on', 'BREAK', 'Xe two']],
])('a page break %s divides it there', (_name, block, typed, wanted) => {
  // The bar in a text marks the caret and is taken out before the editor sees the block. Copying
  // through a string changes it at whatever depth it stands and leaves the data of the test as it
  // was.
  const editor = open(JSON.parse(JSON.stringify(block).replace('|', '')), p('end'))
  const whole = JSON.stringify(block)
  // The letters on both sides of the bar, for "tw|o" these are "tw" and "o". Together they find
  // the text node in the document, and the length of the first gives the caret in it.
  const before = /"text":"([^"]*)\|/.exec(whole)![1]
  const after = /\|([^"]*)"/.exec(whole)![1]
  editor.state.doc.descendants((node, pos) => {
    if (node.text === before + after) select(editor, pos + before.length)
  })
  editor.commands.insertPageBreak()
  // What is typed after the break shows where the caret has come to. It must be below the break,
  // at the same letters as before.
  editor.view.dispatch(editor.state.tr.insertText(typed))
  editor.state.doc.check()
  const parts = editor.state.doc.children.map(node =>
    node.type.name === 'pageBreak' ? 'BREAK' : node.textBetween(0, node.content.size, ' ').trim(),
  )
  // A row is not cut: the break goes before the whole row, and the caret stays in its word,
  // "tXwo". In items and quotations the text itself is divided at the caret.
  expect(parts).toEqual([...wanted, 'end'])
  const numbers = editor.state.doc.children.flatMap(({ type, attrs }) =>
    type.name === 'orderedList' ? attrs.start : [],
  )
  // Only one case has a numbered list. Its first part keeps two items, "one" and "tw", so the
  // second part goes on with 3 rather than from 1. Where there are no numbers none may appear.
  expect(numbers).toEqual(numbers.length ? [1, 3] : [])
})

test('text below a page break goes on like the paragraph above it, but for a title', () => {
  const below = (attrs: object) => {
    const editor = open({ ...p('above'), attrs })
    select(editor, 6)
    editor.commands.insertPageBreak()
    return editor.state.doc.lastChild!.attrs
  }
  const text = { textAlign: 'justify', dir: 'rtl', spaceAfter: 8 }
  expect(below({ ...text, dropCap: 'in' })).toMatchObject({ ...text, dropCap: null })
  // A centered line is taken for a title here, and the text below it takes neither the centering
  // nor the distance. In the case above, alignment, side and distance all go on, and only the drop
  // cap stays behind.
  expect(below({ ...text, textAlign: 'center' })).toMatchObject({ textAlign: null, spaceAfter: null })
})

test('in an English table, Arabic raises only the lines of its row', () => {
  const rows = [
    ['Name', 'Amina'],
    ['Mother', 'أمينة'],
    ['Sex', 'f'],
  ]
  const cells = rows.map(row => `<tr>${row.map(text => `<td><p>${text}</p></td>`).join('')}</tr>`)
  const editor = open()
  editor.commands.setContent(`<table>${cells.join('')}</table>`)
  const raised = editor.view.dom.querySelectorAll('[data-holds-arabic]')
  // One element is marked, and its text is that of both cells of the middle row. So the mark is on
  // the row, and the rows above and below it stay as low as Latin text.
  expect([...raised].map(({ textContent }) => textContent)).toEqual(['Motherأمينة'])
})

test('a line that only one of two cells has belongs to both once their table runs the other way', () => {
  const [line, none] = [{ s: 'solid', w: 0.5, c: '#000000' }, { s: 'none' }]
  const cell = (text: string, right: object) => ({
    type: 'tableCell',
    attrs: { borders: { left: line, right } },
    content: [p(text)],
  })
  // Between a and b only b draws the line, on its left, and likewise c between b and c. The right
  // of a and b says none.
  const cells = [cell('a', none), cell('b', none), cell('c', line)]
  const table = { type: 'table', attrs: { dir: 'ltr' }, content: [{ type: 'tableRow', content: cells }] }
  const { tr } = open(table).state
  // Works on a transaction that is never dispatched; 0 is the place of the table in the document.
  turnTable(tr, 0, 'rtl')
  const borders = tr.doc.firstChild!.firstChild!.children.map(({ attrs }) => attrs.borders)
  // Swapping the sides alone would leave a with none on its left. Both neighbours have the line
  // instead, so it does not matter which of the two is asked for it.
  expect(borders).toEqual([1, 2, 3].map(() => ({ left: line, right: line })))
})
