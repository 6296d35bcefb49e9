// @vitest-environment happy-dom

import { TextSelection } from '@tiptap/pm/state'
import { test } from 'vitest'
import { openEditor } from '../testing/clients'
import * as F from './zz_fuzz.test'

/**
 * Shortens a step for the log: an object with "bold":false and "pos":3 keeps just the pos.
 */
const short = (s: any) =>
  JSON.stringify(s)
    .replace(/"[a-zA-Z]+":(null|false),?/g, '')
    .replace(/"author":"A","date":"[^"]*"/g, '')
test('steps', () => {
  const e = openEditor((F as any).DOC)
  Object.assign(e.storage.trackChanges, { enabled: true, author: 'A' })
  const hook = (e as any).options
  e.on('transaction', ({ transaction }) => transaction.steps.forEach(s => console.log('  tracked', short(s))))
  // OPS holds a JSON array of the operations to replay, in order.
  const ops = JSON.parse(process.env.OPS!)
  ops.forEach((op: any, i: number) => {
    // Before the last operation, a second editor with tracking left off starts from the same
    // document and runs it too, so the log shows plain and tracked steps for comparison.
    if (i === ops.length - 1) {
      const plain = openEditor(e.getJSON() as any)
      plain.on('transaction', ({ transaction }) =>
        transaction.steps.forEach(s => console.log('  plain', short(s))),
      )
      ;(F as any).run(plain, op)
    }
    console.log(op.kind, op.a, op.b, JSON.stringify(e.state.doc.textBetween(op.a, op.b, '|')))
    ;(F as any).run(e, op)
  })
}, 100000)
