// A document's sensitivity label on screen and on paper: badge, menu and the marking of every page.

import { tr, trAs } from '../i18n'
import { markingText, SENSITIVITY, type SensitivityValue, sensitivityOf } from '../lib/sensitivity'
import { Icon } from './icons/Icon'

interface LabelProps {
  /**
   * Absent when the document has no label; there is no separate value for that.
   */
  value?: SensitivityValue
}

/** Beside the document's name. */
export function SensitivityBadge({ value }: LabelProps) {
  // No value, or a label without a row in the table, renders nothing at all, so the caller need
  // not check first.
  const row = sensitivityOf(value?.label)
  if (!row) return null
  return (
    <span className="sensitivity-badge" style={{ background: row.color }} title={tr(row.about)}>
      <Icon name="shield-check" size={13} />
      {trAs(row.label, row.english)}
    </span>
  )
}

interface SensitivityMenuProps extends LabelProps {
  /**
   * Gets the whole new value, not a change to the old one; undefined takes the label off.
   */
  onChange: (value: SensitivityValue | undefined) => void
  close: () => void
}

/** The content of the ribbon's «الحساسية» pop-up. */
export function SensitivityMenu({ value, onChange, close }: SensitivityMenuProps) {
  // For the radio items, which end the visit to the menu. The checkbox below calls onChange by
  // itself, so the menu stays open after it.
  const pick = (next: SensitivityValue | undefined) => {
    onChange(next)
    close()
  }
  // Carries the wish for marked pages over to another label: from a marked value, picking a second
  // label gives that label with mark: true. Where it was not set, the key is left out and not
  // written as false. Taking the label off passes undefined, so the mark goes with it, and a label
  // picked later starts unmarked.
  const mark = value?.mark ? { mark: true as const } : {}
  return (
    <div className="menu" role="menu">
      {SENSITIVITY.map(({ id, label, english, about, color }) => (
        <button
          key={id}
          type="button"
          role="menuitemradio"
          aria-checked={value?.label === id}
          className={value?.label === id ? 'menu-item checked' : 'menu-item'}
          data-ar={label}
          onClick={() => pick({ label: id, ...mark })}
        >
          <span className="sensitivity-dot" style={{ background: color }} />
          <span className="two-lines">
            <b>{trAs(label, english)}</b>
            <small>{tr(about)}</small>
          </span>
        </button>
      ))}
      <button
        type="button"
        role="menuitemradio"
        aria-checked={!value}
        className={value ? 'menu-item' : 'menu-item checked'}
        data-ar="بلا تصنيف"
        onClick={() => pick(undefined)}
      >
        <Icon name="shield" size={16} />
        {tr('بلا تصنيف')}
      </button>
      <div className="menu-line" />
      <label className="check menu-check">
        <input
          type="checkbox"
          checked={!!value?.mark}
          disabled={!value}
          onChange={event => {
            // A mark exists only together with a label, which is why the box is disabled without
            // one; the test also narrows the type. Unticking builds a value without the key, the
            // same shape that pick gives.
            if (value)
              onChange(event.target.checked ? { label: value.label, mark: true } : { label: value.label })
          }}
        />
        {tr('طباعة التصنيف على كل صفحة')}
      </label>
      <p className="menu-note">{tr('التصنيف علامة واضحة على الملف تُحفظ معه، ولا يقفل الملف أو يشفّره.')}</p>
    </div>
  )
}

/** Hidden on screen; on paper it stands on every page. */
export function PrintMarking({ value }: LabelProps) {
  // Two conditions must hold: the label has a row, which gives the colour, and the value asks for
  // the mark. A label alone shows its badge but prints nothing.
  const row = sensitivityOf(value?.label)
  if (!row || !value?.mark) return null
  return (
    <div className="print-marking" style={{ color: row.color }} aria-hidden="true">
      {markingText(value)}
    </div>
  )
}
