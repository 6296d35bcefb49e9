import { expect, test } from 'vitest'
import { emptySource } from '../../references'
import { resolvedDoc } from '../../review/resolve'
import { comparedDocument, type Side } from './comparing'

const citing = (title: string): Side => ({
  name: title,
  content: {
    type: 'doc',
    content: [{ type: 'paragraph', content: [{ type: 'citation', attrs: { tag: 'A' } }] }],
  },
  layout: { importedSources: [{ ...emptySource(), tag: 'A', title }] },
})

test('one tag for two works: accepting cites the revised work, rejecting the original', () => {
  const { content, layout } = comparedDocument('compare', citing('old'), citing('new'), 'سامي')
  const cited = (accept: boolean) =>
    resolvedDoc(content, accept).content[0].content!.map(
      ({ attrs }) => layout.importedSources!.find(({ tag }) => tag === attrs!.tag)?.title,
    )
  expect([cited(false), cited(true)]).toEqual([['old'], ['new']])
})
