/*
 * Checks the three-way merge of a custom show: one side swaps a for d, the other b for e.
 */
import { expect, test } from 'vitest'
import { showResult } from './showResult'

test('two who choose the slides of a custom show at once both keep theirs', () => {
  const show = (name: string, slides: string) => ({ id: 's', name, slides: slides.split(' ') })
  const seen = show('Short', 'a b c')
  expect(showResult(seen, show('Short', 'b c d'), show('Brief', 'a c e'))).toEqual(show('Brief', 'c d e'))
})
