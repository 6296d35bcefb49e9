/*
 * Pins the colour seeThrough derives from an opaque one and its ground: #cccccc on white lies
 * 51/255 = 0.2 of the way to black, so black with alpha 33.
 */
import { expect, test } from 'vitest'
import { seeThrough } from './colors'

test.each([
  ['a grey on paper', '#cccccc', '#ffffff', '#00000033'],
  ['a light red on paper', 'rgb(255, 204, 204)', '#ffffff', '#ff000033'],
  ['a pale line on a dark slide', '#404040', 'rgb(0, 0, 0)', '#ffffff40'],
  ['black on paper', '#000000', '#ffffff', '#000000'],
  ['what lets through already', '#cc000040', '#ffffff', '#cc000040'],
])('%s hides no more than it has to', (_name, color, ground, expected) => {
  expect(seeThrough(color, ground)).toBe(expected)
})
