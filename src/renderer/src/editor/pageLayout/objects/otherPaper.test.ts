// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { DocumentClipboard } from '../../insert/clipboard'
import { openEditor } from '../../testing/plainEditor'
import { DEFAULT_LAYOUT, type DocLayout } from '../model'
import { OtherPaper } from './otherPaper'

/**
 * Copies a placed picture from an editor with narrow margins and pastes it into one with the
 * default ones, through real clipboard events. Each editor has its own layout, so the spot can
 * only be adapted by what travels along with the content.
 */
const src = 'data:image/gif;base64,R0lGODlhAQABAAAAACw='
const A4: DocLayout = { ...DEFAULT_LAYOUT, size: 'A4' }
/**
 * A picture 200 px wide on paper of 794 px touches the right margin at 794 - 48 - 200 = 546 here,
 * and at 794 - 96 - 200 = 498 on the other paper.
 */
const narrow: DocLayout = { ...A4, marginTop: 48, marginRight: 48 }

test.each([
  ['at the margins', [546, 48], [498, 96]],
  ['elsewhere', [400, 300], [400, 300]],
])(
  'a picture %s of one text is there in the other one that it is pasted into',
  (_name, [posX, posY], wanted) => {
    const open = (layout: DocLayout, content: object[] = []) =>
      openEditor({ type: 'doc', content: [{ type: 'paragraph', content: content as never }] }, [
        DocumentClipboard,
        OtherPaper.configure({ getLayout: () => layout }),
      ])
    const attrs = { src, posX, posY, width: 200, height: 150, wrapType: 'square' }
    const [from, to] = [
      open(narrow, [
        { type: 'image', attrs },
        { type: 'text', text: 'Rima' },
      ]),
      open(A4),
    ]
    // Both events share this object: the paste reads what the copy wrote.
    const clipboardData = new DataTransfer()
    const send = (editor: typeof from, type: string) =>
      editor.view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData, cancelable: true }))
    from.commands.selectAll()
    send(from, 'copy')
    send(to, 'paste')
    const pasted = to.state.doc.firstChild!.firstChild!.attrs
    expect([pasted.posX, pasted.posY]).toEqual(wanted)
  },
)
