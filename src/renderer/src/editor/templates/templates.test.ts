/*
 * Loads the templates afresh in Arabic and in English, checks each against the document schema and
 * looks for traces of the wrong language, then checks which words of a line count as its prompt.
 */
import { afterEach, expect, test, vi } from 'vitest'

afterEach(() => vi.unstubAllGlobals())

test.each(['ar', 'en'])('every template is a valid document in one language: %s', async language => {
  // The texts are chosen while the modules load, so the cache is emptied and the language stubbed
  // before the imports.
  vi.resetModules()
  vi.stubGlobal('localStorage', { getItem: () => language })
  const { TEMPLATES, WORD_GALLERY } = await import('.')
  const { documentSchema } = await import('../schema')
  for (const { id, content } of [...TEMPLATES.slice(1), ...WORD_GALLERY]) {
    const doc = documentSchema().nodeFromJSON(content)
    doc.check()
    // Arabic letters or a "right" value must appear in Arabic and be absent in English, so one
    // untranslated text fails.
    expect(/[\u0600-\u06ff]|"right"/.test(JSON.stringify(doc)), id).toBe(language === 'ar')
  }
})

test('a line waits to be written over until somebody wrote in it; its label stays', async () => {
  const { documentSchema, promptIn } = await import('../schema')
  const { ask, p } = await import('./blocks')
  const [line] = ask(p([{ text: 'Date:', b: true }, ' Day and month']))
  const wordsIn = (attrs: object, ...more: object[]) => {
    const content = [...line.content!, ...more]
    const block = documentSchema().nodeFromJSON({ ...line, attrs: { ...line.attrs, ...attrs }, content })
    const place = promptIn(block)
    return place && block.textContent.slice(place.from, place.to)
  }
  expect(wordsIn({})).toBe('Day and month')
  expect(wordsIn({ prompt: 'Date: Day' })).toBeNull()
  // A picture counts as something written, even though the words are unchanged.
  expect(wordsIn({}, { type: 'image', attrs: { src: 'x:1' } })).toBeNull()
})
