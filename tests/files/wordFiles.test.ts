// Word files of other programs: each opens with the text that LibreOffice reads from it, or is refused.

import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { beforeAll, describe, expect, test } from 'vitest'
import { readDocx } from '../../src/renderer/src/editor/formats/docx/read'
import { faultOf } from '../../src/renderer/src/editor/formats/reading'
import { documentSchema, type NodeJson } from '../../src/renderer/src/editor/schema'
import { parseXml, type XmlElement } from '../../src/renderer/src/office'
import { runSync } from '../outside'

/**
 * These paths start from the working directory, so the tests have to be run from the root of the
 * project.
 */
const FILES = resolve('../shared/files/docx')
const REFERENCES = resolve('build/word-texts')

/**
 * Fifteen minutes for one run of LibreOffice. The hook below makes two runs and therefore may take
 * twice that.
 */
const CONVERTING_MS = 900_000
const MADE = join(REFERENCES, 'made')
const FIXTURE = resolve('tests/files/everything.fodt')

/**
 * Without the folder the list is empty. The tests of the collection are then skipped, while the
 * one with the fixture still runs.
 */
const NAMES = existsSync(FILES) ? readdirSync(FILES) : []

/** Converted once for a list of files; a file that LibreOffice refuses has no reference. */
beforeAll(() => {
  // The mark holds the names of the files, so one that is added, removed or renamed brings a new
  // conversion. It says nothing of their contents: after a change to the fixture or to a file of
  // the same name, it must be deleted by hand.
  const done = join(REFERENCES, 'done')
  if (existsSync(done) && readFileSync(done, 'utf8') === NAMES.join()) return
  mkdirSync(REFERENCES, { recursive: true })
  // The fixture becomes a Word file first, because the second run takes that file along to make
  // its reference.
  convert('docx', MADE, [FIXTURE])
  convert('fodt', REFERENCES, [...NAMES.map(name => join(FILES, name)), join(MADE, 'everything.docx')])
  // Written last, so that a conversion that breaks off is done again the next time.
  writeFileSync(done, NAMES.join())
}, 2 * CONVERTING_MS)

function convert(kind: string, folder: string, files: readonly string[]): void {
  // With a profile of its own this run does not get in the way of a LibreOffice that the user has
  // open, nor depend on its settings.
  const profile = `-env:UserInstallation=file://${REFERENCES}/profile`
  const options = ['--headless', profile, '--convert-to', kind, '--outdir', folder]
  runSync('soffice', [...options, ...files], { stdio: 'ignore', timeout: CONVERTING_MS })
}

/** Formulas in notes stand there as letters, which the reference passes over. */
const IN_NOTES: Record<string, { shown: string; without: string }> = {
  'stress004.docx': { shown: 'آنها1/4می', without: 'آنهامی' },
}

/** The words of a document, and apart from them those of its boxes and notes, which programs keep in other places. */
interface Words {
  text: string
  apart: string[]
}

/**
 * Takes out spaces, soft hyphens, joiners, direction marks and other characters of no width, so
 * that only letters and signs are compared: 'One two' becomes 'Onetwo'.
 */
const bare = (text: string) => text.replace(/[\s\u00ad\u200b-\u200f\u2060\ufeff]+/g, '')
/**
 * The parts that stand apart are sorted, since the two sides meet them in different orders, and
 * those left empty are dropped.
 */
const wordsFrom = (text: string[], apart: string[]): Words => ({
  text: bare(text.join('')),
  apart: apart.map(bare).filter(Boolean).sort(),
})

/** Elements that show nothing, or what this program makes anew: labels, marks of notes, tables of contents. */
const SILENT =
  /^(office:annotation|text:(tracked-changes|note-citation|number|ruby-text|table-of-content|.*-decls|.*-source)|svg:(title|desc)|math:.*|office:(forms|binary-data))$/
const APART = /^(text:note-body|draw:(text-box|custom-shape|rect|ellipse|line|path|polygon|polyline))$/

/**
 * Walks through the body of a flat ODF file. Boxes and notes go into a list of their own, silent
 * elements are passed over with all they hold, and everything else adds to the text around it.
 */
function referenceWords(path: string, withDeleted = false): Words {
  const apart: string[] = []
  const collect = (element: XmlElement, into: string[]) => {
    for (const child of element.children) {
      if (typeof child === 'string') {
        // Only strings directly inside text elements are words; between other elements they are
        // the indentation of the XML.
        if (/^(text|loext):/.test(element.name)) into.push(child)
      } else if (APART.test(child.name)) {
        // A box within a box gets its own entry as well, because apart is shared by all levels
        // while own belongs to one.
        const own: string[] = []
        collect(child, own)
        apart.push(own.join(''))
      } else if (!SILENT.test(child.name) || (withDeleted && child.name === 'text:tracked-changes')) {
        collect(child, into)
      }
    }
  }
  const text: string[] = []
  const root = parseXml(readFileSync(path, 'utf8'))
  const body = root.children.find(child => typeof child !== 'string' && child.name === 'office:body')
  collect(body as XmlElement, text)
  return wordsFrom(text, apart)
}

/**
 * The counterpart of referenceWords for a document that was read here. Both must sort words in the
 * same way, so a change to one usually needs a change to the other.
 */
