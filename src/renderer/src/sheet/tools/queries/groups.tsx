// The groups of the Data tab that get data and refresh it.

import { nameInOrder } from '../../../i18n'
import { Btn, Group, Icon, type IconName, type MenuRow } from '../../../ui'
import { type SheetCommands, useCommands, useWatch } from '../../commands'
import { MenuButton } from '../parts'

/**
 * Draws the two groups and leaves the work to the `data` commands: every button and menu row calls
 * one of them. One table of labels and icons, keyed by source kind, serves the main menu, the
 * shortcut buttons and the recent sources, so a kind looks the same in each. Menus are passed as
 * functions that build their rows, and only the second group watches state, for its spinning icon,
 * its pressed button and its disabled one.
 */
type Data = SheetCommands['data']

/**
 * A recent source is looked up here by its kind, so each kind that can be remembered needs an
 * entry. `satisfies` checks the icon names while keeping the exact keys, on which `keyof typeof
 * SOURCES` relies.
 */
const SOURCES = {
  xlsx: { label: 'من مصنف Excel', icon: 'file-sheet' },
  csv: { label: 'من نص/CSV', icon: 'file-text' },
  json: { label: 'من JSON', icon: 'code' },
  web: { label: 'من ويب', icon: 'globe' },
  range: { label: 'من جدول/نطاق', icon: 'table' },
  picture: { label: 'من صورة', icon: 'image' },
} satisfies Record<string, { label: string; icon: IconName }>

/**
 * Rows with only a title head the sections: three kinds of file first, then the other sources.
 */
function sourceRows(data: Data): MenuRow[] {
  const row = (kind: keyof typeof SOURCES): MenuRow => ({
    label: SOURCES[kind].label,
    icon: <Icon name={SOURCES[kind].icon} size={16} />,
    run: () => data.getData(kind),
  })
  return [
    { title: 'من ملف' },
    ...(['xlsx', 'csv', 'json'] as const).map(row),
    { title: 'مصادر أخرى' },
    ...(['web', 'range', 'picture'] as const).map(row),
  ]
}

/**
 * The clipboard is offered only here; the main menu's picture row goes straight to choosing a
 * file.
 */
const pictureRows = (data: Data): MenuRow[] => [
  { label: 'صورة من ملف…', run: () => data.getData('picture') },
  { label: 'صورة من الحافظة', run: () => data.getData('pictureClipboard') },
]

/**
 * With no recent sources the menu still has one row, a title without an action. Otherwise the
 * label is left empty and the name is drawn beside the icon, where it can have its own text
 * direction and a tooltip.
 */
function recentRows({ recent }: Data): MenuRow[] {
  if (!recent.length) return [{ title: 'لا توجد مصادر حديثة' }]
  return recent.map(({ name, kind, go }) => ({
    label: '',
    own: true,
    icon: (
      <>
        <Icon name={SOURCES[kind].icon} size={16} />
        <span className="recent-source" dir="auto" title={name}>
          {nameInOrder(name)}
        </span>
      </>
    ),
    run: go,
  }))
}

/**
 * The recent rows are built inside the function given to the menu, so the list is read when the
 * rows are asked for and not when the group is drawn.
 */
export function GetDataGroup() {
  const { data } = useCommands()
  return (
    <Group title="إحضار البيانات وتحويلها">
      <MenuButton icon="database" label="إحضار البيانات" large rows={() => sourceRows(data)} />
      <div className="rb-col">
        {(['csv', 'web', 'range'] as const).map(kind => (
          <Btn
            key={kind}
            icon={<Icon name={SOURCES[kind].icon} />}
            label={SOURCES[kind].label}
            showLabel
            onClick={() => data.getData(kind)}
          />
        ))}
      </div>
      <div className="rb-col">
        <MenuButton icon="image" label="من صورة" showLabel rows={() => pictureRows(data)} />
        <MenuButton icon="history" label="المصادر الأخيرة" showLabel rows={() => recentRows(data)} />
        <Btn
          icon={<Icon name="link" />}
          label="الاتصالات الموجودة"
          showLabel
          onClick={() => data.existing()}
        />
      </div>
    </Group>
  )
}

/**
 * Watches the three values together. A running refresh only turns the icon and leaves the button
 * enabled, while the properties button needs at least one query.
 */
export function QueriesGroup() {
  const { data } = useCommands()
  const [refreshing, isOpen, hasQueries] = useWatch(() => [
    data.refreshing,
    data.queriesOpen,
    data.hasQueries,
  ])
  return (
    <Group title="الاستعلامات والاتصالات">
      <Btn
        icon={<Icon name="refresh" className={refreshing ? 'turning' : undefined} />}
        label="تحديث الكل"
        shortcut="Ctrl+Alt+F5"
        large
        onClick={() => void data.refreshAll()}
      />
      <div className="rb-col">
        <Btn
          icon={<Icon name="database" />}
          label="الاستعلامات والاتصالات"
          showLabel
          isOpen={isOpen}
          onClick={() => data.queriesPane()}
        />
        <Btn
          icon={<Icon name="properties" />}
          label="خصائص"
          showLabel
          disabled={!hasQueries}
          onClick={() => data.properties()}
        />
      </div>
    </Group>
  )
}
