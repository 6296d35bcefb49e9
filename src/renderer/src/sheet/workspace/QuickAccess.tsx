// The quick tools of the title bar.

import { tr } from '../../i18n'
import { Icon, stop } from '../../ui'
import { useController, useWatch } from '../commands'

export function QuickAccess() {
  const ctl = useController()
  const { quickTools } = ctl.lists
  // Holds one flag for each tool in the order of the list, so the buttons below can look theirs up
  // by index. A tool without a `disabled` check counts as enabled, since `undefined` becomes
  // false.
  const disabled = useWatch(() => quickTools.map(tool => !!tool.disabled?.(ctl)))
  return (
    <div className="sheet-quick" role="toolbar" aria-label={tr('وصول سريع')}>
      {quickTools.map(({ label, tip, icon, run }, index) => (
        <button
          key={label}
          type="button"
          className="icon-btn"
          aria-label={tr(label)}
          title={tr(tip)}
          disabled={disabled[index]}
          onMouseDown={stop}
          onClick={() => run(ctl)}
        >
          <Icon name={icon} size={18} />
        </button>
      ))}
    </div>
  )
}
