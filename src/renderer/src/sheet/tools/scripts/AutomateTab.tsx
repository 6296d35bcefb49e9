// The Automate tab: new and saved scripts, and the gallery of samples.

import { Btn, CommandMenu, Group, Icon, type MenuRow, Split } from '../../../ui'
import { type RibbonTab, type SheetCommands, useCommands } from '../../commands'

/**
 * Builds the Automate tab from two groups. The first pairs each large button with a menu of
 * related commands; the second lays the samples out in two columns. Everything goes through the
 * automate commands, and a click on a saved script or a sample opens it without running it.
 */
type Automate = SheetCommands['automate']

const newRows = (automate: Automate): MenuRow[] => [
  { label: 'كتابة سكربت جديد', run: () => automate.newScript() },
  { label: 'تسجيل الإجراءات', run: () => automate.recordActions() },
]

/**
 * With no scripts the first entry is a title saying so; otherwise it is false and takes no row.
 * The name sits in a bdi element and not in the label, so that its own writing direction does not
 * disturb the menu.
 */
const savedRows = (automate: Automate): MenuRow[] => [
  !automate.scripts.length && { title: 'لا توجد سكربتات بعد' },
  ...automate.scripts.map(name => ({
    label: '',
    own: true,
    icon: <bdi dir="auto">{name}</bdi>,
    run: () => automate.openScript(name),
  })),
  'line',
  { label: 'كل السكربتات…', run: () => automate.viewScripts() },
]

function ScriptsGroup() {
  // The menus build their rows inside the child function, so the saved names are read when the
  // menu is drawn and not when the group is.
  const { automate } = useCommands()
  return (
    <Group title="Office Scripts">
      <Split
        label="سكربت جديد"
        button={
          <Btn icon={<Icon name="code" />} label="سكربت جديد" large onClick={() => automate.newScript()} />
        }
      >
        {close => <CommandMenu rows={newRows(automate)} close={close} />}
      </Split>
      <Split
        label="عرض السكربتات"
        button={
          <Btn
            icon={<Icon name="playlist" />}
            label="عرض السكربتات"
            large
            onClick={() => automate.viewScripts()}
          />
        }
      >
        {close => <CommandMenu rows={savedRows(automate)} close={close} />}
      </Split>
    </Group>
  )
}

function GalleryGroup() {
  // The first three samples fill one column and the rest the other: five give 3 and 2. Each column
  // takes its key from its first sample, so the gallery must hold at least four.
  const { automate } = useCommands()
  return (
    <Group title="معرض Office Scripts">
      {[automate.gallery.slice(0, 3), automate.gallery.slice(3)].map(samples => (
        <div key={samples[0].id} className="rb-col">
          {samples.map(({ id, name, description }) => (
            <Btn
              key={id}
              icon={<Icon name="play-circle" />}
              label={name}
              tip={description}
              showLabel
              onClick={() => automate.openSample(id)}
            />
          ))}
        </div>
      ))}
    </Group>
  )
}

export const AUTOMATE_TAB: RibbonTab = { label: 'أتمتة', groups: [ScriptsGroup, GalleryGroup] }
