// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import { expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { exchange, openEditor, openSharedEditor, placeOf } from '../testing/plainEditor'
import { Proofing, proofStorage, replaceIssue } from './proofing'
import { ReadAloudMark, showReading } from './proofingReading'
import { findIssues, ignoreKey } from './proofingRules'
import { countText } from './proofingText'

const none = new Set<string>()
/**
 * Both words stand in lower case; 'Wrnog' or any other form is not a member.
 */
const wrong = new Set(['wrnog', 'خطاء'])

/**
 * `check` stands in for the host's dictionaries and, like them, answers only the refused words.
 */
const proofing = (check = async (words: string[]) => words.filter(word => wrong.has(word))) => [
  Proofing.configure({ check }),
]

/**
 * Runs a check at once and waits until its underlines are drawn. `checkWords` calls the listeners
 * last, and returns before that when the dictionaries fail, so the promise then stays pending
 * until a later check succeeds.
 */
function checked(editor: Editor): Promise<void> {
  const storage = proofStorage(editor)
  return new Promise(resolve => {
    const done = () => {
      // Each listener takes itself out, or it would be called again by every later check.
      storage.onChecked.delete(done)
      resolve()
    }
    storage.onChecked.add(done)
    storage.refresh()
  })
}

const underlined = (editor: Editor) =>
  Array.from(editor.view.dom.querySelectorAll<HTMLElement>('[data-issue]'), element => [
    element.className,
    element.textContent,
  ])

// Each row holds the text, the rule, the text it should find and its replacement. Undefined in the
// last two means that the rule must stay silent, as for the dots of 'One ...'.
test.each<[string, string, string | undefined, string | undefined]>([
  ['Say the The thing', 'repeat', 'the The', 'the'],
  ['one  two', 'spaces', '  ', ' '],
  ['one , two', 'before-mark', ' ,', ','],
  ['One ...', 'before-mark', undefined, undefined],
  ['نعم،لا', 'after-mark', '،', '، '],
  ['نعم ,لا', 'arabic-comma', ' ,', '،'],
  ['نعم;', 'arabic-semicolon', ';', '؛'],
  ['نعم?', 'arabic-question', '?', '؟'],
  ['hello there', 'capital', 'h', 'H'],
  ['One. two three', 'capital', '. t', '. T'],
  ['a cat', 'capital', undefined, undefined],
  [
    'Shops (e.g. with panels) and others, cf. earlier work by Ito et al. who saw it',
    'capital',
    undefined,
    undefined,
  ],
  ['Between Northwind Ltd. and the U.S. branch of it', 'capital', undefined, undefined],
  ['Take a apple', 'an', 'a ', 'an '],
  ['Take a unidentified one', 'an', 'a ', 'an '],
  ['Not a unit, a user, a European, a one-time event or a utility', 'an', undefined, undefined],
])('in "%s" the rule "%s" finds "%s"', (text, rule, found, replace) => {
  const { doc } = openEditor({
    type: 'doc',
    content: [{ type: 'paragraph', content: [{ type: 'text', text }] }],
  }).state
  const issue = findIssues(doc, none, none).find(other => other.rule === rule)
  expect(issue?.text).toBe(found)
  expect(issue?.replace).toBe(replace)
  // The positions must cover the very text that is reported, since a correction replaces by
  // position.
  if (issue) expect(doc.textBetween(issue.from, issue.to)).toBe(found)
  if (issue) expect(findIssues(doc, none, new Set([ignoreKey(issue)]))).not.toContainEqual(issue)
})

test('links, addresses, code and text without proofing are passed over, and what follows is underlined from its own letter', () => {
  const { doc } = openEditor(
    '<p><a href="https://x.org">wrnog</a>wrnog <code>wrnog</code> wrnog@x.org https://wrnog.org/wrnog <span data-proof-language="true" data-noproof="true">wrnog</span></p><pre>wrnog</pre>',
  ).state
  const issues = findIssues(doc, wrong, none).filter(({ kind }) => kind === 'spelling')
  // The paragraph opens at 0, so the linked word takes 1 to 6 and the plain one after it 6 to 11.
  expect(issues.map(({ from, to }) => [from, to])).toEqual([[6, 11]])
})

test('a bookmark within a word parts it neither for the dictionary nor in a correction', () => {
  const editor = openEditor('<p>A wrn<span data-bookmark="here"></span>og word</p>')
  const [issue] = findIssues(editor.state.doc, wrong, none)
  expect(issue?.text).toBe('wrnog')
  // `replaceIssue` leaves the bookmark out of the text it compares and puts it back behind the new
  // word.
  expect(replaceIssue(editor, issue, 'wrong')).toBe(true)
  expect(editor.getText()).toBe('A wrong word')
  expect(editor.getHTML()).toContain('data-bookmark="here"')
})

