// The quick access toolbar of the title bar: a few commands that the person chooses.

import { type ReactNode, useState } from 'react'
import { tr } from '../../i18n'
import { readPreference, writePreference } from '../../lib/preferences'
import { arrowKeys, Btn, Icon, Popover, Swatches, TEXT_COLORS } from '../../ui'
import { type Command, type EditorContext, isAllowed, runCommand, useFollow } from '../actions'
import { SCREEN_COMMANDS } from '../actions/screenCommands'
import { CHECK_SPELLING } from '../tools/proofing/commands'

const ITEMS_KEY = 'quorvel.quickAccess'
const COLOR_KEY = 'quorvel.quickAccess.color'
const FIRST_COLOR = '#c00000'
const MOST_STEPS = 12

const ITEMS = {
  new: 'مستند جديد',
  open: 'فتح',
  save: 'حفظ',
  undo: 'تراجع',
  redo: 'إعادة',
  print: 'طباعة',
  color: 'لون الخط',
  spelling: 'التدقيق الإملائي',
} as const
type ItemId = keyof typeof ITEMS

const ids = Object.keys(ITEMS) as ItemId[]
const DEFAULTS: readonly ItemId[] = ['save', 'undo', 'redo', 'print', 'color']

export function readItems(stored: string | null): readonly ItemId[] {
  try {
    const list: unknown = JSON.parse(stored ?? 'null')
    return Array.isArray(list) ? ids.filter(id => list.includes(id)) : DEFAULTS
  } catch {
    return DEFAULTS
  }
}

const menuKeys = arrowKeys('.menu-item')

export function QuickAccess(context: EditorContext) {
  const { editor, actions } = context
  const { viewing } = actions
  const [items, setItems] = useState(() => readItems(readPreference(ITEMS_KEY)))
  const [color, setColor] = useState(() => readPreference(COLOR_KEY) || FIRST_COLOR)
  const { canUndo, canRedo } = useFollow(
    editor,
    () => ({
      canUndo: isAllowed(SCREEN_COMMANDS.undo, context),
      canRedo: isAllowed(SCREEN_COMMANDS.redo, context),
    }),
    [viewing],
  )

  const toggle = (id: ItemId) => {
    const next = items.includes(id) ? items.filter(item => item !== id) : [...items, id]
    setItems(next)
    writePreference(ITEMS_KEY, JSON.stringify(next))
  }
  const paint = (next: string) => {
    setColor(next)
    writePreference(COLOR_KEY, next)
    editor.chain().focus().setColor(next).run()
  }
  const command = (name: Command, label = name.label, disabled = false) => (
    <Btn
      icon={name.icon && <Icon name={name.icon} size={18} />}
      label={label}
      shortcut={name.keys?.[0]}
      disabled={disabled}
      onClick={() => runCommand(name, context)}
    />
  )

  const shown: Record<ItemId, () => ReactNode> = {
    new: () => <Btn icon={<Icon name="file" size={18} />} label="مستند جديد" onClick={actions.newDocument} />,
    open: () =>
      actions.openFile && (
        <Btn icon={<Icon name="folder" size={18} />} label="فتح" onClick={() => void actions.openFile?.()} />
      ),
    save: () => command(SCREEN_COMMANDS.save),
    undo: () => (
      <>
        {command(SCREEN_COMMANDS.undo, 'تراجع سريع', !canUndo)}
        <Popover
          compact
          icon={<Icon name="chevron-down" size={12} />}
          label="خطوات التراجع"
          disabled={!canUndo}
        >
          {close => <UndoSteps {...context} close={close} />}
        </Popover>
      </>
    ),
    redo: () => command(SCREEN_COMMANDS.redo, 'إعادة سريعة', !canRedo),
    print: () => command(SCREEN_COMMANDS.print),
    spelling: () => command(CHECK_SPELLING),
    color: () => (
      <>
        <Btn
          icon={
            <span className="rb-icon-stack">
              <Icon name="font-color" size={18} />
              <span className="rb-indicator" style={{ background: color }} />
            </span>
          }
          label="لون الخط السريع"
          disabled={viewing}
          onClick={() => paint(color)}
        />
        <Popover compact icon={<Icon name="chevron-down" size={12} />} label="ألوان الخط" disabled={viewing}>
          {close => (
            <Swatches
              colors={TEXT_COLORS}
              clearLabel="اللون التلقائي"
              onPick={next => {
                paint(next)
                close()
              }}
              onClear={() => {
                editor.chain().focus().unsetColor().run()
                close()
              }}
            />
          )}
        </Popover>
      </>
    ),
  }
  const offered = ids.filter(id => id !== 'open' || actions.openFile)
  return (
    <div className="quick-access" role="toolbar" aria-label={tr('وصول سريع')}>
      {offered.map(id => items.includes(id) && <span key={id}>{shown[id]()}</span>)}
      <Popover compact icon={<Icon name="more" size={14} />} label="تخصيص شريط الوصول السريع">
        {() => (
          <div className="menu" role="menu" onKeyDown={menuKeys}>
            <p className="menu-note">{tr('تخصيص شريط الوصول السريع')}</p>
            {offered.map(id => (
              <button
                key={id}
                type="button"
                role="menuitemcheckbox"
                aria-checked={items.includes(id)}
                className="menu-item"
                onClick={() => toggle(id)}
              >
                <span className="menu-tick">
                  <Icon name="check" size={14} />
                </span>
                {tr(ITEMS[id])}
              </button>
            ))}
          </div>
        )}
      </Popover>
    </div>
  )
}

const stepsText = (steps: number) => (steps === 1 ? 'تراجع عن آخر خطوة' : `تراجع عن آخر ${steps} خطوات`)

function UndoSteps({ editor, actions, close }: EditorContext & { close: () => void }) {
  const count = Math.min(actions.undoDepth(), MOST_STEPS)
  return (
    <div className="menu" role="menu" onKeyDown={menuKeys}>
      {Array.from({ length: count }, (_, i) => i + 1).map(steps => (
        <button
          key={steps}
          type="button"
          role="menuitem"
          className="menu-item"
          onClick={() => {
            for (let done = 0; done < steps; done++) editor.commands.undo()
            editor.view.focus()
            close()
          }}
        >
          {tr(stepsText(steps))}
        </button>
      ))}
    </div>
  )
}
