// The browser that prints unseen: it comes and goes, and must be there whenever it is asked.

import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { FONT_SETTINGS } from '../src/main/fonts/index'
import { HiddenBrowser } from '../src/shell/hidden'
import { findBrowser } from '../src/shell/places'
import { clearAway } from './clearAway'

test('a print that comes while it is ending does not spoil the later ones', async () => {
  // The profile is a new folder for this test. The browser has to quit before the folder is
  // cleared away.
  const profile = mkdtempSync(join(tmpdir(), 'quorvel-hidden-'))
  const setup = { program: findBrowser()!, profile, language: 'ar', hosts: {}, fonts: FONT_SETTINGS }
  const hidden = new HiddenBrowser(setup)
  onTestFinished(() => hidden.quit().then(() => clearAway(profile)))
  // The first four bytes are enough to tell a PDF.
  const print = async () => (await hidden.print('a', 100, 100)).toString('latin1', 0, 4)
  await print()
  // Not awaited on purpose: the next print has to arrive while the browser is still ending, and
  // the one after it shows that nothing stays broken.
  void hidden.quit()
  expect([await print(), await print()]).toEqual(['%PDF', '%PDF'])
})
