// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { type DocLayout, readLayout, writeLayout } from '../../pageLayout/model'
import type { NodeJson } from '../../schema/json'
import { openEditor } from '../../testing/clients'
import { reachOtherLetters } from './otherLetters'

/**
 * The run holds its font and size as marks of its own, just as the text entry of `fileLooks` below
 * says them, so that the two can be matched.
 */
const latin = (text: string, fontFamily = 'Georgia') => ({
  type: 'text',
  text,
  marks: [{ type: 'textStyle', attrs: { fontFamily, fontSize: '12pt' } }],
})
const line = (type: string, ...content: NodeJson[]) => ({
  type,
  ...(type === 'heading' && { attrs: { level: 1 } }),
  content: [{ type: 'text', text: 'نص ' }, ...content],
})

test('a new font of the text reaches its Latin words and the headings that have it too, but nothing that stands apart', () => {
  const editor = openEditor({
    type: 'doc',
    content: [line('heading', latin('intro')), line('paragraph', latin('words'), latin('odd', 'Verdana'))],
  })
  const ydoc = new Y.Doc()
  // Georgia at 12pt is what both entries and the runs say; Verdana on the odd word is in neither.
  const others = { side: 'ltr', fontFamily: 'Georgia', fontSize: '12pt' } as const
  const fonts = { id: 'custom', name: 'file', heading: 'Amiri', body: 'Amiri' }
  const setLayout = (patch: Partial<DocLayout>) => writeLayout(ydoc, patch)
  setLayout({
    themeId: 'file',
    fontScheme: fonts,
    fileLooks: [
      { kind: 'text', others },
      { kind: 'h1', others },
    ],
  })
  // Normal goes from Amiri to Cairo while its size stays, so the styles before and after the
  // change differ by font alone.
  reachOtherLetters(editor, { ydoc, setLayout }, () =>
    setLayout({ namedStyles: [{ id: 'p', name: 'Normal', font: 'Cairo' }] }),
  )
  const found: string[] = []
  editor.state.doc.descendants(({ text, marks: [mark] }) => {
    // The Arabic text has no mark and is passed over, which leaves the Latin runs in the order of
    // the document.
    if (mark) found.push(`${text} ${mark.attrs.fontFamily} ${mark.attrs.fontSize}`)
  })
  expect(found).toEqual(['intro null 12pt', 'words null 12pt', 'odd Verdana 12pt'])
  // Both entries lose the font only: an entry keeps its `others` as long as a font or a size is
  // left there.
  expect(readLayout(ydoc).fileLooks?.map(look => look.others)).toEqual(
    Array(2).fill({ side: 'ltr', fontSize: '12pt' }),
  )
  editor.destroy()
})
