// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { resolvedDoc, reviewExtensions } from '../review'
import type { DocumentJson, NodeJson } from '../schema/json'
import { IndexEntry } from '../schema/references'
import { exchange, openEditor, openSharedEditor, placeOf } from '../testing/plainEditor'
import {
  findExtensions,
  findMatches,
  replaceAll,
  replaceCurrent,
  type SearchOptions,
  searchInfo,
  setSearch,
  stepSearch,
} from './index'

const wildcards = { wildcards: true }
const bare = { ignoreDiacritics: true }

// Each row holds a text, a query, its options and the parts of the text that must be found, as
// they stand there: the hit for "كتب" keeps its diacritics. One lam-alef character answers to two
// letters, and an emoji counts as one character for "?" although it takes two code units. Soft
// hyphens inside a word do not hinder a hit. A query that is malformed, as "(b" or "[z-a]", finds
// nothing and does not throw; nor does a bare "*", or a lone diacritic when those are ignored,
// find anything.
test.each<[string, string, SearchOptions, string[]]>([
  ['كَتَبَ الولد', 'كتب', bare, ['كَتَبَ']],
  ['كَتَبَ الولد', 'كتب', {}, []],
  ['الس\ufefbم و\ufef7ن', 'السلام', {}, ['الس\ufefbم']],
  ['و\ufef7ن', 'لان', { ignoreHamza: true }, ['\ufef7ن']],
  ['كتبَ', 'كتب', { wholeWord: true }, []],
  ['أكل إكل آكل اكل', 'أكل', { ignoreHamza: true }, ['أكل', 'إكل', 'آكل', 'اكل']],
  ['عام ٤٢ و42 p^', '^#^#', {}, ['٤٢', '42']],
  ['a ^p', '^p', {}, ['p']],
  ['a ^p', '^^', {}, ['^']],
  ['a.b a+b', 'a.b', {}, ['a.b']],
  ['one  \u00a0two', '^w^w', {}, ['  \u00a0']],
  ['Ab aB', 'ab', { matchCase: true }, []],
  ['don’t “go” at\u00a05', '\'t "go" at 5', {}, ['’t “go” at\u00a05']],
  ['a\u00a0b c', '^s', {}, ['\u00a0']],
  ['co\u00adope\u00adrate', 'cooperate', {}, ['co\u00adope\u00adrate']],
  ['Σίσυφος', 'ΣΊΣΥΦΟΣ', {}, ['Σίσυφος']],
  ['x', '\u064e', bare, []],
  ['abc12def', '[!0-9]@', wildcards, ['abc', 'def']],
  ['caab', 'a{2}', wildcards, ['aa']],
  ['aaaa', 'a{2,3}', wildcards, ['aaa']],
  ['a{2}', '\\{2', wildcards, ['{2']],
  ['abab x', '(ab)@', wildcards, ['abab']],
  ['so say sssay', '<s*y>', wildcards, ['so say', 'sssay']],
  ['STRASSE ß', 'ß', wildcards, ['ß']],
  ['K k', 'k', wildcards, ['K', 'k']],
  ['anything', '*', wildcards, []],
  ['a(b', '(b', wildcards, []],
  ['abc', '[z-a]', wildcards, []],
  ['abc', '@a', wildcards, []],
  ['ماذا؟ نعم', '?ا\\؟', wildcards, ['ذا؟']],
  ['كتاب', 'كت؟ب', wildcards, ['كتاب']],
  ['😀😀', '?{2}', wildcards, ['😀😀']],
])('in "%s" the query "%s" with %o finds %o', (text, query, options, found) => {
  // Given as JSON, since parsing HTML would collapse the two spaces that the "^w^w" row counts on.
  const { doc } = openEditor({
    type: 'doc',
    content: [{ type: 'paragraph', content: [{ type: 'text', text }] }],
  }).state
  // Reading the text back from the positions checks both where a hit lies and how long it is.
  expect(findMatches(doc, query, options).map(({ from, to }) => doc.textBetween(from, to))).toEqual(found)
})

