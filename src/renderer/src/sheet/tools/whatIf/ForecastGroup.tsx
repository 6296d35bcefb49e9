// The Forecast group of the Data tab.

import { Btn, Group, Icon } from '../../../ui'
import { useCommands } from '../../commands'
import { MenuButton } from '../parts'

export function ForecastGroup() {
  const { data } = useCommands()
  const rows = () => [
    { label: 'إدارة السيناريوهات…', run: () => data.scenarios() },
    { label: 'الاستهداف…', run: () => data.goalSeek() },
    { label: 'جدول البيانات…', run: () => data.dataTable() },
  ]
  return (
    <Group title="التوقعات">
      <MenuButton icon="scenario" label="تحليل ماذا لو" large rows={rows} />
      <Btn icon={<Icon name="chart-line" />} label="ورقة التوقعات" large onClick={() => data.forecast()} />
    </Group>
  )
}
