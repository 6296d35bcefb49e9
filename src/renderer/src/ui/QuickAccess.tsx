// The quick access toolbar of a title bar: the few of an app's commands that the person chooses.

import { type ReactNode, useState } from 'react'
import { tr, trWith } from '../i18n'
import { readPreference, writePreference } from '../lib/preferences'
import { Icon } from './icons/Icon'
import { Popover } from './ribbon/Popover'

/**
 * Draws a bar of chosen controls with a menu that ticks them on and off, and separately a menu
 * that undoes several steps at once. The choice is read from the preferences on the first drawing,
 * then lives in state, and each toggle writes it back as a JSON list of ids. The undo menu keeps
 * nothing: it asks for the depth when its content is drawn and repeats the single undo.
 */
const MOST_STEPS = 12
const CUSTOMIZE = 'تخصيص شريط الوصول السريع'

export interface QuickItem {
  id: string
  label: string // in the menu that chooses
  controls: ReactNode
}

interface QuickAccessProps {
  /** In the order of the bar, whatever the order of choosing. */
  items: readonly QuickItem[]
  defaults: readonly string[]
  /** Where this computer keeps the choice. It is read once. */
  storageKey: string
}

/**
 * Goes through items rather than the stored list, which gives the bar's order and drops unknown
 * ids: with items a, b, c and a stored ["c", "x", "a"], the result is ["a", "c"]. A stored empty
 * list is a choice too, and leaves the bar empty instead of bringing back the defaults.
 */
function readItems({ items, defaults, storageKey }: QuickAccessProps): readonly string[] {
  try {
    const list: unknown = JSON.parse(readPreference(storageKey) ?? 'null')
    return Array.isArray(list) ? items.map(({ id }) => id).filter(id => list.includes(id)) : defaults
  } catch {
    // Text that is no valid JSON ends here. A missing preference does not: it is parsed as null,
    // which is no array.
    return defaults
  }
}

export function QuickAccess(props: QuickAccessProps) {
  const { items, storageKey } = props
  const [shown, setShown] = useState(() => readItems(props))
  const toggle = (id: string) => {
    // A new id goes to the end, which does not move its control, since the bar is drawn in the
    // order of items.
    const next = shown.includes(id) ? shown.filter(other => other !== id) : [...shown, id]
    setShown(next)
    writePreference(storageKey, JSON.stringify(next))
  }
  return (
    <div className="quick-access" role="toolbar" aria-label={tr('وصول سريع')}>
      {items.map(({ id, controls }) => shown.includes(id) && <span key={id}>{controls}</span>)}
      <Popover compact icon={<Icon name="more" size={14} />} label={CUSTOMIZE}>
        {() => (
          <div className="menu" role="menu">
            <p className="menu-note">{tr(CUSTOMIZE)}</p>
            {items.map(({ id, label }) => (
              <button
                key={id}
                type="button"
                role="menuitemcheckbox"
                aria-checked={shown.includes(id)}
                className="menu-item"
                onClick={() => toggle(id)}
              >
                <span className="menu-tick">
                  <Icon name="check" size={14} />
                </span>
                {tr(label)}
              </button>
            ))}
          </div>
        )}
      </Popover>
    </div>
  )
}

interface UndoStepsProps {
  disabled: boolean
  /** How many steps can be taken back. */
  depth: () => number
  /** Takes back one. */
  undo: () => void
}

const stepsText = (steps: number) =>
  steps === 1 ? tr('تراجع عن آخر خطوة') : trWith('تراجع عن آخر {0} خطوة', steps)

/** The arrow beside the undo button. */
export function UndoSteps({ disabled, depth, undo }: UndoStepsProps) {
  // Offers one row per step up to MOST_STEPS: a depth of 3 gives rows 1 to 3, a depth of 20 gives
  // 12.
  return (
    <Popover compact icon={<Icon name="chevron-down" size={12} />} label="خطوات التراجع" disabled={disabled}>
      {close => (
        <div className="menu" role="menu">
          {Array.from({ length: Math.min(depth(), MOST_STEPS) }, (_, i) => i + 1).map(steps => (
            <button
              key={steps}
              type="button"
              role="menuitem"
              className="menu-item"
              onClick={() => {
                close()
                // The row for 3 steps calls undo three times, as each call takes back one.
                for (let done = 0; done < steps; done++) undo()
              }}
            >
              {tr(stepsText(steps))}
            </button>
          ))}
        </div>
      )}
    </Popover>
  )
}
