// The presentation editor's commands in the quick access toolbar.

import { Btn, type BtnProps, Icon, type IconName, QuickAccess, type QuickItem, UndoSteps } from '../../../ui'
import type { PointProps } from '../../commands'

/**
 * Builds the items of the quick access toolbar from the editor's commands and hands them to
 * `QuickAccess`, with the ids it starts from and its storage key. Each id in `DEFAULTS` must match
 * that of an item below.
 */
const KEY = 'slidmere.quickAccess'
const DEFAULTS = ['save', 'undo', 'redo', 'show']

/**
 * `button` is spread last, so it can replace the label on the button while the item keeps its own,
 * as undo and redo do.
 */
function item(id: string, icon: IconName, label: string, button: Partial<BtnProps>): QuickItem {
  return { id, label, controls: <Btn icon={<Icon name={icon} size={18} />} label={label} {...button} /> }
}

export function PointQuickAccess({ controller, cmd }: PointProps) {
  // Made ahead of the list because its controls are wrapped once more, to put `UndoSteps` beside
  // the button.
  const undo = item('undo', 'undo', 'تراجع', {
    label: 'تراجع سريع',
    tip: 'تراجع (Ctrl+Z)',
    disabled: !cmd.canUndo,
    onClick: cmd.undo,
  })
  // A function, so that the length is read when `UndoSteps` asks for it, not when the toolbar was
  // last drawn.
  const depth = () => controller.deck.undo.undoStack.length
  const items = [
    item('new', 'file-new', 'عرض تقديمي جديد', { onClick: cmd.newDeck }),
    item('open', 'folder-open', 'فتح', { onClick: cmd.open }),
    item('save', 'save', 'حفظ', { shortcut: 'Ctrl+S', onClick: cmd.save }),
    {
      ...undo,
      controls: (
        <>
          {undo.controls}
          <UndoSteps disabled={!cmd.canUndo} depth={depth} undo={cmd.undo} />
        </>
      ),
    },
    item('redo', 'redo', 'إعادة', {
      label: 'إعادة سريعة',
      tip: 'إعادة (Ctrl+Y)',
      disabled: !cmd.canRedo,
      onClick: cmd.redo,
    }),
    item('show', 'slideshow', 'من البداية', { tip: 'عرض من البداية (F5)', onClick: cmd.showFromStart }),
    item('print', 'print', 'طباعة', { shortcut: 'Ctrl+P', onClick: cmd.print }),
    item('share', 'share', 'مشاركة', { onClick: cmd.shareByEmail }),
  ]
  return <QuickAccess items={items} defaults={DEFAULTS} storageKey={KEY} />
}
