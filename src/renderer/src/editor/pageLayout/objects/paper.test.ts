// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { openEditor } from '../../testing/plainEditor'
import { DEFAULT_LAYOUT } from '../model'
import { keepOnPaper } from './paper'

const src = 'data:image/gif;base64,R0lGODlhAQABAAAAACw='
const A3 = { ...DEFAULT_LAYOUT, size: 'A3' as const } // 1123 × 1587, A4 is 794 × 1123
const A4 = { ...DEFAULT_LAYOUT, size: 'A4' as const }

test.each([
  ['one at the right edge goes to the new one', [900, 100], [594, 100]],
  ['one that is lower than the paper comes up', [100, 1300], [100, 973]],
  ['one that reached over the edge still does', [973, 100], [644, 100]],
  ['one that fits stays', [500, 900], null],
  ['one that began beside the paper stays', [-50, 100], null],
])('from A3 to A4: %s', (_name, [posX, posY], wanted) => {
  const attrs = { src, posX, posY, width: 200, height: 150, wrapType: 'front' }
  const { state } = openEditor({
    type: 'doc',
    content: [{ type: 'paragraph', content: [{ type: 'image', attrs }] }],
  })
  const moved = keepOnPaper(state, A3, A4)?.doc.nodeAt(1)?.attrs
  expect(moved ? [moved.posX, moved.posY] : null).toEqual(wanted)
  expect(keepOnPaper(state, A4, A3)).toBeNull()
})
