// Links: to an address or to a named place of the document.

import type { Editor } from '@tiptap/core'
import { sameValue } from '../../../../../common/bothChanges'
import { linkAddress } from '../../../lib/linkAddress'
import { type DialogField, type Dialogs, untouched } from '../../../ui'
import { COVER_MARK } from '../../cover'
import { listBookmarks } from '../../insert'

/** '' for no link. */
function linkTarget(typed: string, place: string): string {
  if (place) return `#${place}`
  const address = linkAddress(typed)
  return !address || /^(https?|mailto):/i.test(address) ? address : `https://${address}`
}

export async function askLink(editor: Editor, dialogs: Dialogs): Promise<void> {
  const { empty } = editor.state.selection
  const current: string = editor.getAttributes('link').href ?? ''
  const isPlace = current.startsWith('#')
  const places = [...new Set(listBookmarks(editor.state.doc).map(({ name }) => name))].filter(
    name => name !== COVER_MARK,
  )
  const fields: DialogField[] = [
    {
      name: 'address',
      label: 'العنوان',
      en: 'Address',
      value: isPlace ? '' : current,
      dir: 'ltr',
      placeholder: 'https://example.com',
    },
  ]
  if (places.length) {
    const options = [
      { value: '', label: 'بدون' },
      ...places.map(name => ({ value: name, label: name, own: true })),
    ]
    const value = isPlace ? current.slice(1) : ''
    fields.push({ name: 'place', label: 'أو مكان في هذا المستند', options, value })
  }
  if (empty) fields.push({ name: 'text', label: 'النص الظاهر' })

  const answer = await dialogs.form('إدراج رابط', fields, 'إدراج')
  if (!answer || editor.isDestroyed) return
  // Others may have changed the link meanwhile. Words marked beside it become part of it.
  const isWhole = empty || editor.isActive('link', { href: current })
  if (current && isWhole && sameValue(answer, untouched(fields))) return void editor.commands.focus()
  const place = answer.place ?? ''
  const href = linkTarget(answer.address, place)
  if (!href) {
    editor.chain().focus().extendMarkRange('link').unsetLink().run()
  } else if (empty && current) {
    changeLink(editor, href, answer.text.trim())
  } else if (empty) {
    const text = answer.text.trim() || answer.address.trim() || place
    insertLink(editor, href, text)
  } else editor.chain().focus().extendMarkRange('link').setLink({ href }).run()
}

/** The link around the caret gets the address, and the text if one is given. */
function changeLink(editor: Editor, href: string, text: string): void {
  editor
    .chain()
    .focus()
    .extendMarkRange('link')
    .setLink({ href })
    .command(({ tr, commands }) => {
      const { from, to } = tr.selection
      if (text) tr.replaceWith(from, to, editor.schema.text(text, tr.doc.nodeAt(from)?.marks))
      return commands.setTextSelection(text ? from + text.length : editor.state.selection.from)
    })
    .run()
}

/** In the look of the text around it. What follows the link is no longer part of it. */
function insertLink(editor: Editor, href: string, text: string): void {
  const { schema, selection, storedMarks } = editor.state
  const marks = schema.marks.link.create({ href }).addToSet(storedMarks ?? selection.$from.marks())
  editor.chain().focus().insertContent(schema.text(text, marks)).unsetMark('link').run()
}
