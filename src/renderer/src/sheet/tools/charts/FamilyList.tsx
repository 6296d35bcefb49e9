// The families of charts, as a list at the side of a dialog.

import { trAs } from '../../../i18n'
import { Icon } from '../../../ui'
import type { Family } from './families'
import { Option, Options } from './Preview'

interface FamilyListProps {
  families: readonly Family[]
  family: Family
  onChoose: (family: Family) => void
}

export const FamilyList = ({ families, family, onChoose }: FamilyListProps) => (
  <Options label="أنواع المخططات" className="chart-families">
    {families.map(entry => (
      <Option key={entry.id} selected={entry === family} onChoose={() => onChoose(entry)}>
        <Icon name={entry.icon} />
        {trAs(entry.label, entry.en)}
      </Option>
    ))}
  </Options>
)
