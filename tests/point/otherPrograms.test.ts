// Presentations of other programs, read here and by LibreOffice.

import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join, resolve } from 'node:path'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { openArchive, parseXml, textIn } from '../../src/renderer/src/office'
import { type ReadDeck, unpackPptx } from '../../src/renderer/src/point/files/pptx/read'
import { all, children } from '../../src/renderer/src/point/files/pptx/read/nodes'
import { packPptx } from '../../src/renderer/src/point/files/pptx/write'
import { type DeckData, plainText } from '../../src/renderer/src/point/model'
import { run } from '../outside'

const SHARED = resolve(import.meta.dirname, '../../../shared/files')
const FILES = ['pptx', 'ppsx']
  .map(kind => join(SHARED, kind))
  .flatMap(at => (existsSync(at) ? readdirSync(at).map(name => join(at, name)) : []))

/** The slides whose text is not the one that LibreOffice reads, and why. */
const DIFFERENCES: Readonly<Record<string, number[] | 'refused'>> = {
  // Damaged; LibreOffice refuses it too.
  'clusterfuzz-testcase-minimized-POIFuzzer-5205835528404992.pptx': 'refused',
  // LibreOffice drops diagrams that are members of a group.
  '60810.pptx': [22],
}

const folder = mkdtempSync(join(tmpdir(), 'other-decks-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/** Letters and digits without their order: the programs go through groups and tables differently. */
const lettersOf = (text: string) => (text.match(/[\p{L}\p{N}]/gu) ?? []).sort().join('')

const textsOf = ({ slides }: DeckData) =>
  slides.map(({ els }) =>
    els.map(({ text, table }) => (table ? table.rows.join(' ') : plainText(text))).join(' '),
  )

/** LibreOffice keeps footers, dates and numbers apart from a slide's own objects. */
const withoutFields = (deck: DeckData): DeckData => ({
  ...deck,
  slides: deck.slides.map(slide => ({ ...slide, els: slide.els.filter(({ field }) => !field) })),
})

/** The text of each slide of each file; nothing for a file that LibreOffice refuses. */
async function theirTexts(paths: string[], into: string): Promise<(string[] | undefined)[]> {
  // One file of each name at a time: the results are named without their first extension.
  for (const kind of ['pptx', 'ppsx']) {
    const ofKind = paths.filter(path => path.endsWith(kind))
    const convert = ['--headless', '--convert-to', `${kind}.odp:impress8`, '--outdir', join(folder, into)]
    if (ofKind.length)
      await run('soffice', [`-env:UserInstallation=file://${folder}/profile`, ...convert, ...ofKind])
  }
  return paths.map(path => {
    const converted = join(folder, into, `${basename(path)}.odp`)
    if (!existsSync(converted)) return undefined
    const content = parseXml(openArchive(readFileSync(converted)).text('content.xml')!)
    return all(content, 'page').map(page =>
      children(page)
        .filter(({ local }) => local !== 'notes' && local !== 'annotation')
        .filter(({ attributes }) => !/footer|date-time|page-number/.test(attributes['presentation:class']))
        .flatMap(object => all(object, 'p').map(textIn))
        .join(' '),
    )
  })
}

describe.skipIf(!FILES.length)('presentations of other programs', () => {
  let ours: (ReadDeck | undefined)[]

  beforeAll(async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    const read = (path: string) => unpackPptx(readFileSync(path), async src => src).catch(() => undefined)
    ours = await Promise.all(FILES.map(read))
  })

  test('open with the slides and the text that LibreOffice reads', async () => {
    const theirs = await theirTexts(FILES, 'theirs')
    const differences = FILES.flatMap((path, i) => {
      const name = basename(path)
      if (!ours[i]) return [[name, 'refused']]
      const texts = textsOf(withoutFields(ours[i].deck))
      const slides = texts.flatMap((text, n) =>
        lettersOf(text) === lettersOf(theirs[i]?.[n] ?? '') ? [] : [n + 1],
      )
      expect.soft(texts.length, name).toBe(theirs[i]?.length)
      return slides.length ? [[name, slides]] : []
    })
    expect(Object.fromEntries(differences)).toEqual(DIFFERENCES)
  })

  test('saved again, open in LibreOffice and here with the same text', async () => {
    const saved = FILES.flatMap((original, i) => {
      const deck = ours[i] && withoutFields(ours[i].deck)
      if (!deck) return []
      const path = join(folder, `${basename(original)}.pptx`)
      writeFileSync(path, packPptx({ deck, title: '', rtl: true }).bytes)
      return [{ path, letters: textsOf(deck).map(lettersOf) }]
    })
    const theirs = await theirTexts(
      saved.map(({ path }) => path),
      'saved',
    )
    for (const [i, { path, letters }] of saved.entries()) {
      const { deck } = await unpackPptx(readFileSync(path))
      expect.soft(textsOf(deck).map(lettersOf), path).toEqual(letters)
      expect.soft(theirs[i]?.map(lettersOf), path).toEqual(letters)
    }
  })
})
