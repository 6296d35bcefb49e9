// The host reads its dictionaries at the first question, which takes about a second: it is asked one ahead of F7.

import { bridge } from '../../../../../bridge'
import type { Slice } from '../../commands'

/** Until the deck has opened. */
const WAIT_MS = 1000

export const warmSpelling: Slice = () => {
  const ask = () => bridge?.spell.check(['a']).catch(error => console.error('[spelling]', error))
  const timer = setTimeout(ask, WAIT_MS)
  return { onClose: () => clearTimeout(timer) }
}
