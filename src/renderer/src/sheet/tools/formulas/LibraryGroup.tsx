// The Function Library: Insert Function, AutoSum and the functions by category.

import { tr } from '../../../i18n'
import { Btn, CommandMenu, Group, Icon, type IconName, type MenuRow, Popover, Split } from '../../../ui'
import { FUNCTION_CATEGORIES, FUNCTION_NAMES } from '../../calc'
import { useCommands } from '../../commands'
import { sumRows } from '../parts'
import { NameList } from './NameList'

/**
 * Each `id` must be one in FUNCTION_CATEGORIES, which also gives the button its label.
 */
const OWN_MENUS: readonly { id: string; icon: IconName; en?: string }[] = [
  { id: 'financial', icon: 'currency' },
  { id: 'logical', icon: 'help' },
  { id: 'text', icon: 'font', en: 'Text' },
  { id: 'date', icon: 'clock' },
  { id: 'lookup', icon: 'search' },
  { id: 'math', icon: 'percent' },
]
/**
 * These share one popover, each under its own title. A category that is neither here nor above has
 * no menu in this group.
 */
const MORE = ['statistical', 'engineering', 'information']

/**
 * The lookup is asserted and not checked: an unknown id gives undefined, and reading its `label`
 * or `names` throws while the group renders.
 */
const categoryOf = (id: string) => FUNCTION_CATEGORIES.find(category => category.id === id)!

/**
 * Leaves out names that a category lists but FUNCTION_NAMES does not have, and keeps the
 * category's order for the rest.
 */
const functionsIn = (id: string) => categoryOf(id).names.filter(name => FUNCTION_NAMES.includes(name))

export function LibraryGroup() {
  const cmd = useCommands()
  // Wraps a whole list of names as a single menu row, so that it can stand in a CommandMenu below
  // a title. A picked name goes to `insertFunction`, and `close` is handed down for the list to
  // shut its popover.
  const list = (names: readonly string[], close: () => void): MenuRow => ({
    node: <NameList names={names} close={close} onPick={name => cmd.insertFunction(name)} />,
  })
  // `recent` is read inside the function, so the menu shows the list as it is when its content is
  // rendered. An empty list gives a note in place of an empty menu. Unlike the categories, these
  // names are not filtered again.
  const recentMenu = (close: () => void) => {
    const { recent } = cmd.formulas
    if (!recent.length) return <p className="menu-note">{tr('لم تستخدم أي دالة بعد.')}</p>
    return <CommandMenu rows={[list(recent, close)]} close={close} />
  }
  return (
    <Group title="مكتبة الدوال">
      <Btn
        icon={<Icon name="function" />}
        label="إدراج دالة"
        large
        onClick={() => cmd.openFunctionDialog()}
      />
      <Split
        label="جمع تلقائي"
        button={<Btn icon={<Icon name="sum" />} label="جمع تلقائي" large onClick={() => cmd.autoSum()} />}
      >
        {close => <CommandMenu rows={sumRows(cmd)} close={close} />}
      </Split>
      <Popover icon={<Icon name="history" />} label="المستخدمة مؤخرًا" en="Recently Used" large>
        {recentMenu}
      </Popover>
      {OWN_MENUS.map(({ id, icon, en }) => (
        <Popover key={id} icon={<Icon name={icon} />} label={categoryOf(id).label} en={en} large>
          {close => <CommandMenu rows={[list(functionsIn(id), close)]} close={close} />}
        </Popover>
      ))}
      <Popover icon={<Icon name="book" />} label="دوال إضافية" large>
        {close => (
          <div className="function-sections">
            {MORE.map(id => (
              <CommandMenu
                key={id}
                rows={[{ title: categoryOf(id).label }, list(functionsIn(id), close)]}
                close={close}
              />
            ))}
          </div>
        )}
      </Popover>
    </Group>
  )
}
