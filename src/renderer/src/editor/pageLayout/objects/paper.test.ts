// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { openEditor } from '../../testing/plainEditor'
import { DEFAULT_LAYOUT, type DocLayout } from '../model'
import { followPaper } from './paper'

/**
 * Puts one picture into a document, changes its paper or margins, and compares the spot that
 * results. Null stands for no transaction at all, which is stricter than an unchanged spot.
 */
const src = 'data:image/gif;base64,R0lGODlhAQABAAAAACw='
const A3 = { ...DEFAULT_LAYOUT, size: 'A3' as const } // 1123 × 1587, A4 is 794 × 1123
const A4 = { ...DEFAULT_LAYOUT, size: 'A4' as const }

/**
 * The side margins differ so that the middle shifts too: 72 + (794 - 72 - 48 - 200) / 2 = 309,
 * against 297 with equal ones.
 */
const narrow = { ...A4, marginTop: 48, marginRight: 48, marginLeft: 72 }

const moved = (posX: number, posY: number, before: DocLayout, after: DocLayout, width = 200) => {
  const attrs = { src, posX, posY, width, height: 150, wrapType: 'front' }
  const { state } = openEditor({
    type: 'doc',
    content: [{ type: 'paragraph', content: [{ type: 'image', attrs }] }],
  })
  // The paragraph opens at 0, so the picture is at 1.
  const now = followPaper(state, before, after)?.doc.nodeAt(1)?.attrs
  return now ? [now.posX, now.posY] : null
}

test.each([
  ['one at the right edge goes to the new one', [900, 100], [594, 100]],
  ['one that is lower than the paper comes up', [100, 1300], [100, 973]],
  ['one that reached over the edge still does', [973, 100], [644, 100]],
  ['one that fits stays', [500, 900], null],
  ['one that began beside the paper stays', [-50, 100], null],
])('from A3 to A4: %s', (_name, [posX, posY], wanted) => {
  // The picture at 973 reaches 973 + 200 - 1123 = 50 px over the edge, and still does at 794 - 200
  // + 50 = 644.
  expect(moved(posX, posY, A3, A4)).toEqual(wanted)
  // This starts from the same spot again, not from the moved one.
  expect(moved(posX, posY, A4, A3)).toBeNull()
})

test.each([
  ['one at the top right', [498, 96], 200, [546, 48]],
  ['one in the middle', [297, 300], 200, [309, 300]],
  ['one at no margin', [400, 300], 200, null],
  ['a background', [0, 0], 794, null],
])('other margins: %s', (_name, [posX, posY], width, wanted) => {
  expect(moved(posX, posY, A4, narrow, width)).toEqual(wanted)
  if (wanted) expect(moved(wanted[0], wanted[1], narrow, A4, width)).toEqual([posX, posY])
})
