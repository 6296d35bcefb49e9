// @vitest-environment happy-dom
// Breaks of a received file stand within its paragraphs. What is tracked there comes back when the saved file is read.
import type { Editor } from '@tiptap/core'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, onTestFinished, test } from 'vitest'
import { openArchive } from '../../../../office'
import { DEFAULT_LAYOUT } from '../../../pageLayout/model'
import { resolvedDoc } from '../../../review'
import type { DocumentJson, NodeJson } from '../../../schema'
import { openEditor } from '../../../testing/clients'
import { cut } from '../../../testing/edits'
import { changed, p, wordFile, words } from '../../testing/wordFile'
import { readDocx } from '../read'
import { LIMITS } from '../read/limits'
import { docxBytes } from '../write'

/**
 * Goes into the properties of a paragraph and so ends a section there: what stands before it, back
 * to the former end, has this number of columns.
 */
const end = (columns: number) =>
  `<w:sectPr><w:type w:val="continuous"/><w:cols w:num="${columns}"/></w:sectPr>`
/**
 * The one-column section ends with "two" itself, the two-column one with an empty paragraph. That
 * paragraph leaves no word behind when read: BEFORE has "right 2 after" with nothing between. The
 * column and page breaks open their paragraphs and are read as nodes before them.
 */
const FILE = wordFile(
  p(words('one')),
  p(words('two'), end(1)),
  p(words('left')),
  p(`<w:r><w:br w:type="column"/></w:r>${words('right')}`),
  p('', end(2)),
  p(words('after')),
  p(`<w:r><w:br w:type="page"/></w:r>${words('last')}`),
)

/** Breaks by the number of their columns or a sign, lines by their words. */
const shown = ({ content }: DocumentJson) =>
  content
    .map(({ type, attrs, content = [] }: NodeJson) => {
      if (type === 'sectionBreak') return JSON.parse(attrs!.columns as string).count
      return type === 'paragraph' ? content.map(({ text }) => text).join('') : `/${type[0]}`
    })
    .join(' ')
const BEFORE = 'one two 1 left /c right 2 after /p last'

/** From the end of one word to the end of another. */
const behind = ({ state }: Editor, word: string) => {
  // Stays -1 for a word that is not there. The word must be the whole text of its node, since
  // texts are compared in full.
  let place = -1
  state.doc.descendants((node, pos) => {
    if (node.text === word) place = pos + word.length
  })
  return place
}

// The third item is the text once the changes are accepted; rejecting them must give BEFORE in
// each row. In the last row the cut runs first and the place of "last" is looked up after it, so
// the paste goes by positions that hold by then.
test.each<[string, (editor: Editor) => void, string]>([
  [
    'all in between deleted',
    editor => void cut(editor, behind(editor, 'one'), behind(editor, 'last')),
    'one',
  ],
  [
    'a break deleted alone',
    editor => {
      // Behind "two" is still within its paragraph. One step on leaves the paragraph and stands
      // before the section break, which takes up one position, so the deletion takes the break and
      // no text.
      const at = behind(editor, 'two') + 1
      editor.view.dispatch(editor.state.tr.delete(at, at + 1))
    },
    'one two left /c right 2 after /p last',
  ],
  [
    'columns moved',
    editor => cut(editor, behind(editor, 'one'), behind(editor, 'after'))(behind(editor, 'last')),
    'one /p last two 1 left /c right 2 after',
  ],
])('%s', async (_name, edit, after) => {
  const { content } = await readDocx(FILE)
  const editor = openEditor(content)
  onTestFinished(() => editor.destroy())
  // Switched on after opening and before the edit, so that the edit is recorded as a change and
  // the text of the file is not.
  Object.assign(editor.storage.trackChanges, { enabled: true, author: 'A' })
  edit(editor)
  const tracked = editor.getJSON() as DocumentJson
  expect([shown(resolvedDoc(tracked, false)), shown(resolvedDoc(tracked, true))]).toEqual([BEFORE, after])
  // The same two readings must come out again after a save into the given file, which shows that
  // the changes themselves were written and not their outcome.
  const { bytes } = await changed(FILE, doc => Object.assign(doc, tracked))
  const read = (await readDocx(bytes)).content
  expect([shown(resolvedDoc(read, false)), shown(resolvedDoc(read, true))]).toEqual([BEFORE, after])
})

/**
 * The former properties are empty here. The tests below put this where the change cannot be taken
 * up and opening has to warn of it.
 */
const FORMER = '<w:pPrChange w:id="7" w:author="Layla"><w:pPr/></w:pPrChange>'

