// Data Analysis and Solver on the Data tab: their commands and their group.

import './analysis.css'

import { Btn, Group, Icon } from '../../../ui'
import { commandGroup, useCommands } from '../../commands'
import { SOLVER_DIALOG } from '../solver'
import { TOOL_DIALOG } from './ToolDialog'
import { TOOL_LIST } from './ToolList'

/**
 * Defines the two commands that open the analysis tool list and the solver, and the group of
 * buttons that calls them. The buttons go through `useCommands` instead of showing a dialog
 * themselves, so the conditions set on the commands are stated once.
 */
export { TOOL_DIALOG, TOOL_LIST }

interface AnalysisCommands {
  openTools(): void
  openSolver(): void
}

/**
 * Merges into the contract's interface, which gives `analysis` its type; the key is the group name
 * passed to `commandGroup` below.
 */
declare module '../../commands/contract' {
  interface SheetCommands {
    readonly analysis: AnalysisCommands
  }
}

export const ANALYSIS = commandGroup<AnalysisCommands>(
  {
    openTools: { needs: 'cells', commits: true, run: ctl => ctl.show(TOOL_LIST) },
    openSolver: { needs: 'cells', commits: true, run: ctl => ctl.show(SOLVER_DIALOG) },
  },
  'analysis',
)

export function AnalysisGroup() {
  const { analysis } = useCommands()
  return (
    <Group title="تحليل">
      <Btn
        icon={<Icon name="chart-histogram" />}
        label="تحليل البيانات"
        large
        onClick={() => analysis.openTools()}
      />
      <Btn icon={<Icon name="goal" />} label="Solver" large onClick={() => analysis.openSolver()} />
    </Group>
  )
}
