// Things of a page opened by the keyboard.

import type { MouseEvent } from 'react'

/** The pointer has its own way; a click without one comes from the keyboard. */
export function openByKey(event: MouseEvent<HTMLElement>, open: () => void): void {
  event.stopPropagation()
  if (event.detail === 0) open()
}
