// @vitest-environment happy-dom
import { Plugin } from '@tiptap/pm/state'
import { afterEach, expect, test, vi } from 'vitest'
import type { NodeJson } from '../schema'
import { closeEditors, jsonOf, openEditor, openPair, paragraph, words } from '../testing/editors'
import { currentControl, insertControl, insertControlBlock, UNLOCK } from '.'

afterEach(closeEditors)

const control = (attrs: object): NodeJson => ({ type: 'contentControl', attrs })
const locked = control({ lockDelete: true })

// Positions count from 1 inside the paragraph: a 1, b 2, the control 3, c 4, d 5. The range from 1
// to 5 takes in the control, and since a filter refuses a whole transaction, the letters of that
// range stay as well.
test('a locked control stays, whatever is deleted around it', () => {
  const editor = openEditor([paragraph('ab', locked, 'cd')])
  editor.commands.deleteRange({ from: 1, to: 5 })
  expect(editor.state.doc.textContent).toBe('abcd')
  // This range holds only "ab", so it goes, and the control moves from 3 to 1, where the next
  // steps expect it.
  editor.commands.deleteRange({ from: 1, to: 3 })
  expect(editor.state.doc.textContent).toBe('cd')
  const { tr, schema } = editor.state
  // The guard compares how many locked controls there are, not which ones: one goes and one comes,
  // so the exchange passes without UNLOCK.
  editor.view.dispatch(tr.replaceWith(1, 2, schema.nodeFromJSON(control({ lockDelete: true, tag: 'new' }))))
  expect(editor.state.doc.nodeAt(1)?.attrs.tag).toBe('new')
  // Here the count falls from 1 to 0, which passes only because of the mark on the transaction.
  editor.view.dispatch(editor.state.tr.delete(1, 2).setMeta(UNLOCK, true))
  expect(editor.state.doc.childCount).toBe(1)
  expect(editor.state.doc.nodeAt(1)?.isText).toBe(true)
})

test('a new field looks and may be filled in as words typed there', () => {
  const marks = [{ type: 'editException' }, { type: 'bold' }]
  const editor = openEditor([paragraph({ type: 'text', text: 'Phone: ', marks })])
  // "Phone: " has seven characters, so 8 is the end of the text, where the control takes over the
  // marks of the words before it.
  editor.commands.setTextSelection(8)
  insertControl(editor, 'text')
  expect(
    editor.state.doc
      .nodeAt(8)
      ?.marks.map(({ type }) => type.name)
      .sort(),
  ).toEqual(['bold', 'editException'])
})

test('a locked control goes when another device deleted it', () => {
  const { a, b, exchange } = openPair()
  a.commands.insertContentAt(0, paragraph(locked, 'x'))
  exchange()
  // UNLOCK is set on this transaction alone. The other editor gets the deletion as a sync
  // transaction, which the guard lets through by its own rule; if it were refused there, the two
  // documents would differ.
  a.view.dispatch(a.state.tr.delete(1, 2).setMeta(UNLOCK, true))
  exchange()
  expect(jsonOf(b)).toEqual(jsonOf(a))
})

test('controls are filled in where they stand', () => {
  // The check box stands at 1, the text field at 2 and "x" at 3. A cleared box is stored as an
  // empty string, not as 'false'.
  const editor = openEditor([paragraph(control({ kind: 'checkbox' }), control({ kind: 'text' }), 'x')])
  const value = (pos: number) => editor.state.doc.nodeAt(pos)?.attrs.value
  editor.view.dom.querySelector<HTMLElement>('.cc-check')!.click()
  expect(value(1)).toBe('true')
  expect(editor.view.dom.querySelector('.cc-check')?.textContent).toBe('☒')
  editor.view.dom.querySelector<HTMLElement>('.cc-check')!.click()
  expect(value(1)).toBe('')
  const input = editor.view.dom.querySelector('input')!
  input.dispatchEvent(new FocusEvent('focus'))
  input.value = 'ليلى'
  input.dispatchEvent(new Event('input'))
  expect(value(2)).toBe('ليلى')
  // Storing the answer must keep the same element: a rebuilt one would lose the focus and the
  // caret at each letter.
  expect(editor.view.dom.querySelector('input')).toBe(input)
  // Position 3 is just behind the field, which still makes it the current one.
  editor.commands.setTextSelection(3)
  expect(currentControl(editor)?.pos).toBe(2)

  // From here on each change of the document is refused, so the field has to go back to the stored
  // answer instead of showing one that was not kept.
  editor.registerPlugin(new Plugin({ filterTransaction: tr => !tr.docChanged }))
  input.value = 'refused'
  input.dispatchEvent(new Event('input'))
  expect(editor.view.dom.querySelector('input')?.value).toBe('ليلى')
})

