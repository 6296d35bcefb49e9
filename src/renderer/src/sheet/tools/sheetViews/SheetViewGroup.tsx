// The Sheet View group of the View tab, and the status bar's word on the view in use.

import { tr } from '../../../i18n'
import { Btn, Group, Icon, type IconName } from '../../../ui'
import { useCommands, useWatch } from '../../commands'

/**
 * A select needs a string for each option, so the two states without a stored name get values of
 * their own: null, outside a view, maps to DEFAULT, and the empty name of a temporary view to
 * TEMPORARY.
 */
const DEFAULT = '__default'
const TEMPORARY = '__temp'

/**
 * The select follows the view in use and holds no state. Its change handler takes index 0 for
 * leaving the view, so the default option must stay first. The temporary option exists only while
 * such a view is in use.
 */
export function SheetViewGroup() {
  const { view } = useCommands()
  const names = useWatch(() => view.sheetViews)
  const current = useWatch(() => view.currentSheetView)
  const button = (icon: IconName, run: () => void) => ({
    icon: <Icon name={icon} />,
    showLabel: true,
    // The command is called without arguments, so the click event does not reach it as a
    // parameter.
    onClick: () => run(),
  })
  return (
    <Group title="عرض الورقة">
      <div className="rb-col sheet-view-group">
        <select
          aria-label={tr('عرض الورقة')}
          data-ar="عرض الورقة"
          value={current === null ? DEFAULT : current || TEMPORARY}
          onChange={({ target }) => view.switchSheetView(target.selectedIndex ? target.value : null)}
        >
          <option value={DEFAULT}>{tr('افتراضي')}</option>
          {current === '' && <option value={TEMPORARY}>{tr('عرض مؤقت')}</option>}
          {names.map(name => (
            <option key={name} value={name} translate="no">
              {name}
            </option>
          ))}
        </select>
        <div className="rb-row">
          <Btn label="احتفاظ" disabled={current === null} {...button('save', view.keepView)} />
          <Btn label="خروج" en="Exit" disabled={current === null} {...button('close', view.exitView)} />
          <Btn label="جديد" {...button('eye', view.newView)} />
          <Btn label="خيارات" {...button('options', view.viewOptions)} />
        </div>
      </div>
    </Group>
  )
}

export function SheetViewStatus() {
  // Null and the empty string must be told apart here: null draws nothing, while an empty name is
  // a temporary view and gets its own word.
  const name = useWatch(({ cmd }) => cmd.view.currentSheetView)
  if (name === null) return null
  return (
    <span className="sheet-view-status">
      {tr('عرض الورقة')}: <bdi dir="auto">{name || tr('مؤقت')}</bdi>
    </span>
  )
}
