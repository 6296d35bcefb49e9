// Grid and Guides: every change holds at once.

import { tr } from '../../../i18n'
import { CheckBox, Modal } from '../../../ui'
import type { DialogEntry, PointCommands, PointProps } from '../../commands'
import { type Axis, GRID_SPACINGS, type GridPrefs, LENGTH_ON } from '../../stage/snapping'
import './view.css'

/**
 * Shows the grid and guide settings and applies each change as it is made, so the dialog has no
 * submit step. The checks and the spacing read `cmd.grid` and write through `cmd.setGrid`, whereas
 * guides are added to the deck itself. `GridCheck` is shared with the View tab, so both places
 * show the same state.
 */
interface GridCheckProps {
  cmd: PointCommands
  name: Exclude<keyof GridPrefs, 'spacing'>
  label: string
}

/**
 * `name` is both the key that is read and the one key in the patch, so the other settings keep
 * their values. `spacing` is excluded because it is a number and not a switch.
 */
export const GridCheck = ({ cmd, name, label }: GridCheckProps) => (
  <CheckBox label={label} value={cmd.grid[name]} onChange={isOn => cmd.setGrid({ [name]: isOn })} />
)

function GridGuidesDialog({ controller, cmd, onClose }: PointProps & { onClose: () => void }) {
  const { deck, stage } = controller
  // Adds a guide in the middle of the stage: where the length on that axis is 960, it lands at
  // 480. The lists are copied and extended, so guides already there, on this axis and the other,
  // are kept.
  const addGuide = (axis: Axis) => {
    // Guides are switched on first, or the new one could be added without being seen.
    cmd.setGrid({ guides: true })
    deck.setGuides({ ...deck.guides, [axis]: [...deck.guides[axis], stage[LENGTH_ON[axis]] / 2] })
  }
  return (
    <Modal title="الشبكة والأدلة" onClose={onClose}>
      <div className="grid-guides">
        <h3>{tr('المحاذاة')}</h3>
        <GridCheck cmd={cmd} name="snapGrid" label="محاذاة الكائنات إلى الشبكة" />
        <h3>{tr('إعدادات الشبكة')}</h3>
        <label className="check">
          {tr('التباعد')}
          <select
            value={cmd.grid.spacing}
            onChange={event => cmd.setGrid({ spacing: Number(event.target.value) })}
          >
            {GRID_SPACINGS.map(spacing => (
              <option key={spacing} value={spacing}>{`${spacing} ${tr('سم')}`}</option>
            ))}
          </select>
        </label>
        <GridCheck cmd={cmd} name="grid" label="عرض الشبكة على الشاشة" />
        <h3>{tr('إعدادات الأدلة')}</h3>
        <GridCheck cmd={cmd} name="guides" label="عرض أدلة الرسم على الشاشة" />
        <GridCheck cmd={cmd} name="smart" label="عرض الأدلة الذكية عند محاذاة الأشكال" />
        <div className="guide-buttons">
          <button type="button" className="btn" onClick={() => addGuide('x')}>
            {tr('إضافة دليل عمودي')}
          </button>
          <button type="button" className="btn" onClick={() => addGuide('y')}>
            {tr('إضافة دليل أفقي')}
          </button>
        </div>
        <p className="hint">{tr('اضغط Alt أثناء السحب لتحريك الكائن بلا محاذاة.')}</p>
      </div>
    </Modal>
  )
}

/**
 * Opened by the `gridDialog` command, which the View tab's show group also uses for its "more"
 * button.
 */
export const GRID_DIALOG: DialogEntry = { family: 'view', Dialog: GridGuidesDialog }