test.each(['text', 'dropdown', 'checkbox'])('a locked field takes the focus and no answer: %s', kind => {
  // The value 'true' fits all three kinds, as text, as an item of the list and as a ticked box, so
  // one expectation serves them all.
  const attrs = { kind, lockContent: true, value: 'true', options: '["true","b"]' }
  const editor = openEditor([paragraph(control(attrs), 'x')])
  // An element can take the focus only while it is in the document.
  document.body.append(editor.view.dom)
  const onBlocked = vi.fn()
  editor.storage.editProtection.onBlocked = onBlocked
  const field = editor.view.dom.querySelector<HTMLElement>('.cc :is(input, select, button)')!
  field.focus()
  expect(document.activeElement).toBe(field)
  // A dispatched key types nothing by itself, so the sign of a refusal is that its default action
  // was prevented.
  const key = new KeyboardEvent('keydown', { key: 'b', bubbles: true, cancelable: true })
  field.dispatchEvent(key)
  if (kind === 'checkbox') field.click()
  expect([key.defaultPrevented, editor.state.doc.nodeAt(1)?.attrs.value]).toEqual([true, 'true'])
  expect(onBlocked).toHaveBeenCalledWith(true)
})

test('a new list starts with three items', () => {
  const editor = openEditor()
  insertControl(editor, 'dropdown')
  const { kind, options } = editor.state.doc.nodeAt(1)!.attrs
  expect([kind, JSON.parse(options).length]).toEqual(['dropdown', 3])
})

// The last column is the key that leaves the control again; the second tells whether an input has
// the focus, which a check box does not offer.
test.each([
  ['text', true, 'ArrowRight'],
  ['combo', true, 'Enter'],
  ['date', true, 'ArrowRight'],
  ['checkbox', false, 'ArrowRight'],
] as const)('after a new control, what is typed is its answer: %s %s, until %s', (kind, isInField, last) => {
  const editor = openEditor([paragraph('x')])
  document.body.append(editor.view.dom)
  editor.commands.setTextSelection(2)
  // The control goes behind "x" and fills 2 to 3, so 3 in the last check is the place right after
  // it.
  insertControl(editor, kind)
  expect(document.activeElement instanceof HTMLInputElement).toBe(isInField)
  const key = new KeyboardEvent('keydown', { key: last, cancelable: true })
  document.activeElement!.dispatchEvent(key)
  expect(document.activeElement).toBe(editor.view.dom)
  expect(editor.state.selection.from).toBe(3)
})

test('keys at a control that the arrow keys selected answer it', () => {
  const editor = openEditor([
    paragraph(control({ kind: 'text', value: 'ab' }), control({ kind: 'checkbox' }), 'x'),
  ])
  const { dom } = editor.view
  document.body.append(dom)
  // Selects the control as a node, sends the key to the editor rather than to the field, and
  // returns what has the focus afterwards.
  const press = (pos: number, key: string) => {
    editor.commands.setNodeSelection(pos)
    dom.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
    return document.activeElement
  }
  const input = dom.querySelector('input')!
  expect(press(1, 'c')).toBe(input)
  // The caret is behind the two letters of "ab", so the typed letter continues the answer and does
  // not replace it.
  expect([input.selectionStart, input.selectionEnd]).toEqual([2, 2])
  expect(press(1, 'Tab')).toBe(dom.querySelector('.cc-check'))
  expect(press(2, 'Enter')).toBe(dom.querySelector('.cc-check'))
  expect(editor.state.doc.nodeAt(2)?.attrs.value).toBe('true')
  const back = new KeyboardEvent('keydown', { key: 'ArrowLeft', bubbles: true, cancelable: true })
  document.activeElement!.dispatchEvent(back)
  // Leaving backwards puts the cursor at 2, in front of the check box.
  expect([document.activeElement, editor.state.selection.from]).toEqual([dom, 2])
  press(1, 'Backspace')
  // With the text control gone, the check box has moved from 2 to 1.
  expect(editor.state.doc.nodeAt(1)?.attrs.kind).toBe('checkbox')
})

