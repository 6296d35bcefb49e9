// @vitest-environment happy-dom

import { TextSelection } from '@tiptap/pm/state'
import { test } from 'vitest'
import { openEditor } from '../testing/clients'
import * as F from './zz_fuzz.test'

// Replays the operations in `OPS`, a JSON list of [kind, a, b], and prints the steps each causes.
// Without that variable parsing throws.
test('steps', () => {
  for (const [kind, a, b] of JSON.parse(process.env.OPS!)) {
    // A new editor for each, so no operation sees another's edits.
    const e = openEditor((F as any).DOC)
    e.on('transaction', ({ transaction }) =>
      transaction.steps.forEach(s =>
        console.log(
          kind,
          a,
          b,
          JSON.stringify(s)
            .slice(0, 1500)
            .replace(/"attrs":\{[^{}]*\},?/g, ''),
        ),
      ),
    )
    ;(F as any).run(e, { kind, a, b, text: '<0>' })
  }
}, 100000)
