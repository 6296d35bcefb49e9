// Lines pasted from another document look as the styles of this one set theirs, where they looked as those of that one
// did: its headings begin pages and are numbered like the others here.
import { type Editor, Extension } from '@tiptap/core'
import type { Mark } from '@tiptap/pm/model'
import { sendAlong } from '../input/alongClipboard'
import type { MarkJson, NodeJson } from '../schema/json'
import { isParagraph } from '../schema/sides'
import { captionLook, changedLines, kindOfLevel, looksOf } from './fileLooks'
import { cleanFileLooks, type FileLook } from './model/fileLooks'
import { headingNumber } from './numbers'

const markJson = (mark: Mark): MarkJson => mark.toJSON()

function fitted(editor: Editor, line: NodeJson, there: readonly FileLook[]): NodeJson {
  const { type, attrs = {} } = line
  if (!isParagraph(type)) return line
  const level = type === 'heading' ? attrs.level : 0
  const kind = attrs.caption ? 'caption' : kindOfLevel(level)
  const [before, after] = [there, looksOf(editor)].map(looks => looks.find(one => one.kind === kind)?.line)
  const { doc, selection } = editor.state
  const letters = attrs.caption ? captionLook(editor).marks : []
  const content = letters.length
    ? line.content?.map(part => (part.marks?.length ? part : { ...part, marks: letters.map(markJson) }))
    : line.content
  const number = level && !attrs.numbered ? headingNumber(editor, doc, selection.from, level) : {}
  return { ...line, content, attrs: { ...attrs, ...changedLines(attrs, before, after), ...number } }
}

/** The clipboard's content as it would look here; `looks` are the styles of the document that it is from. */
function fittedContent(editor: Editor, json: string): string {
  if (!json || !(looksOf(editor).length || json.includes('"looks":'))) return json
  const { looks, content, ...slice } = JSON.parse(json)
  const there = cleanFileLooks(looks) ?? []
  if (JSON.stringify(there) === JSON.stringify(looksOf(editor))) return json
  return JSON.stringify({ ...slice, content: content.map((line: NodeJson) => fitted(editor, line, there)) })
}

export const PastedLines = Extension.create({
  name: 'pastedLines',
  priority: 90, // after the references, which travel with the content too
  onBeforeCreate() {
    const { editor } = this
    sendAlong(editor, {
      fields: () => {
        const looks = looksOf(editor)
        return looks.length ? { looks } : null
      },
      adapt: json => ({ json: fittedContent(editor, json) }),
    })
  },
})
