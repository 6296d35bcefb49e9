/*
 * Checks that the language is read from and written to language.json in the data folder, and that
 * texts and file names are translated by exact match. Each test gets a new folder and freshly
 * loaded modules, because i18n keeps the language in a module variable after the first read. That
 * is why the tests import it inside their bodies.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quorvel-language-'))
  vi.stubEnv('QUORVEL_USER_DATA', folder)
  vi.resetModules()
})
afterEach(() => rmSync(folder, { recursive: true }))

test.each([
  ['{"lang":"en"}', 'en'],
  ['{"lang":"EN"}', 'ar'],
  ['{', 'ar'],
])('%s means %s', async (text, language) => {
  writeFileSync(join(folder, 'language.json'), text)
  expect((await import('./i18n')).language()).toBe(language)
})

test('exact texts are translated, file names before their extension', async () => {
  const { setLanguage, tr, trFileName } = await import('./i18n')
  const names = ['مستند بدون عنوان', 'مستند بدون عنوان.docx', 'خطاب خالد.docx', '.docx']
  expect(names.map(trFileName)).toEqual(names)
  setLanguage('en')
  expect(JSON.parse(readFileSync(join(folder, 'language.json'), 'utf8'))).toEqual({ lang: 'en' })
  expect(names.map(trFileName)).toEqual([
    'Untitled document',
    'Untitled document.docx',
    'خطاب خالد.docx',
    '.docx',
  ])
  // Outer spaces are dropped for the lookup; a text without an entry comes back untouched.
  expect(tr(' قص ')).toBe('Cut')
  expect(tr('صفحة 1 من 2')).toBe('صفحة 1 من 2')
})
