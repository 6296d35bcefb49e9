import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { generateHTML, generateJSON } from '@tiptap/html'
import { Node } from '@tiptap/pm/model'
import { prosemirrorToYXmlFragment, yXmlFragmentToProseMirrorRootNode } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { authorColor, type DocumentJson, documentSchema, type NodeJson, schemaExtensions } from '.'

// Documents as earlier versions stored them. They may never change, only be joined by new ones.
const FOLDER = join(import.meta.dirname, 'fixtures')
const fixtures = readdirSync(FOLDER)
  .filter(name => name.endsWith('.json'))
  .map(name => [name, JSON.parse(readFileSync(join(FOLDER, name), 'utf8')) as DocumentJson] as const)

const read = (json: NodeJson) => Node.fromJSON(documentSchema(), json)

/** What HTML does not carry: kept marks, an attachment's bytes, a picture's original, cell padding. */
const NOT_IN_HTML = ['format', 'marks', 'size', 'data', 'original', 'artistic', 'cellPad']
function asHtmlKeepsIt(node: any): any {
  const attrs = { ...node.attrs }
  for (const key of NOT_IN_HTML) {
    if (!(key === 'format' && ['docField', 'seqField'].includes(node.type))) delete attrs[key]
  }
  return {
    ...node,
    attrs,
    ...(node.content ? { content: node.content.map(asHtmlKeepsIt) } : {}),
    ...(node.marks ? { marks: [...node.marks].sort((a, b) => (a.type < b.type ? -1 : 1)) } : {}),
  }
}

test.each(fixtures)('%s opens and holds every node it names', (_name, json) => {
  expect(() => read(json).check()).not.toThrow()
})

test.each(fixtures)('%s goes through the shared document', (_name, json) => {
  const node = read(json)
  const fragment = new Y.Doc().getXmlFragment('default')
  prosemirrorToYXmlFragment(node, fragment)
  const back = yXmlFragmentToProseMirrorRootNode(fragment, documentSchema())
  expect(withoutAtomMarks(back.toJSON())).toEqual(withoutAtomMarks(node.toJSON()))
})

/** The binding does not bring back marks of inline atoms; they stand a second time in an attribute. */
function withoutAtomMarks({ marks, ...node }: any): any {
  return {
    ...node,
    ...(marks && node.type === 'text' ? { marks } : {}),
    ...(node.content ? { content: node.content.map(withoutAtomMarks) } : {}),
  }
}

test.each(fixtures)('%s goes through HTML', (_name, json) => {
  const node = read(json).toJSON()
  const html = generateHTML(node, schemaExtensions())
  const back = read(generateJSON(html, schemaExtensions()) as NodeJson)
  expect(asHtmlKeepsIt(back.toJSON())).toEqual(asHtmlKeepsIt(node))
})

test('authors keep their colours', () => {
  expect([authorColor(''), authorColor('abc')]).toEqual(['#b3261e', '#2e7d32'])
})
