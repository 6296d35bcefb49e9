import { expect, test } from 'vitest'
import type { DeckData } from '../../model'
import { keptHereAlone } from './saving'

const EQUATION = 'المعادلات (تُحفظ صورًا)'
const SMARTART = 'رسوم SmartArt (تُحفظ صورًا)'
const drawings = (...kinds: string[]) => ({
  slides: [{ els: kinds.map(kind => ({ kind: 'image', drawing: JSON.stringify({ kind }) })) }],
})

test.each<[string, object, boolean, string[]]>([
  ['a chart', drawings('chart'), false, []],
  ['an equation and a diagram', drawings('equation', 'smartart'), false, [EQUATION, SMARTART]],
  ['an equation in an opened file, and its own diagram', drawings('equation', 'smartart'), true, [EQUATION]],
  ['a comment', { slides: [{ els: [], comments: [{}] }] }, true, ['التعليقات']],
])('what a PPTX does not keep of %s', (_name, deck, isOriginal, expected) => {
  expect(keptHereAlone(deck as unknown as DeckData, isOriginal)).toEqual(expected)
})