test('a line break and a picture are one character each, and runs of a format end at them', () => {
  const { doc } = openEditor('<p><strong>a<br>b</strong> <strong>c</strong></p>').state
  // The break stands for "any character" here, but in the next line it does not pass for white
  // space.
  expect(findMatches(doc, 'a^?b', {})).toHaveLength(1)
  expect(findMatches(doc, 'a^wb', {})).toHaveLength(0)
  // Without a query each run of the format is a hit: "a", "b" and "c". The break parts the first
  // two, though one bold element holds them all.
  expect(findMatches(doc, '', { format: 'bold' })).toHaveLength(3)
  expect(findMatches(doc, 'c', { format: 'bold' })).toHaveLength(1)
  expect(findMatches(doc, 'c', { format: 'italic' })).toHaveLength(0)
  // An unknown mark gives no hits, where an error would also be thinkable.
  expect(findMatches(doc, '', { format: 'no such mark' })).toHaveLength(0)
})

test('a pattern that would take too long is stopped, and typing does not start it again', () => {
  const editor = openEditor(`<p>${'a'.repeat(20_000)}</p>`, findExtensions)
  // The text has no "b", so the search can only fail, after trying the countless ways to share out
  // the letters among 90 nested repeats.
  setSearch(editor, `${'(a@)@'.repeat(90)}b`, wildcards)
  editor.commands.setContent('<p>x</p>') // a search of this would end at once
  // The new content is a single letter, yet the search is still marked as stopped. Only the next
  // `setSearch` clears that.
  expect(searchInfo(editor.state)).toEqual({ count: 0, index: 0, stopped: true })
  setSearch(editor, 'x', wildcards)
  expect(searchInfo(editor.state)).toEqual({ count: 1, index: 0, stopped: false })
})

test('hits stay right through edits here and elsewhere, and the current one wraps round', () => {
  const here = new Y.Doc()
  const there = new Y.Doc()
  const a = openSharedEditor(here, findExtensions)
  a.commands.setContent('<p>one cat</p><p>two cats</p><p>cat three</p>')
  exchange(here, there)
  // Opened after the exchange, so that it starts from the shared text. It has no search of its
  // own: its edits reach the other editor only as remote changes.
  const b = openSharedEditor(there)
  setSearch(a, 'cat', {})
  stepSearch(a, -1)
  // Going back from the first of three hits leads to the last, index 2, and selects it.
  expect(searchInfo(a.state)).toMatchObject({ count: 3, index: 2 })
  expect(a.state.selection.from).toBe(placeOf(a, 'cat three'))
  b.commands.insertContentAt(1, 'a cat and ')
  // The place is looked up anew, because the insertion before it has moved the text. Each
  // insertion brings one more "cat": 3 + 2 = 5.
  b.commands.insertContentAt(placeOf(b, 'three'), 'cat ')
  exchange(here, there)
  expect(searchInfo(a.state).count).toBe(5)
  // The highlighted texts are compared too, since a highlight that had not moved with the edits
  // would cover other letters while the count was still right.
  const shown = Array.from(a.view.dom.querySelectorAll('.search-hit'), hit => hit.textContent)
  expect(shown).toEqual(Array(5).fill('cat'))
  stepSearch(a, 1)
  expect(a.view.dom.querySelectorAll('.search-hit.current')).toHaveLength(1)
  // An empty query ends the search and takes its highlights away.
  setSearch(a, '', {})
  expect(a.view.dom.querySelector('.search-hit')).toBeNull()
})

test('a found text goes back unchanged, whatever codes it looks like', () => {
  const editor = openEditor('<p>a$&amp;^t b</p>', findExtensions)
  // "^^" stands for a plain caret, so this finds "a$&^t" literally. In the replacement "^&" is the
  // found text, here put in twice. Its "$&" and "^t" must not be read as codes again, neither by a
  // string replacement nor by the search's own.
  setSearch(editor, 'a$&^^t', {})
  expect(replaceAll(editor, '^&^&')).toBe(1)
  expect(editor.state.doc.textContent).toBe('a$&^ta$&^t b')
  setSearch(editor, ' b', {})
  replaceAll(editor, '^sB')
  expect(editor.state.doc.textContent).toBe('a$&^ta$&^t\u00a0B')
})

