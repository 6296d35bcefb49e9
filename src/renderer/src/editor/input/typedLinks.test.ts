// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { select, type } from '../testing/edits'
import { openEditor, placeOf } from '../testing/plainEditor'
import { TypedLinks } from './typedLinks'

/**
 * Letter by letter, because the link is carried on from the place where the letter before ended.
 */
function write(editor: ReturnType<typeof openEditor>, text: string) {
  for (const letter of text) type(editor, letter)
}

test.each<[string, string, string]>([
  ['a link', 'our website', 'موقع البرنامج'],
  ['its last word', 'website', 'our موقع البرنامج'],
])('all words typed over %s are the link, until the caret has been elsewhere', (_name, words, linked) => {
  const editor = openEditor('<p>See <a href="https://example.org">our website</a></p>', [TypedLinks])
  const links = () => [...editor.view.dom.querySelectorAll('a')].map(link => link.textContent)
  const start = placeOf(editor, words)
  select(editor, start, start + words.length)
  write(editor, 'موقع البرنامج')
  expect(links()).toEqual([linked])
  // The caret leaves and comes back to the same place. A move that changes no text forgets where
  // the new words ended, so the return does not continue the link.
  const end = editor.state.selection.from
  select(editor, 2)
  select(editor, end)
  write(editor, ' وغيره')
  expect(links()).toEqual([linked])
  // The blank at the end completes the address, which then becomes a link of its own.
  write(editor, ' example.com ')
  expect(links()).toEqual([linked, 'example.com'])
})

test.each([
  ['after other words', 'the new site www.new.com ', ['the new site', 'www.new.com']],
  ['as the only word', 'www.new.com ', ['www.new.com']],
])('an address typed over a link %s leads where it says', (_name, text, linked) => {
  const editor = openEditor('<p><a href="https://old.example">our website</a></p>', [TypedLinks])
  // The 11 letters of "our website" stand from 1 to 12.
  select(editor, 1, 12)
  // The blank behind the address takes it out of the old link, along with the blank before it: the
  // first link ends at "site", and "and more" is in neither.
  write(editor, `${text}and more`)
  const links = [...editor.view.dom.querySelectorAll('a')]
  expect(links.map(link => link.textContent)).toEqual(linked)
  expect(links.at(-1)!.getAttribute('href')).toBe('http://www.new.com')
})
