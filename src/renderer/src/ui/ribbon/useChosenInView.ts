// A row of the ribbon that scrolls, such as a rack of pens: what is chosen in it can be seen.

import { type RefObject, useLayoutEffect, useRef } from 'react'

export function useChosenInView(chosen: string | number | null): RefObject<HTMLDivElement | null> {
  const row = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the row follows what is chosen
  useLayoutEffect(() => {
    row.current?.querySelector('.rb.active')?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [chosen])
  return row
}
