// The commands of the screen itself: files, finding, undo.

import { canRedo, canUndo, goInHistory } from '../undo/steps'
import type { Command } from './index'

/**
 * `satisfies` checks every entry against `Command`, while `as const` keeps the literal keys and
 * ids: naming a command that is not here fails to compile. Each `id` repeats its key.
 */
export const SCREEN_COMMANDS = {
  open: {
    id: 'open',
    label: 'فتح',
    icon: 'folder',
    keys: ['Ctrl+O'],
    everywhere: true,
    // Gives back the promise of the action, so whoever runs the command can wait for it; saving
    // and printing do the same.
    run: ({ actions }) => actions.openFile(),
  },
  save: {
    id: 'save',
    label: 'حفظ',
    icon: 'save',
    keys: ['Ctrl+S'],
    everywhere: true,
    run: ({ actions }) => actions.save(),
  },
  saveAs: {
    id: 'saveAs',
    label: 'حفظ باسم',
    icon: 'save-as',
    keys: ['F12', 'Ctrl+Shift+S'],
    everywhere: true,
    run: ({ actions }) => actions.saveAs(),
  },
  print: {
    id: 'print',
    label: 'طباعة',
    icon: 'print',
    keys: ['Ctrl+P', 'Ctrl+Shift+P'],
    everywhere: true,
    run: ({ actions }) => actions.print(),
  },
  find: {
    id: 'find',
    label: 'بحث',
    icon: 'find',
    keys: ['Ctrl+F', 'Ctrl+Shift+F'],
    everywhere: true,
    // Finding and replacing go through the same action, and this flag alone tells them apart. No
    // query is passed along.
    run: ({ actions }) => actions.openFind(false),
  },
  replace: {
    id: 'replace',
    label: 'استبدال',
    icon: 'replace',
    keys: ['Ctrl+H', 'Ctrl+Shift+H'],
    everywhere: true,
    run: ({ actions }) => actions.openFind(true),
  },
  undo: {
    id: 'undo',
    label: 'تراجع',
    icon: 'undo',
    keys: ['Ctrl+Z'],
    everywhere: 'but in fields',
    // Both must hold: in a document that cannot be edited, undo is refused even when there are
    // steps to take back.
    allowed: ({ editor }) => editor.isEditable && canUndo(editor),
    run: ({ editor }) => goInHistory(editor, 'undo'),
  },
  redo: {
    id: 'redo',
    label: 'إعادة',
    icon: 'redo',
    keys: ['Ctrl+Y', 'Ctrl+Shift+Z'],
    everywhere: 'but in fields',
    allowed: ({ editor }) => editor.isEditable && canRedo(editor),
    run: ({ editor }) => goInHistory(editor, 'redo'),
  },
  leaveFocus: {
    id: 'leaveFocus',
    label: 'الخروج من التركيز (Esc)',
    icon: 'close',
    keys: ['Escape'],
    everywhere: true,
    // Bound to the focus view, so that Escape leads to nothing through this command elsewhere.
    allowed: ({ actions }) => actions.view.focus,
    // The patch names `focus` alone: mode, gridlines and the other view settings are not part of
    // it.
    run: ({ actions }) => actions.setView({ focus: false }),
  },
} as const satisfies Record<string, Command>
