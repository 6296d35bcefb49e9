// A formula for reading, inside an element that runs left to right.

import type { ReactNode } from 'react'

const ARABIC_WORDS = /(\p{Script=Arabic}[\p{L}\p{M}\p{N}_]*(?: +\p{Script=Arabic}[\p{L}\p{M}\p{N}_]*)*)/u

/** Arabic names and texts each stand by themselves: two of them would change places around an operator. */
export const formulaText = (text: string): ReactNode[] =>
  // biome-ignore lint/suspicious/noArrayIndexKey: the pieces hold no state
  text.split(ARABIC_WORDS).map((piece, i) => (i % 2 ? <bdi key={i}>{piece}</bdi> : piece))