test('a search without result leaves the caret where it was', () => {
  const editor = openEditor('<p>cathedral, cat</p>', findExtensions)
  editor.commands.setTextSelection(11)
  setSearch(editor, 'cat', {})
  stepSearch(editor, 1)
  // The step goes to the hit after the caret, at 12, not to the "cat" of "cathedral" at 1.
  expect(editor.state.selection.from).toBe(12)
  setSearch(editor, 'cats', {})
  // Though the selection had moved to the hit at 12, it is back at 11, where the user had put the
  // caret, and it is empty.
  expect([editor.state.selection.from, editor.state.selection.to]).toEqual([11, 11])
})

test('wildcard groups go into the replacement, without diacritics when those are ignored', () => {
  const editor = openEditor('<p>الكِتاب والقلم الجديد</p>', findExtensions)
  setSearch(editor, '<(ال)(*)>', { ...wildcards, ...bare })
  // Group 2 is the word without its article. "والقلم" does not begin with the article, so two
  // words change, not three. The first also loses its kasra, because the group comes from the text
  // as it was searched.
  expect(replaceAll(editor, '\\2')).toBe(2)
  expect(editor.state.doc.textContent).toBe('كتاب والقلم جديد')
})

test('a line break inside a hit survives its own replacement', () => {
  const editor = openEditor('<p>a<br>b</p>', findExtensions)
  setSearch(editor, 'a^?b', {})
  replaceAll(editor, '[^&]')
  // The break is a node and not a character, so the found piece has to go back as content: as
  // plain text it would be lost.
  expect(editor.getHTML()).toContain('[a<br>b]')
})

test('replaced text keeps its marks and gets the new format', () => {
  const editor = openEditor('<p>see <em>x</em> there</p>', findExtensions)
  setSearch(editor, 'x', { replaceFormat: 'bold' })
  replaceCurrent(editor, 'yes')
  expect(editor.getHTML()).toContain('<strong><em>yes</em></strong>')
  setSearch(editor, 'there', { replaceFormat: 'underline' })
  // With a format to apply, an empty replacement keeps the word and only formats it. The word is
  // still there afterwards, hence the one hit below.
  replaceCurrent(editor, '')
  expect(editor.getHTML()).toContain('<u>there</u>')
  expect(searchInfo(editor.state)).toMatchObject({ count: 1, index: 0 })
})

test('a name that is replaced is replaced in the entries that it was marked for', () => {
  const entry = (main: string) => `<span data-index-entry="true" data-main="${main}"></span>`
  // The three entries differ in how they relate to the text before them: the first repeats it, the
  // second turns the name round, and the third says something else with the same family name.
  const editor = openEditor(
    `<p>Tarek El-Masry${entry('Tarek El-Masry')}, Karim El-Masry${entry('El-Masry, Karim')} and Mona${entry('El-Masry family')}</p>`,
    [...findExtensions, ...reviewExtensions, IndexEntry],
  )
  const entries = () =>
    editor.state.doc.firstChild!.children.flatMap(({ type, attrs }) =>
      type.name === 'indexEntry' ? attrs.main : [],
    )
  setSearch(editor, 'a', {})
  replaceCurrent(editor, 'aa')
  // Only the first entry follows. The "a" is 13 characters before an entry of 14, so it is
  // replaced at index 1. It is no whole word, which the other two would require.
  expect(entries()).toEqual(['Taarek El-Masry', 'El-Masry, Karim', 'El-Masry family'])
  setSearch(editor, 'Taarek', {})
  replaceCurrent(editor, 'Tarik')
  setSearch(editor, 'Masry', {})
  replaceAll(editor, 'Masri')
  // The third entry changes through Karim's "Masry", which stands 14 characters before it, within
  // the entry's own length of 15, and is a whole word in both.
  expect(entries()).toEqual(['Tarik El-Masri', 'El-Masri, Karim', 'El-Masri family'])

  editor.storage.trackChanges.enabled = true
  setSearch(editor, 'Tarik', {})
  replaceAll(editor, 'Tarek')
  const kept = (accept: boolean) =>
    placesIn(resolvedDoc(editor.getJSON() as DocumentJson, accept)).map(({ attrs }) => attrs?.main)
  // Accepting gives the new name and refusing the old one, which works only because a tracked
  // replacement puts a second entry beside the first instead of changing it.
  expect([true, false].map(accept => kept(accept)[0])).toEqual(['Tarek El-Masri', 'Tarik El-Masri'])
  // Accepting must also drop the old entry, else there would be four.
  expect(kept(true)).toHaveLength(3)
})

