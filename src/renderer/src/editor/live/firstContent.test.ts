/*
 * Checks how a seed becomes the content of a fresh Yjs document. `plant` writes text, layout and
 * comments, and `readContent` reads them back as an array with the text in front. Each check
 * starts from a new `Y.Doc`, so no state passes from one to the next.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { readLayout } from '../pageLayout/model'
import { NO_PROTECTION } from '../review'
import { endWithParagraph, isEmpty, plant, readContent } from './firstContent'

test('first content arrives whole, also under protection, and is read back', () => {
  const ydoc = new Y.Doc()
  expect(isEmpty(ydoc)).toBe(true)
  const bold = [{ type: 'bold' }]
  plant(ydoc, {
    content: {
      type: 'doc',
      content: [
        {
          type: 'paragraph',
          content: [
            { type: 'text', text: 'نص' },
            { type: 'docField', attrs: { kind: 'pages' }, marks: bold },
          ],
        },
      ],
    },
    layout: { marginTop: 40, protection: { ...NO_PROTECTION, mode: 'readOnly' } },
    comments: [{ id: 'c1' }],
  })
  expect(isEmpty(ydoc)).toBe(false)
  // The entries come in the order text, then `MAPS`, so `settings` and `comments` have to stay the
  // first two names there.
  const [text, settings, comments] = readContent(ydoc) as any
  expect(text.content[0].content[0].text).toBe('نص')
  expect(JSON.parse(text.content[0].content[1].attrs.marks)).toEqual(bold)
  expect(settings.marginTop).toBe(40)
  expect(comments).toEqual({ c1: { id: 'c1' } })
})

test('lines are as high as their font makes them in new documents, not in those of older files', () => {
  const planted = (seed?: Parameters<typeof plant>[1]) => {
    const ydoc = new Y.Doc()
    plant(ydoc, seed)
    return readLayout(ydoc).fontLines
  }
  // A seed without a layout gets `NEW_LAYOUT` by default; an empty layout takes the place of that
  // default and leaves `fontLines` undefined.
  expect([planted(), planted({ fresh: true }), planted({ layout: {} })]).toEqual([true, true, undefined])
})

test('content that is no document is refused whole', () => {
  const ydoc = new Y.Doc()
  const broken = { type: 'doc' as const, content: [{ type: 'hologram' }] }
  // `plant` checks the node against the schema before its first write, so the throw leaves the
  // text empty.
  expect(() => plant(ydoc, { content: broken, layout: { marginTop: 40 } })).toThrow()
  expect(isEmpty(ydoc)).toBe(true)
})

test('whoever opens a document puts no line behind the heading that somebody has just written', () => {
  const lines = (last: string) => {
    const ydoc = new Y.Doc()
    plant(ydoc, { content: { type: 'doc', content: [{ type: 'paragraph' }, { type: last }] } })
    endWithParagraph(ydoc)
    const [{ content }] = readContent(ydoc) as [{ content: { type: string }[] }]
    return content.map(({ type }) => type)
  }
  expect(lines('heading')).toEqual(['paragraph', 'heading'])
  expect(lines('horizontalRule')).toEqual(['paragraph', 'horizontalRule', 'paragraph'])
})
