// Tracked changes and writing together, typed with real keys in a real page.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSourcePage, type SourcePage } from '../drawing/page'

const MODULE = 'tests/editor/trackingPage.ts'

/**
 * text has every tracked insertion and deletion still in it; accepted and rejected are the same
 * document with all revisions resolved one way or the other.
 */
interface Result {
  text: string
  accepted: string
  rejected: string
  revisions: string[]
  caret: number
}

let source: SourcePage
beforeAll(async () => {
  source = await openSourcePage(MODULE)
})
afterAll(() => source?.close())

/**
 * A leading quotation mark means text to type and is itself cut off: '"xy' types xy, while 'Enter'
 * is pressed as a key.
 */
const press = async (...keys: string[]) => {
  for (const key of keys) {
    if (key.startsWith('"')) await source.page.keyboard.type(key.slice(1))
    else await source.page.keyboard.press(key)
  }
}
const result = (who = 0) => source.call<Result>(MODULE, 'result', who)

// The last column is the text once all changes are accepted, with paragraphs parted by line
// breaks. The text after rejecting needs no column, since it must be the opening paragraphs
// without the bar.
test.each<[string, string[], string[], string]>([
  ['typing', ['ab|cd'], ['"xy'], 'abxycd'],
  ['typing Arabic', ['كتب| الدرس'], ['" الولد'], 'كتب الولد الدرس'],
  ['Backspace, then typing', ['abc|d'], ['Backspace', 'Backspace', '"x'], 'axd'],
  ['Delete, then typing', ['a|bcd'], ['Delete', 'Delete', '"x'], 'axd'],
  ['taking back what was typed', ['a|b'], ['"xyz', 'Backspace', 'Backspace'], 'axb'],
  ['typing over a selection', ['a|bcd'], ['Shift+ArrowRight', 'Shift+ArrowRight', '"x'], 'axd'],
  ['typing over one letter', ['a|bc'], ['Shift+ArrowRight', '"x'], 'axc'],
  ['Enter and typing', ['ab|cd'], ['Enter', '"x'], 'ab\nxcd'],
  ['joining paragraphs', ['ab', '|cd'], ['Backspace', '"x'], 'abxcd'],
  ['everything anew', ['ab|', 'cd'], ['Control+a', '"new'], 'new'],
  ['a list from its sign', ['|', 'b'], ['"- one', 'Enter', '"two'], 'one\ntwo\nb'],
  ['a list sign taken back', ['|', 'b'], ['"- ', 'Backspace', '"x'], '- x\nb'],
  ['a word made bold by its signs', ['a|'], ['" **b** c'], 'a b c'],
  ['an automatic link', ['a|'], ['" www.example.org b'], 'a www.example.org b'],
  ['a bold word', ['ab|'], ['Control+b', '"x'], 'abx'],
])('%s is tracked', async (_name, paragraphs, keys, wanted) => {
  for (const viaContext of [false, true]) {
    await source.call(MODULE, 'open', paragraphs, viaContext)
    // Comes after open each time, because open makes new editors and the setting lives in the
    // editor's storage.
    await source.call(MODULE, 'track', 0, true)
    await press(...keys)
    const { accepted, rejected, revisions } = await result()
    // The mode is part of the comparison only so that a failure shows which of the two rounds it
    // came from.
    expect({ viaContext, accepted, rejected }).toEqual({
      viaContext,
      accepted: wanted,
      rejected: paragraphs.join('\n').replace('|', ''),
    })
    expect(revisions.length).toBeGreaterThan(0)
    // The second editor got the changes only through the shared document, so equal lists show that
    // the revisions travel with it, kind, author and text.
    expect((await result(1)).revisions).toEqual(revisions)
  }
})

test('composed letters are tracked once, and stay out of the way of what others write', async () => {
  for (const viaContext of [false, true]) {
    await source.call(MODULE, 'open', ['ab|cd', 'second'], viaContext)
    await source.call(MODULE, 'track', 0, true)
    const session = await source.page.context().newCDPSession(source.page)
    // Three states of one composition, each replacing the one before. Only the committed 日本 may
    // remain: a leftover "n" or に would show up in accepted, and an untracked one in rejected as
    // well.
    for (const text of ['n', 'に', 'にほ']) {
      await session.send('Input.imeSetComposition', {
        text,
        selectionStart: text.length,
        selectionEnd: text.length,
      })
    }
    await session.send('Input.insertText', { text: '日本' })
    await press('"x')
    expect(await result()).toMatchObject({ accepted: 'ab日本xcd\nsecond', rejected: 'abcd\nsecond' })
  }
})

test('two people write and undo, each only what is their own', async () => {
  await source.call(MODULE, 'open', ['one|', 'two'], true)
  // Only the second person's editor tracks, so " here" goes in as plain text and " there" as a
  // revision.
  await source.call(MODULE, 'track', 1, true)
  await press('" here')
  // "one here" fills positions 1 to 9; leaving that paragraph and entering the next takes two
  // more, so "two" runs from 11 to 14. Position 14 is its end, and 9 below is the end of "one
  // here".
  await source.call(MODULE, 'focus', 1, 14)
  await press('" there')
  await source.call(MODULE, 'focus', 0, 9)
  await press('Control+z')
  // Undo in the first editor must take back " here", although " there" was written later. The two
  // spaces after the name are the separator and the space that was typed.
  expect(await result(1)).toMatchObject({ text: 'one\ntwo there', revisions: ['ins Omar  there'] })
  await press('Control+y')
  expect(await result(1)).toMatchObject({ text: 'one here\ntwo there' })
  // Accepted in the first editor, looked at in the second: the resolved state has to arrive there
  // too.
  await source.call(MODULE, 'acceptAll')
  expect(await result(1)).toMatchObject({ text: 'one here\ntwo there', revisions: [] })
})
