// The chart that a dialog is at work on.

import { shiftChart } from '../../model/positions'
import type { ChartDef } from '../../model/records'
import { useFollowedDraft } from '../picking'

export function useChartDraft(start: ChartDef) {
  const { draft: def, setDraft: setDef, seen } = useFollowedDraft(() => start, shiftChart)
  return { def, setDef, seen }
}
