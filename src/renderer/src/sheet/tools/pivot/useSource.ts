// The source that a dialog previews.

import { useMemo } from 'react'
import { useController, useWatch } from '../../commands'
import type { Sheet } from '../../model/workbook'
import { pivotSource, SourceReader } from '../../pivot'

/** Null while the text names no cells. What was read of it is kept until the text or the workbook changes. */
export function useSource(here: Sheet, text: string): SourceReader | null {
  const { book, calc } = useController()
  const version = useWatch(ctl => ctl.version)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the version stands for the cells
  return useMemo(() => {
    const source = pivotSource(book, here, text)
    return source && new SourceReader(source, calc)
  }, [book, calc, here, text, version])
}
