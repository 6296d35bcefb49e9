/*
 * Compares the .ttf files in the fonts folder with those `ownFonts` finds: one that its lists do
 * not name fails.
 */
import { readdirSync } from 'node:fs'
import { basename } from 'node:path'
import { expect, test } from 'vitest'
import { resource } from '../resources'
import { ownFonts } from './own'

test('every font that comes with the program can go along in a file', () => {
  const fonts = readdirSync(resource('fonts')).filter(name => name.endsWith('.ttf'))
  expect([...ownFonts().files.values()].map(file => basename(file)).sort()).toEqual(fonts.sort())
})