test('Tab leads from field to field, past sections and hidden fields, and behind the last one to the next cell', () => {
  const cell = (...content: (string | NodeJson)[]): NodeJson => ({
    type: 'tableCell',
    content: [paragraph(...content)],
  })
  const editor = openEditor([
    paragraph(control({ kind: 'text', value: 'a' })),
    { type: 'controlBlock', content: [paragraph('why')] },
    paragraph(control({ kind: 'checkbox' })),
    {
      type: 'table',
      content: [
        { type: 'tableRow', content: [cell('Ward'), cell(control({ kind: 'dropdown' }))] },
        { type: 'tableRow', content: [cell('Days'), cell()] },
      ],
    },
  ])
  const { dom } = editor.view
  document.body.append(dom)
  // Returns the focused field, or, once the focus is back in the text, the words of the paragraph
  // and the offset at which the selection ends.
  const press = (shiftKey = false) => {
    const key = new KeyboardEvent('keydown', { key: 'Tab', shiftKey, bubbles: true, cancelable: true })
    document.activeElement!.dispatchEvent(key)
    const { $from, $to } = editor.state.selection
    return document.activeElement === dom
      ? [$from.parent.textContent, $to.parentOffset]
      : document.activeElement
  }
  const [field, deleted, list] = ['input', '.cc-check', 'select'].map(
    name => dom.querySelector<HTMLElement>(name)!,
  )
  field.focus()
  // The items of the array run in order, so Shift+Tab starts from the field that Tab has just
  // reached.
  expect([press(), press(true)]).toEqual([deleted, field])
  // An element without client rects counts as not shown, so Tab now passes over the check box in
  // both directions.
  deleted.closest<HTMLElement>('.cc')!.getClientRects = () => [] as unknown as DOMRectList
  expect([press(), press(true)]).toEqual([list, field])
  list.focus()
  // No field follows the list, so the next cell is entered with its text selected, up to offset 4,
  // the length of "Days".
  expect(press()).toEqual(['Days', 4])
})

test('a new control is the current one until the cursor goes elsewhere', () => {
  const editor = openEditor([paragraph(control({ kind: 'text', title: 'first' }), 'x')])
  editor.view.dom.querySelector('input')!.dispatchEvent(new FocusEvent('focus'))
  expect(currentControl(editor)?.node.attrs.title).toBe('first')
  editor.commands.setTextSelection(3)
  insertControlBlock(editor, 'rich')
  // The list lands inside the new section, and the control itself is current, not the section
  // around it.
  insertControl(editor, 'dropdown')
  expect(currentControl(editor)?.node.attrs.kind).toBe('dropdown')
  // Typing moves the cursor away from the list, which leaves the surrounding section as the
  // current control.
  editor.commands.insertContent('word')
  expect(currentControl(editor)?.node.type.name).toBe('controlBlock')
})

test('a date is typed in the order in which its control shows it', () => {
  const editor = openEditor([paragraph(control({ kind: 'date', dateFormat: 'dd/MM/yyyy' }))])
  const [input] = editor.view.dom.querySelectorAll('input')
  const enter = (text: string, type: string) => {
    input.value = text
    input.dispatchEvent(new Event(type))
    return editor.state.doc.nodeAt(1)!.attrs.value
  }
  // Seven digits are no date yet, so nothing is stored while typing; the eighth completes day,
  // month and year.
  expect(enter('1401202', 'input')).toBe('')
  expect(enter('14012027', 'input')).toBe('2027-01-14')
  expect(editor.view.dom.querySelector('.cc-text')?.textContent).toBe('14/01/2027')
  // Words that are no date are kept as they stand, but only on change, when the entry is finished.
  expect(enter('عند التسليم', 'change')).toBe('عند التسليم')
})

const block = (...content: NodeJson[]) => ({ type: 'controlBlock', content })
const heading = { type: 'heading', attrs: { level: 1 }, content: [words('title')] }
// Plain paragraphs merge into one text and lose their bold; a field or a heading among them keeps
// the content as it is.
test.each([
  [
    'two paragraphs as one text',
    [paragraph('one'), paragraph(words('two', 'bold'))],
    block(paragraph('one\ntwo')),
  ],
  [
    'a paragraph with a field as a whole',
    [paragraph('a', control({}), 'b')],
    block(paragraph('a', control({}), 'b')),
  ],
  ['a heading as a whole', [heading, paragraph('b')], block(heading, paragraph('b'))],
])('a block takes in %s', (_name, content, expected) => {
  const editor = openEditor(content)
  editor.commands.selectAll()
  insertControlBlock(editor, 'rich')
  // The expected block passes through an editor too, so that both sides carry the same default
  // attributes.
  const whole = openEditor([expected])
  expect(jsonOf(editor).content.find(node => node.type === 'controlBlock')).toEqual(jsonOf(whole).content[0])
})

test('another copy of a section is one more control, with notes of its own', () => {
  const note = { type: 'noteRef', attrs: { id: 'n' } }
  const editor = openEditor([{ ...block(paragraph('row', note)), attrs: { kind: 'repeat' } }])
  // The button is looked up anew for each press; three presses make four sections out of one.
  for (let press = 0; press < 3; press++) editor.view.dom.querySelector<HTMLElement>('.cc-repeat')!.click()
  const sections = jsonOf(editor).content.filter(node => node.type === 'controlBlock')
  expect(sections.map(section => section.content?.length)).toEqual([1, 1, 1, 1])
  // The note is the second item of each paragraph, behind "row"; a copied id would make the set
  // smaller than four.
  expect(new Set(sections.map(section => section.content?.[0].content?.[1].attrs?.id)).size).toBe(4)
})
