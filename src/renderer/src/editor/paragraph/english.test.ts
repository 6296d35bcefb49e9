// @vitest-environment happy-dom
// Directions in a window whose interface is English.
import { afterEach, expect, test, vi } from 'vitest'
import type { NodeJson } from '../schema'

// Static imports are hoisted above this call, so the editor modules are imported dynamically below
// it; whatever key they read from storage while loading gives 'en'.
vi.stubGlobal('localStorage', { getItem: () => 'en' })
const { openEditor } = await import('../testing/clients')
const { withDirections } = await import('.')

let editor: ReturnType<typeof openEditor>
afterEach(() => editor.destroy())

const p = (text = ''): NodeJson => ({ type: 'paragraph', content: text ? [{ type: 'text', text }] : [] })
const field: NodeJson = { type: 'paragraph', content: [{ type: 'mergeField', attrs: { field: 'Name' } }] }
const table = (text = ''): NodeJson => ({
  type: 'table',
  content: [{ type: 'tableRow', content: [{ type: 'tableCell', content: [p(text)] }] }],
})

// The last column has one word per top-level block, parted by single spaces; an empty word is a
// block without a side of its own. ' rtl  ltr ltr' splits into '', 'rtl', '', 'ltr', 'ltr':
// neither 'نص' nor 'One' is marked, but the table with '5' between them is rtl.
test.each<[string, NodeJson[], string]>([
  ['nothing', [p(), p('12')], 'ltr ltr'],
  ['an English letter', [field, p('12/05/2026'), p(), p('Dear'), p(), p('نص')], 'ltr ltr ltr  ltr '],
  ['an Arabic letter', [field, p(), p('عزيزي'), p('12'), p('Git'), p()], 'rtl rtl  rtl  ltr'],
  ['tables without letters', [p('نص'), table('5'), p('One'), table(), p()], ' rtl  ltr ltr'],
  ['a table alone', [p(), table('نص'), p()], 'rtl rtl rtl'],
])('%s: what has no letters runs like what is near it, on screen and in files', (_name, content, sides) => {
  editor = openEditor({ type: 'doc', content })
  const shown = [...editor.view.dom.children].map(
    ({ className }) => /-(rtl|ltr)\b/.exec(className)?.[1] ?? '',
  )
  expect(shown.join(' ')).toBe(sides)
  const written = withDirections({ type: 'doc', content }, 'ltr').content
  const isEmpty = ({ type, content }: NodeJson) => type === 'paragraph' && !content?.length
  // Empty paragraphs get a side on screen but no `dir` in the file: 'ltr ltr' of the first case
  // becomes '', 'ltr'.
  const expected = sides.split(' ').map((side, i) => (isEmpty(content[i]) ? '' : side))
  expect(written.map(({ attrs }) => attrs?.dir ?? '')).toEqual(expected)
})
