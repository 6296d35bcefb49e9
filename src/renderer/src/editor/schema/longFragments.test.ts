import { Fragment, type Node as PmNode } from '@tiptap/pm/model'
import { expect, test } from 'vitest'
import { documentSchema } from '.'

test('a position in a long text is found from wherever the last one was', () => {
  const schema = documentSchema()
  const blocks = Array.from({ length: 50 }, (_, i) =>
    schema.node('paragraph', null, i % 3 ? schema.text('x'.repeat(i)) : []),
  )
  const starts: number[] = []
  let size = 0
  for (const { nodeSize } of blocks) {
    starts.push(size)
    size += nodeSize
  }
  const doc: PmNode = schema.node('doc', null, Fragment.from(blocks))
  const all = Array.from({ length: size }, (_, pos) => pos)
  const asked = [...all, ...all.toReversed(), ...all.map(pos => (pos * 7919) % size)]
  expect(asked.map(pos => doc.resolve(pos).index(0))).toEqual(
    asked.map(pos => starts.findLastIndex(start => start <= pos)),
  )
})
