// While two engines stand side by side: which documents this one takes. `model/sections.ts` has only those with placed
// pictures and columns left, until it goes.
import { cleanColumns } from '../model/columns'
import type { FlowItem, FlowOptions } from '../model/flow'

export const knows = (items: readonly FlowItem[], { lastColumns, pictures }: FlowOptions): boolean =>
  !pictures?.boxes.size || (lastColumns.count < 2 && !items.some(endsColumns))

const endsColumns = ({ node: { type, attrs } }: FlowItem) =>
  type.name === 'sectionBreak' && cleanColumns(attrs.columns).count > 1
