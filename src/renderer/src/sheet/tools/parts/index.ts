// Controls that several of the spreadsheet's tools are built from.

import './parts.css'

export { DateInput, momentOf } from './DateInput'
export { FieldBox } from './FieldBox'
export { formulaText } from './formulaText'
export { ListBox } from './ListBox'
export { type ListColumn, ListTable, ownText } from './ListTable'
export { entryAfterKey } from './listKeys'
export { MenuButton } from './MenuButton'
export { OkDialog } from './OkDialog'
export { Swatches } from './Swatches'
export { sumRows } from './sumRows'
export { oneLine, TextBox, typedCount } from './TextBox'
export { Waiting } from './Waiting'
