// Undo and Redo on a Draw tab, where the hand is on the pen and not on the keys.

import { Icon } from '../icons/Icon'
import { Btn } from './Btn'
import { Group } from './Group'

interface UndoGroupProps {
  canUndo: boolean
  canRedo: boolean
  onUndo: () => void
  onRedo: () => void
}

export function UndoGroup({ canUndo, canRedo, onUndo, onRedo }: UndoGroupProps) {
  return (
    <Group title="تراجع">
      <div className="rb-col">
        <Btn
          icon={<Icon name="undo" />}
          label="تراجع"
          shortcut="Ctrl+Z"
          disabled={!canUndo}
          onClick={onUndo}
        />
        <Btn
          icon={<Icon name="redo" />}
          label="إعادة"
          shortcut="Ctrl+Y"
          disabled={!canRedo}
          onClick={onRedo}
        />
      </div>
    </Group>
  )
}
