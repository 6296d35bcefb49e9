// While two engines stand side by side: which documents this one takes. `model/sections.ts` has the others, kind by kind
// fewer, until it goes.
import { cleanColumns } from '../model/columns'
import type { FlowItem, FlowOptions } from '../model/flow'

export const knows = (items: readonly FlowItem[], { lastColumns }: FlowOptions): boolean =>
  lastColumns.count < 2 &&
  items.every(({ node }) => node.type.name !== 'sectionBreak' || cleanColumns(node.attrs.columns).count < 2)