test('a sentence is long from 41 words on', () => {
  // Only 'long' is kept, because a word said over and over also sets off other rules.
  const long = (words: number) =>
    findIssues(openEditor(`<p>${'Word '.repeat(words)}.</p>`).state.doc, none, none).filter(
      ({ rule }) => rule === 'long',
    )
  expect(long(40)).toEqual([])
  expect(long(41)).toMatchObject([{ kind: 'refinement', message: expect.stringContaining('41') }])
})

test('counts of a text', () => {
  expect(countText(' \n ')).toEqual({ words: 0, withSpaces: 2, noSpaces: 0 })
  // The line break is not counted and the emoji counts as one character and one word: 3 + 1 + 1 +
  // 3 make 8, or 7 without the space.
  expect(countText('one 😀\ntwo')).toEqual({ words: 3, withSpaces: 8, noSpaces: 7 })
})

test('words are asked about once, underlined, and their findings move with edits from both sides', async () => {
  const here = new Y.Doc()
  const there = new Y.Doc()
  const check = vi.fn(async (words: string[]) => words.filter(word => wrong.has(word)))
  const a = openSharedEditor(here, proofing(check))
  a.commands.setContent('<p>This is wrnog.</p><p>هذا خطاء كبير I</p>')
  // With the space already there this makes two, the third finding in `all`.
  a.commands.insertContentAt(placeOf(a, 'كبير'), ' ')
  exchange(here, there)
  const b = openSharedEditor(there)
  await checked(a)
  // By now every word is in `known`, so nothing is left to send.
  await checked(a)
  expect(check).toHaveBeenCalledTimes(1)
  expect(check.mock.calls[0][0]).not.toContain('I')
  const all = [
    ['spell-error', 'wrnog'],
    ['spell-error', 'خطاء'],
    ['grammar-error', '  '],
  ]
  expect(underlined(a)).toEqual(all)

  // The object itself is kept: edits move its `from` and `to` in place, so it can still be used
  // after the exchange.
  const [, issue] = proofStorage(a).issues
  a.commands.insertContentAt(1, 'Here: ')
  b.commands.insertContentAt(placeOf(b, 'هذا'), 'نعم ')
  b.commands.insertContentAt(1, '(')
  exchange(here, there)
  // No check has run since the edits, so these are the old underlines, moved along.
  expect(underlined(a)).toEqual(all)
  expect(replaceIssue(a, issue, 'خطأ')).toBe(true)
  expect(a.getText()).toContain('هذا خطأ  كبير')
  // The finding's text is gone from its place, so a second correction changes nothing.
  expect(replaceIssue(a, issue, 'خطأ')).toBe(false)

  // This only hides underlines: the finding stays in `issues`, as the 'spaces' test below shows.
  proofStorage(a).grammar = false
  await checked(a)
  expect(underlined(a)).toEqual([['spell-error', 'wrnog']])
  expect(proofStorage(a).issues.some(({ rule }) => rule === 'spaces')).toBe(true)
  proofStorage(a).enabled = false
  await checked(a)
  expect(underlined(a)).toEqual([])
})

test('words are sent again after the dictionaries failed', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const check = vi.fn().mockRejectedValueOnce(new Error('gone')).mockResolvedValue(['wrnog'])
  const editor = openEditor('<p>Wrnog wrnog</p>', proofing(check))
  // `checked` would hang here, as a failed check calls no listener; the logged error tells when it
  // is over.
  proofStorage(editor).refresh()
  await vi.waitFor(() => expect(log).toHaveBeenCalledWith('[proof]', expect.any(Error)))
  log.mockRestore()
  // Words enter `known` only after an answer, so the failed ones go out again.
  await checked(editor)
  expect(underlined(editor)).toContainEqual(['spell-error', 'wrnog'])
})

test('the word that is read aloud stays marked while others edit', () => {
  const here = new Y.Doc()
  const there = new Y.Doc()
  const a = openSharedEditor(here, [ReadAloudMark])
  a.commands.setContent('<p>one two three</p>')
  exchange(here, there)
  const b = openSharedEditor(there)
  // 'two' stands at 5 to 8; the five characters that the other side puts before it move it to 10
  // to 13.
  showReading(a, { from: placeOf(a, 'two'), to: placeOf(a, 'two') + 3 })
  b.commands.insertContentAt(1, 'zero ')
  exchange(here, there)
  expect(a.view.dom.querySelector('.read-aloud-word')?.textContent).toBe('two')
  showReading(a, null)
  expect(a.view.dom.querySelector('.read-aloud-word')).toBeNull()
})