/**
 * Walks the JSON that `resolvedDoc` gives. It may stand below the test that calls it, since tests
 * run after the whole module is evaluated.
 */
const placesIn = (node: NodeJson): NodeJson[] =>
  node.type === 'indexEntry' ? [node] : (node.content ?? []).flatMap(placesIn)

// In the first and third rows the replaced word occurs in the entry only inside another,
// "medicine" and "Hassan". In the second the entry has the word, but the text has it only as the
// end of "Berlin". Only the last has a whole word on both sides, and changes.
test.each([
  ['in', 'at', 'in Cairo', 'Cairo, medicine and', 'Cairo, medicine and'],
  ['in', 'at', 'Berlin', 'Berlin, life in', 'Berlin, life in'],
  ['an', 'a', 'an Hassan', 'Hassan, Ali', 'Hassan, Ali'],
  ['حسن', 'حسين', 'علي حسن', 'حسن، علي', 'حسين، علي'],
])(
  'in an entry that says more than the text, "%s" is replaced by "%s" as a word',
  (was, is, text, main, after) => {
    const entry = `<span data-index-entry="true" data-main="${main}"></span>`
    const editor = openEditor(`<p>${text}${entry}</p>`, [...findExtensions, IndexEntry])
    setSearch(editor, was, {})
    replaceCurrent(editor, is)
    expect(editor.state.doc.firstChild!.lastChild!.attrs.main).toBe(after)
  },
)

test('what is struck out keeps its words when changes are no longer tracked', () => {
  const editor = openEditor('<p>old, old and old</p>', [...findExtensions, ...reviewExtensions])
  editor.storage.trackChanges.enabled = true
  // While changes are tracked this only marks the second "old" as deleted. Its text stays, so it
  // must be passed over below, even with tracking off again.
  editor.commands.deleteRange({ from: 6, to: 9 })
  editor.storage.trackChanges.enabled = false
  setSearch(editor, 'old', {})
  expect(replaceAll(editor, 'new')).toBe(2)
  expect(editor.getText()).toBe('new, old and new')
})

test('with changes tracked, replacing goes on from hit to hit and leaves alone what is struck out', () => {
  const editor = openEditor('<p>cat a cat b</p><p>cat</p>', [...findExtensions, ...reviewExtensions])
  editor.storage.trackChanges.enabled = true
  setSearch(editor, 'cat', {})
  replaceCurrent(editor, 'one')
  replaceCurrent(editor, 'two')
  stepSearch(editor, 1)
  replaceCurrent(editor, 'over what is struck out')
  // Struck-out words still count as hits, so there are three. The last call changed none of them,
  // and the current hit is the third, the only one left to replace.
  expect(searchInfo(editor.state)).toMatchObject({ count: 3, index: 2 })
  expect(replaceAll(editor, 'three')).toBe(1)
  // Zero means that nothing was left to replace, unlike the null of a replacement that protection
  // refuses.
  expect(replaceAll(editor, 'four')).toBe(0)
  replaceCurrent(editor, 'five')
  expect(editor.state.doc.textContent).toBe('catone a cattwo bcatthree')
})