function documentWords(doc: NodeJson, withDeleted = false): Words {
  const apart: string[] = []
  const collect = (node: NodeJson, into: string[]) => {
    const { type, attrs = {}, marks = [] } = node
    // A node that is marked as deleted is left out with all its children, as the reference leaves
    // out the tracked changes.
    if (!withDeleted && marks.some(mark => mark.type === 'deletion')) return
    if (type === 'textBox' || type === 'noteRef') {
      const own: string[] = []
      // A note keeps its content as JSON in an attribute, whereas a box has ordinary children.
      const inner = type === 'noteRef' ? JSON.parse(attrs.content) : node
      for (const child of inner.content) collect(child, own)
      apart.push(own.join(''))
    } else if (type === 'contentControl')
      into.push(attrs.kind === 'checkbox' ? '' : attrs.value || attrs.placeholder)
    else into.push(node.text ?? attrs.cached ?? '')
    // The children of a box were gathered above; going through them again would put their words
    // into the text too.
    if (type !== 'textBox') for (const child of node.content ?? []) collect(child, into)
  }
  const text: string[] = []
  collect(doc, text)
  return wordsFrom(text, apart)
}

const FRAMES = 'paragraphs in frames stand in the text here, and beside it there'
const DELETED = 'LibreOffice shows text of revisions that are deletions within insertions or moves'

/** Where the same letters stand in another order, and why. */
const DIFFERENT: Record<string, string> = {
  '58067.docx': DELETED,
  'Tika-792.docx': DELETED,
  'Bug54771b.docx': FRAMES,
  'checkboxes.docx': FRAMES,
  'stress010.docx': FRAMES,
  'stress014.docx': FRAMES,
  'stress003.docx': 'text of small shapes stands where they are anchored there, and after the paragraph here',
}

/** Damaged files that LibreOffice refuses, and that are read here as far as they go. */
const READ_HERE_ONLY = ['OPCCompliance_DerivedPartNameFAIL.docx']

/**
 * Sorts all characters, so order and place no longer matter but the number of each still does: the
 * text 'ba' with 'c' apart gives 'abc'.
 */
const letters = ({ text, apart }: Words) => [...text, ...apart.join('')].sort().join('')

test('a file that LibreOffice made of its own kind opens with all it has', async () => {
  const { content, warnings } = await readDocx(new Uint8Array(readFileSync(join(MADE, 'everything.docx'))))
  documentSchema().nodeFromJSON(content).check()
  expect(documentWords(content)).toEqual(referenceWords(join(REFERENCES, 'everything.fodt')))
  expect(warnings).toEqual(['حجم مربعات النص وموضعها'])
  // Sketches the structure without its words. A cell over two columns is 'tableCell2', one over
  // two rows 'tableCell/2', a list that starts at three 'orderedListfrom 3', and the figure after
  // a section break is its number of columns.
  const shapes = (node: NodeJson): string => {
    const { colspan, rowspan, start, columns } = node.attrs ?? {}
    const facts = [
      colspan,
      rowspan && `/${rowspan}`,
      start && `from ${start}`,
      columns && JSON.parse(columns).count,
    ]
    const inner = (node.content ?? []).filter(({ type }) => type !== 'text').map(shapes)
    return `${node.type}${facts.filter(Boolean).join('')}${inner.length ? `(${inner.join(' ')})` : ''}`
  }
  expect(content.content.map(shapes).join('\n')).toMatchInlineSnapshot(`
    "heading
    paragraph
    paragraph(hardBreak)
    paragraph(noteRef bookmark)
    orderedList(listItem(paragraph orderedList(listItem(paragraph bulletList(listItem(paragraph))) listItem(paragraph))) listItem(paragraph))
    paragraph
    orderedListfrom 3(listItem(paragraph))
    table(tableRow(tableCell2(paragraph) tableCell/2(paragraph)) tableRow(tableCell2(paragraph)) tableRow(tableCell(paragraph) tableCell(table(tableRow(tableCell(paragraph))) paragraph) tableCell(paragraph)))
    paragraph
    textBox(paragraph paragraph)
    sectionBreak1
    paragraph
    paragraph
    sectionBreak2
    paragraph"
  `)
})

// The one name in place of an empty list gives the skipped group a test to show.
describe.skipIf(!existsSync(FILES))('files of other programs', () => {
  test.each(NAMES.length ? NAMES : ['the collection'])('%s', async name => {
    const reference = join(REFERENCES, name.replace(/\.docx$/, '.fodt'))
    const data = new Uint8Array(readFileSync(join(FILES, name)))
    const before = process.cpuUsage()
    // A refusal becomes the name of its fault, so from here a string means refused and an object
    // means read.
    const parsed = await readDocx(data).catch(error => faultOf(error))
    // The processor time comes in microseconds and is divided into seconds.
    expect(process.cpuUsage(before).user / 1e6).toBeLessThan(20) // seconds of its own work, however busy the machine is
    if (typeof parsed === 'string') {
      expect(parsed).toMatch(/^(not_zip|not_docx|damaged|encrypted|too_large)$/)
      // What is refused here must have been refused by LibreOffice too, which shows in the missing
      // reference.
      expect(existsSync(reference)).toBe(false)
      return
    }
    documentSchema().nodeFromJSON(parsed.content).check()
    // This holds in both directions: a file listed as read here only must have no reference, so
    // the list cannot outlive its reason.
    expect(existsSync(reference), 'LibreOffice has read it').toBe(!READ_HERE_ONLY.includes(name))
    if (READ_HERE_ONLY.includes(name)) return
    // For these files the deleted text counts on both sides and only the stock of letters is
    // compared.
    if (DIFFERENT[name]) {
      expect(letters(documentWords(parsed.content, true))).toBe(letters(referenceWords(reference, true)))
    } else {
      const words = documentWords(parsed.content)
      const formula = IN_NOTES[name]
      // Takes the letters of the formula out of the note, as the reference lacks them, and sorts
      // again because the shorter text may belong elsewhere in the list.
      const apart = formula
        ? words.apart.map(text => text.replace(formula.shown, formula.without)).sort()
        : words.apart
      expect({ ...words, apart }).toEqual(referenceWords(reference))
    }
  })
})
