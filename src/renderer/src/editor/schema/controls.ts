// Content controls: the fields and blocks that a form is built from.
import { mergeAttributes, Node } from '@tiptap/core'
import { attributes, flag, text } from './html'
import { plainText } from './plainText'

export const ContentControl = Node.create({
  name: 'contentControl',
  group: 'inline',
  inline: true,
  atom: true,
  addAttributes: () =>
    attributes({
      kind: text('data-kind', 'text'),
      title: text('data-title', ''),
      tag: text('data-tag', ''),
      value: text('data-value', ''),
      options: text('data-options', '[]'), // JSON text of the item texts
      placeholder: text('data-placeholder', ''),
      lockDelete: flag('data-lock-delete'),
      lockContent: flag('data-lock-content'),
      dateFormat: text('data-date-format', 'dd/MM/yyyy'),
      // Of the names in a date, as "en-GB". Without it they are in that of the interface.
      language: text('data-date-language'),
    }),
  parseHTML: () => [{ tag: 'span[data-control]' }],
  renderHTML: ({ HTMLAttributes }) => [
    'span',
    mergeAttributes(HTMLAttributes, { 'data-control': 'true', class: 'cc' }),
  ],
  renderText: plainText,
})

export const ControlBlock = Node.create({
  name: 'controlBlock',
  group: 'block',
  content: 'block+',
  isolating: true,
  defining: true,
  addAttributes: () =>
    attributes({
      kind: text('data-kind', 'rich'),
      title: text('data-title', ''),
      tag: text('data-tag', ''),
      lockDelete: flag('data-lock-delete'),
    }),
  parseHTML: () => [{ tag: 'div[data-control-block]' }],
  renderHTML: ({ HTMLAttributes }) => [
    'div',
    mergeAttributes(HTMLAttributes, { 'data-control-block': 'true', class: 'cc-block' }),
    0,
  ],
})