test('replacing passes over new words that hold the old ones', () => {
  const editor = openEditor('<p>cat, cat, cat</p>', findExtensions)
  setSearch(editor, 'cat', {})
  stepSearch(editor, 1)
  // "cats" holds "cat", so the next replacement must begin after the new word; otherwise it would
  // make "catss". Starting past the first hit, three calls still reach all three by wrapping
  // round.
  replaceCurrent(editor, 'cats')
  replaceCurrent(editor, 'cats')
  replaceCurrent(editor, 'cats')
  expect(editor.state.doc.textContent).toBe('cats, cats, cats')
})

test('what protection refuses does not count as replaced, and protection says so itself', () => {
  const editor = openEditor('<p>cat</p>', [...findExtensions, ...reviewExtensions])
  const onBlocked = vi.fn()
  Object.assign(editor.storage.editProtection, { mode: 'readOnly', onBlocked })
  setSearch(editor, 'cat', {})
  // Null and not 0: there was a hit, but protection refused it.
  expect(replaceAll(editor, 'dog')).toBeNull()
  expect(onBlocked).toHaveBeenCalledTimes(1)
  editor.storage.editProtection.mode = ''
  // The mark exempts this text from protection, so of the three cats just this one may change.
  const part = { type: 'text', text: 'a cat', marks: [{ type: 'editException' }] }
  editor.commands.insertContentAt(5, [part, { type: 'text', text: ', cat' }])
  editor.storage.editProtection.mode = 'readOnly'
  expect(replaceAll(editor, 'dog')).toBe(1)
  expect(editor.state.doc.textContent).toBe('cata dog, cat')
  // The two cats that remain are both protected, so the answer is null again.
  expect(replaceAll(editor, 'dog')).toBeNull()
})

test('one undo takes a replacement everywhere back, and nothing typed before it', () => {
  const editor = openSharedEditor(new Y.Doc(), findExtensions)
  editor.commands.setContent(`<p>${'a b '.repeat(50)}</p>`.repeat(20))
  const text = editor.state.doc.textContent
  setSearch(editor, 'a', {})
  // 50 in each of 20 paragraphs. The replacement holds the query, so the count afterwards is again
  // 1000.
  expect(replaceAll(editor, 'ab')).toBe(1000)
  expect(searchInfo(editor.state).count).toBe(1000)
  editor.commands.insertContentAt(1, 'typed')
  // The first undo takes back only what was typed, the second all 1000 replacements, and the
  // content set at the start stays.
  editor.commands.undo()
  editor.commands.undo()
  expect(editor.state.doc.textContent).toBe(text)
})

test('thousands of hits are counted at once and highlighted when the view has looked', async () => {
  const editor = openEditor(`<p>${'a b '.repeat(30)}</p>`.repeat(50), findExtensions)
  setSearch(editor, 'a', {})
  // 30 in each of 50 paragraphs, counted without waiting. The highlights may come later, hence the
  // wait below.
  expect(searchInfo(editor.state).count).toBe(1500)
  const shown = () => editor.view.dom.querySelectorAll('.search-hit').length
  await vi.waitFor(() => expect(shown()).toBe(1500))
  editor.commands.insertContentAt(1, 'a')
  // Once they are shown, an edit updates them at once: there is no waiting here.
  expect(shown()).toBe(1501)
})

// The text has lam and alef in one character, and each query covers only one of the two. The
// character must be taken apart: replacing "سل" by "كل" leaves the alef, which gives "كلام". In
// the last row "^&" is the lam alone, not the whole character, so doubling it gives two lams and
// one alef.
test.each([
  ['سل', 'كل', 'كلام'],
  ['ام', 'م', 'سلم'],
  ['ل', '^&^&', 'سللام'],
])('replacing %s with %s leaves the other half of a lam-alef form', (query, replacement, expected) => {
  const editor = openEditor(
    { type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: 'س\ufefbم' }] }] },
    findExtensions,
  )
  setSearch(editor, query, {})
  replaceAll(editor, replacement)
  expect(editor.state.doc.textContent).toBe(expected)
})
