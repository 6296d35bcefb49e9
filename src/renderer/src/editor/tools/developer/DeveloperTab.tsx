// The Developer tab: the content controls that forms are built from.

import { Btn, Group, Icon, type IconName } from '../../../ui'
import { changed, type EditorContext, type RibbonTab, useFollow } from '../../actions'
import {
  CONTROL_NAMES,
  type ControlBlockKind,
  type ControlKind,
  insertControl,
  insertControlBlock,
} from '../../developer'
import { ProtectGroup } from '../review/RestrictPane'
import { controlProperties } from './properties'

/**
 * Fills the Developer tab with two groups: one inserts content controls and opens their
 * properties, the other is the imported ProtectGroup. Design mode is kept nowhere but in this
 * class on the editor's own element, so the button's pressed look is read back from there. An
 * insert goes to one of two commands by its kind, and the properties button hands the editor and
 * the dialogs to controlProperties.
 */
const DESIGN = 'cc-design'

/**
 * Each inner list is one row of buttons. Its first kind also serves as the row's React key, so no
 * row may be empty and no two may begin alike.
 */
const ROWS: readonly (readonly { kind: ControlKind | ControlBlockKind; icon: IconName }[])[] = [
  [
    { kind: 'rich', icon: 'font' },
    { kind: 'text', icon: 'text-field' },
    { kind: 'picture', icon: 'image' },
    { kind: 'repeat', icon: 'repeat' },
  ],
  [
    { kind: 'checkbox', icon: 'checkbox' },
    { kind: 'combo', icon: 'bullets' },
    { kind: 'dropdown', icon: 'dropdown' },
    { kind: 'date', icon: 'date' },
  ],
]

function ControlsGroup({ editor, actions }: EditorContext) {
  const isDesigning = useFollow(editor, ({ view }) => view.dom.classList.contains(DESIGN))
  const switchDesign = () => {
    editor.view.dom.classList.toggle(DESIGN)
    // Toggling a class dispatches no transaction, so the change is announced by hand for
    // isDesigning to be read again.
    changed(editor)
  }
  // 'rich' and 'repeat' wrap blocks and have a command of their own; the other six kinds go to
  // insertControl. A new block kind in ROWS has to be named here too.
  const insert = (kind: ControlKind | ControlBlockKind) =>
    kind === 'rich' || kind === 'repeat' ? insertControlBlock(editor, kind) : insertControl(editor, kind)
  return (
    <Group title="عناصر التحكم">
      <div className="rb-rows">
        {ROWS.map(row => (
          <div key={row[0].kind} className="rb-row">
            {row.map(({ kind, icon }) => (
              <Btn
                key={kind}
                icon={<Icon name={icon} />}
                label={CONTROL_NAMES[kind]}
                onClick={() => insert(kind)}
              />
            ))}
          </div>
        ))}
      </div>
      <div className="rb-col">
        <Btn
          showLabel
          icon={<Icon name="ruler" />}
          label="وضع التصميم"
          active={isDesigning}
          onClick={switchDesign}
        />
        <Btn
          showLabel
          icon={<Icon name="properties" />}
          label="الخصائص"
          onClick={() => controlProperties(editor, actions.dialogs)}
        />
      </div>
    </Group>
  )
}

const DeveloperPanel = (context: EditorContext) => (
  <>
    <ControlsGroup {...context} />
    <ProtectGroup {...context} />
  </>
)

export const developerTab: RibbonTab = { label: 'المطور', Panel: DeveloperPanel }