test('a paragraph whose look was changed gets its former one back, and the file tells only of open changes', async () => {
  const change = (former: string) =>
    `<w:pPrChange w:id="7" w:author="Layla" w:date="2027-01-01T10:00:00Z"><w:pPr>${former}</w:pPr></w:pPrChange>`
  const file = wordFile(
    p(words('plain')),
    p(
      words('poem'),
      `<w:spacing w:before="240"/><w:jc w:val="center"/>${change('<w:ind w:firstLine="300"/>')}`,
    ),
    p(words('title'), `<w:pStyle w:val="Heading1"/>${change('')}`),
  )
  const { content: read, warnings } = await readDocx(file)
  expect(warnings).toEqual([])
  const looks = (doc: DocumentJson) =>
    doc.content.map(({ type, attrs: { textAlign, textIndent, spaceBefore } = {} }) =>
      [type, textAlign, textIndent, spaceBefore].filter(Boolean).join(' '),
    )
  const [rejected, accepted] = [false, true].map(accept => resolvedDoc(read, accept))
  // Lengths are read in pixels: 240 twentieths of a point are 12 points, thus 16 pixels. The first
  // line of 300 gives 15 points, thus the 20 of the rejected text below.
  expect(looks(accepted)).toEqual(['paragraph', 'paragraph center 16', 'heading'])
  expect(looks(rejected)).toEqual(['paragraph', 'paragraph 20', 'paragraph'])
  // Beside each document stands the number of changes that its file may still hold: two as read,
  // none once they were accepted or rejected.
  for (const [doc, open] of [
    [read, 2],
    [accepted, 0],
    [rejected, 0],
  ] as const) {
    const { bytes } = await changed(file, given => {
      // A copy, because the next line alters a word and the document is compared and written again
      // further down.
      Object.assign(given, structuredClone(doc))
      given.content[0].content![0].text = 'new'
    })
    const saved = (await readDocx(bytes)).content
    expect(looks(saved)).toEqual(looks(doc))
    expect(saved.content.filter(({ attrs }) => attrs?.formerLook)).toHaveLength(open)
    // Counted in the XML as well, since a change left in the file could go unseen by the reader.
    // Without a hit match gives null, hence the empty list.
    expect(
      openArchive(bytes)
        .text('word/document.xml')!
        .match(/<w:pPrChange/g) ?? [],
    ).toHaveLength(open)
    // Written without the given file, so the former looks have to come from the document alone.
    const anew = docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] })
    const again = (await readDocx(anew)).content
    expect([again, resolvedDoc(again, false)].map(looks)).toEqual([doc, resolvedDoc(doc, false)].map(looks))
  }
})

test.each([
  ['that came into a list', p(words('one'), `<w:numPr><w:numId w:val="1"/></w:numPr>${FORMER}`)],
  ['on other paper', p(words('one'), `<w:sectPr><w:sectPrChange w:id="8" w:author="Layla"/></w:sectPr>`)],
])('opening says that the change of a text %s stays open in the file', async (_name, text) => {
  expect((await readDocx(wordFile(text))).warnings).toEqual([LIMITS.otherLooks])
})

test('opening says that the change of a header stays open in the file', async () => {
  const end = '<w:sectPr><w:headerReference w:type="default" r:id="rIdHeader"/></w:sectPr>'
  const parts = unzipSync(wordFile(p(words('text')), p(words('end'), end)))
  const header = strFromU8(parts['word/header.xml'])
  // The changed paragraph goes in as the last one of the header, while the text itself has no
  // change: the warning can come from the header alone.
  parts['word/header.xml'] = strToU8(header.replace('</w:hdr>', `${p(words('Lease'), FORMER)}</w:hdr>`))
  expect((await readDocx(zipSync(parts))).warnings).toEqual([LIMITS.otherLooks])
})

test('what was restyled within a list or a quotation, or beside a number, has its former look there, also in another program', async () => {
  const line = (text: string, attrs: object = {}, type = 'paragraph'): NodeJson => ({
    type,
    attrs: { ...attrs },
    content: [{ type: 'text', text }],
  })
  const restyled = (text: string, attrs: object = {}, type = 'paragraph') => {
    // The former look holds the type and settings from before the centring, so rejecting takes
    // away just that.
    const formerLook = JSON.stringify({ author: 'Layla', date: '', type, attrs })
    return line(text, { ...attrs, textAlign: 'center', formerLook }, type)
  }
  const holder = (type: string, ...content: NodeJson[]): NodeJson => ({ type, content })
  const scope = restyled('Scope', { level: 1, spaceAfter: 20 }, 'heading')
  // Set after the former look was written down, so the number stands beside that look and not in
  // it.
  scope.attrs!.numbered = '0|decimal|%1.'
  const doc = holder(
    'doc',
    scope,
    holder(
      'bulletList',
      holder('listItem', restyled('one'), restyled('more')),
      holder('listItem', line('two')),
    ),
    holder('taskList', holder('taskItem', restyled('three'))),
    holder('blockquote', restyled('four')),
    line('end'),
  ) as DocumentJson
  const saved = (content: DocumentJson) =>
    docxBytes({ doc: content, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  const bytes = saved(doc)
  const { content, warnings } = await readDocx(bytes)
  expect(warnings).toEqual([])
  const rejected = await readDocx(saved(resolvedDoc(doc, false)))
  const set = ({ type, attrs = {}, text, content }: NodeJson): unknown => {
    // Settings without a value count as absent, and sorting makes their order irrelevant to the
    // comparison.
    const own = Object.entries(attrs).filter(([name, value]) => value != null && name !== 'dir')
    return [type, text, own.sort(), content?.map(set)]
  }
  // Rejecting after the save must give what a save of the rejected document gives.
  expect(set(resolvedDoc(content, false))).toEqual(set(rejected.content))
  const xml = openArchive(bytes).text('word/document.xml')!
  const places = (settings: string) => settings.match(/<w:(pStyle|numId) w:val="[^"]*"/g)
  // Takes the properties before the change and those within it. The lookahead keeps a match from
  // running past the end of one paragraph's properties into the next.
  const changes = [...xml.matchAll(/<w:pPr>((?:(?!<\/w:pPr>).)*)<w:pPrChange [^>]*>(.*?)<\/w:pPrChange>/g)]
  // "Scope", "one", "more", "three" and "four" were restyled; "two" and "end" were not.
  expect(changes).toHaveLength(5)
  // Another program puts the former properties in place of the present ones, so they have to name
  // the same style and list, or rejecting would take the paragraph out of its list.
  for (const [, now, former] of changes) expect(places(former)).toEqual(places(now))
})
