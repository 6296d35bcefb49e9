// The contact sheet: every kind of drawing in one picture per language, for people to look at.
// `SHEETS=folder npx vitest run --project program tests/drawing/sheet` keeps the pictures.

import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { runSync } from '../outside'
import { openSourcePage, type SourcePage } from './page'

const kept = process.env.SHEETS
/**
 * Without SHEETS this is a fresh temporary folder, which afterAll deletes whole; a folder named by
 * SHEETS outlives the run.
 */
const folder = kept ?? mkdtempSync(join(tmpdir(), 'sheets-'))
const PAGE = 'tests/drawing/sheetPage.ts'

let source: SourcePage

beforeAll(async () => {
  mkdirSync(folder, { recursive: true })
  source = await openSourcePage(PAGE)
})

afterAll(async () => {
  // The question mark covers a failed beforeAll: source is then still undefined, and the folder
  // has yet to be removed.
  await source?.close()
  if (!kept) rmSync(folder, { recursive: true })
})

const THEMES = {
  default: { accent: '#0f6e6e', font: 'Calibri', effect: 'none', isDefault: true },
  shadow: { accent: '#92278f', font: 'Arial', effect: 'shadow', isDefault: false },
}

test.each([
  ['ar', 'default'],
  ['en', 'default'],
  ['ar', 'shadow'],
] as const)('every drawing is drawn: %s, theme %s', async (language, theme) => {
  const drawn = await source.call<string[]>(PAGE, 'showSheet', language, THEMES[theme])
  await source.page.screenshot({ path: join(folder, `drawings-${language}-${theme}.png`), fullPage: true })

  const files = drawn.map((svg, i) => {
    const file = join(folder, `${i}.svg`)
    writeFileSync(file, svg)
    return file
  })
  // Checked before xmllint, so that a shortened list of samples can't pass just because the few
  // drawings left are well-formed.
  expect(drawn.length).toBeGreaterThan(60)
  runSync('xmllint', ['--noout', '--nonet', ...files])
  // Reached only if nothing above threw; after a failed count the numbered files stay, until the
  // next case writes over the same names.
  for (const file of files) rmSync(file)
})
