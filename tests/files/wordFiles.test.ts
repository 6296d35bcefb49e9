// Word files of other programs: each opens with the text that LibreOffice reads from it, or is refused.
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { describe, expect, test } from 'vitest'
import { parseXml, type XmlElement } from '../../src/renderer/src/office'
import { readDocx } from '../../src/renderer/src/editor/formats/docx/read'
import { faultOf } from '../../src/renderer/src/editor/formats/reading'
import { documentSchema, type NodeJson } from '../../src/renderer/src/editor/schema'

const FILES = resolve('../shared/files/docx')
const REFERENCES = resolve('build/word-texts')

/** Converted once; a file that LibreOffice refuses has no reference. */
function makeReferences(): boolean {
  const done = join(REFERENCES, 'done')
  if (existsSync(done)) return true
  mkdirSync(REFERENCES, { recursive: true })
  const files = readdirSync(FILES).map(name => join(FILES, name))
  const profile = `-env:UserInstallation=file://${REFERENCES}/profile`
  try {
    const options = ['--headless', profile, '--convert-to', 'fodt', '--outdir', REFERENCES]
    execFileSync('soffice', [...options, ...files], { stdio: 'ignore', timeout: 110_000 })
  } catch (error) {
    console.warn('no references:', error)
    return false
  }
  writeFileSync(done, '')
  return true
}

/** The words of a document, and apart from them those of its boxes and notes, which programs keep in other places. */
interface Words {
  text: string
  apart: string[]
}

const bare = (text: string) => text.replace(/[\s\u00ad\u200b-\u200f\u2060\ufeff]+/g, '')
const wordsFrom = (text: string[], apart: string[]): Words => ({
  text: bare(text.join('')),
  apart: apart.map(bare).filter(Boolean).sort(),
})

/** Elements that show nothing, or what this program makes anew: labels, marks of notes, tables of contents. */
const SILENT = /^(office:annotation|text:(tracked-changes|note-citation|number|ruby-text|table-of-content|.*-decls|.*-source)|svg:(title|desc)|math:.*|office:(forms|binary-data))$/
const APART = /^(text:note-body|draw:(text-box|custom-shape|rect|ellipse|line|path|polygon|polyline))$/

function referenceWords(path: string): Words {
  const apart: string[] = []
  const collect = (element: XmlElement, into: string[]) => {
    for (const child of element.children) {
      if (typeof child === 'string') {
        if (/^(text|loext):/.test(element.name)) into.push(child)
      } else if (APART.test(child.name)) {
        const own: string[] = []
        collect(child, own)
        apart.push(own.join(''))
      } else if (!SILENT.test(child.name)) collect(child, into)
    }
  }
  const text: string[] = []
  const root = parseXml(readFileSync(path, 'utf8'))
  const body = root.children.find(child => typeof child !== 'string' && child.name === 'office:body')
  collect(body as XmlElement, text)
  return wordsFrom(text, apart)
}

function documentWords(doc: NodeJson): Words {
  const apart: string[] = []
  const collect = (node: NodeJson, into: string[]) => {
    const { type, attrs = {}, marks = [] } = node
    if (marks.some(mark => mark.type === 'deletion')) return
    if (type === 'textBox' || type === 'noteRef') {
      const own: string[] = []
      const inner = type === 'noteRef' ? JSON.parse(attrs.content) : node
      for (const child of inner.content) collect(child, own)
      apart.push(own.join(''))
    } else if (type === 'contentControl') into.push(attrs.value || attrs.placeholder)
    else into.push(node.text ?? attrs.cached ?? '')
    if (type !== 'textBox') for (const child of node.content ?? []) collect(child, into)
  }
  const text: string[] = []
  collect(doc, text)
  return wordsFrom(text, apart)
}

/** Where the text is not LibreOffice's, and why. */
const DIFFERENT: Record<string, string> = {}

describe.skipIf(!existsSync(FILES) || !makeReferences())('files of other programs', () => {
  const names = existsSync(FILES) ? readdirSync(FILES) : []
  test.each(names)('%s', async name => {
    const reference = join(REFERENCES, name.replace(/\.docx$/, '.fodt'))
    const data = new Uint8Array(readFileSync(join(FILES, name)))
    const started = performance.now()
    const parsed = await readDocx(data).catch(error => faultOf(error))
    expect(performance.now() - started).toBeLessThan(10_000)
    if (typeof parsed === 'string') {
      expect(parsed).toMatch(/^(not_zip|not_docx|damaged|encrypted|too_large)$/)
      if (!DIFFERENT[name]) expect(existsSync(reference)).toBe(false)
      return
    }
    documentSchema().nodeFromJSON(parsed.content).check()
    if (existsSync(reference) && !DIFFERENT[name]) {
      expect(documentWords(parsed.content)).toEqual(referenceWords(reference))
    }
  })
})
