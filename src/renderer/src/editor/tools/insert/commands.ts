// The commands of the Insert tab.

import type { Command, EditorContext } from '../../actions'
import { selectionLook } from '../formatting/look'
import { askLink } from './link'

const canEdit = ({ editor }: EditorContext) => editor.isEditable

export const INSERT_COMMANDS = {
  pageBreak: {
    id: 'pageBreak',
    label: 'فاصل صفحات',
    icon: 'page-break',
    keys: ['Ctrl+Enter'],
    allowed: canEdit,
    run: ({ editor }) => editor.chain().focus().insertPageBreak().run(),
  },
  link: {
    id: 'link',
    label: 'رابط',
    icon: 'link',
    keys: ['Ctrl+K'],
    allowed: canEdit,
    active: ({ editor }) => 'link' in selectionLook(editor.state).marks,
    run: ({ editor, actions }) => askLink(editor, actions.dialogs),
  },
} as const satisfies Record<string, Command>
