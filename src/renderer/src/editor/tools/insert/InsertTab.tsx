// The Insert tab: what is put into the text at the selection.

import { ChoiceMenu, Group, Icon, Popover, TablePicker } from '../../../ui'
import type { EditorContext, RibbonTab } from '../../actions'
import { CommandBtn } from '../../actions/CommandBtn'
import { INSERT_COMMANDS } from './commands'
import { PICTURE_SOURCES } from './pictures'
import { askTable, insertTable } from './table'

const TABLE_CHOICES = [{ value: 'ask', label: 'إدراج جدول…' }]

function InsertPanel(context: EditorContext) {
  const { editor, actions } = context
  return (
    <>
      <Group title="صفحات">
        <CommandBtn large command={INSERT_COMMANDS.pageBreak} context={context} />
      </Group>
      <Group title="جداول">
        <Popover large icon={<Icon name="table" />} label="جدول">
          {close => (
            <>
              <TablePicker
                onPick={(rows, columns) => {
                  insertTable(editor, { rows, columns, header: false })
                  close()
                }}
              />
              <ChoiceMenu
                options={TABLE_CHOICES}
                onPick={() => {
                  close()
                  void askTable(editor, actions.dialogs)
                }}
              />
            </>
          )}
        </Popover>
      </Group>
      <Group title="رسومات">
        <Popover large icon={<Icon name="image" />} label="صور">
          {close => (
            <ChoiceMenu
              options={PICTURE_SOURCES}
              onPick={source => {
                close()
                void PICTURE_SOURCES.find(({ value }) => value === source)?.run(context)
              }}
            />
          )}
        </Popover>
      </Group>
      <Group title="ارتباطات">
        <CommandBtn large command={INSERT_COMMANDS.link} context={context} />
      </Group>
    </>
  )
}

export const insertTab: RibbonTab = { label: 'إدراج', Panel: InsertPanel }
