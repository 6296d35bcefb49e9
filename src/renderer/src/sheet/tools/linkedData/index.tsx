// Stocks and currencies: their commands and their group of the Data tab.

import './linkedData.css'
import { Btn, Group, Icon } from '../../../ui'
import { commandGroup, type SheetController, useCommands, useWatch } from '../../commands'
import { fieldsOf, type LinkedField } from '../../linkedData'
import type { LinkedRecord } from '../../model/records'
import { MenuButton } from '../parts'
import { DATA_CARD } from './DataCard'
import { insertField } from './insertField'
import { linkType } from './linking'

export { listed, refreshLinked } from './linking'
/**
 * Offers the commands for linked stocks and currencies and draws their buttons. Everything about
 * fields starts from the record on the active cell: its fields fill the insert menu, and an empty
 * list turns off both the menu and the card button. Converting cells and writing field formulas
 * are done in the neighbouring modules, and the commands here only connect them.
 */
export { DATA_CARD }

interface LinkedCommands {
  /** Of the active cell's record. */
  readonly fields: readonly LinkedField[]
  linkType(type: LinkedRecord['type']): Promise<void>
  insertField(key: string): void
  card(): void
}

declare module '../../commands/contract' {
  interface DataCommands extends LinkedCommands {}
}

/**
 * Undefined both for a cell that is not stored and for one that is not linked.
 */
const activeRecord = ({ sheet, sel }: SheetController) => sheet.cell(sel.active.r, sel.active.c)?.dt

export const LINKED_DATA = commandGroup<LinkedCommands>(
  {
    fields: { read: ctl => fieldsOf(activeRecord(ctl)) },
    linkType: { needs: 'cells', commits: true, onOneArea: true, run: linkType },
    insertField: { needs: 'cells', commits: true, run: insertField },
    card: {
      needs: 'cells',
      run(ctl) {
        const record = activeRecord(ctl)
        // The command can be called while the active cell has no record; then no card opens.
        if (record) ctl.show(DATA_CARD, record)
      },
    },
  },
  'data',
)

export function DataTypesGroup() {
  const { data } = useCommands()
  // Watched, so the buttons follow the active cell as the selection moves.
  const disabled = useWatch(() => !data.fields.length)
  // A function, so the rows are built from the fields of the cell that is active when it is
  // called.
  const rows = () => data.fields.map(({ key, label }) => ({ label, run: () => data.insertField(key) }))
  return (
    <Group title="أنواع البيانات">
      <Btn icon={<Icon name="stocks" />} label="الأسهم" large onClick={() => void data.linkType('stock')} />
      <Btn
        icon={<Icon name="currency" />}
        label="العملات"
        large
        onClick={() => void data.linkType('currency')}
      />
      <div className="rb-col">
        <MenuButton icon="fill-right" label="إدراج بيانات" showLabel disabled={disabled} rows={rows} />
        <Btn
          icon={<Icon name="file-text" />}
          label="عرض البطاقة"
          showLabel
          disabled={disabled}
          onClick={() => data.card()}
        />
      </div>
    </Group>
  )
}
