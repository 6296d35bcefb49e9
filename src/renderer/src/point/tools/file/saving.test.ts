/*
 * Checks which Arabic names `keptHereAlone` reports for a deck, given the ids that the opened file
 * already had. Each row builds a minimal deck, and the order of the expected names counts.
 */
import { expect, test } from 'vitest'
import type { DeckData } from '../../model'
import { keptHereAlone } from './saving'

const EQUATION = 'المعادلات (تُحفظ صورًا)'
const SMARTART = 'رسوم SmartArt (تُحفظ صورًا)'
/**
 * Each element's id is its kind, so a row's known ids can name an element directly.
 */
const drawings = (...kinds: string[]) => ({
  slides: [{ els: kinds.map(kind => ({ id: kind, kind: 'image', drawing: JSON.stringify({ kind }) })) }],
})

test.each<[string, object, string[], string[]]>([
  ['a chart', drawings('chart'), [], []],
  ['an equation and a diagram', drawings('equation', 'smartart'), [], [EQUATION, SMARTART]],
  ['a diagram that is new in an opened file', drawings('smartart'), ['title'], [SMARTART]],
  ['a diagram of the opened file', drawings('smartart'), ['smartart'], []],
  ['a comment', { slides: [{ els: [], comments: [{}] }] }, [], ['التعليقات']],
])('what a PPTX does not keep of %s', (_name, deck, known, expected) => {
  expect(keptHereAlone(deck as unknown as DeckData, new Set(known))).toEqual(expected)
})
