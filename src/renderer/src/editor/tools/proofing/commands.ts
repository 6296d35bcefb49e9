// The commands of proofing that have keys.

import { flushSync } from 'react-dom'
import type { Command } from '../../actions'

export const CHECK_SPELLING: Command = {
  id: 'spelling',
  label: 'التدقيق الإملائي',
  icon: 'spelling',
  keys: ['F7'],
  everywhere: true,
  run: ({ actions }) => actions.openDialog('spelling'),
}

export const SHOW_THESAURUS: Command = {
  id: 'thesaurus',
  label: 'المرادفات',
  icon: 'thesaurus',
  keys: ['Shift+F7'],
  everywhere: true,
  run: ({ actions }) => {
    // An open pane belongs to the word that it was opened for.
    flushSync(actions.closePanel)
    actions.openPanel('thesaurus')
  },
}
