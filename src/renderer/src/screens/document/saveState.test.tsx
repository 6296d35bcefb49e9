/*
 * Renders the label once to static markup and checks its words for combinations of save state,
 * connection and place. Effects don't run there, so no timer plays a part.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import type { OpenState } from './openDocument'
import { SaveStateLabel } from './saveState'
import type { DocumentWords } from './words'

// An unreachable service outranks "saved" for an account, but a local document reads as saved
// either way.
test.each<[string, OpenState['saveState'], boolean | undefined, boolean, string]>([
  ['this computer alone, before its service is reached', 'offline', undefined, true, 'محفوظ على هذا الجهاز'],
  ['this computer alone, its service out of reach', 'offline', false, true, 'محفوظ على هذا الجهاز'],
  ['an account that may yet be reached', 'offline', undefined, false, 'جارٍ الاتصال…'],
  ['an account that the document is joining', 'offline', true, false, 'جارٍ الاتصال…'],
  ['an account out of reach', 'saved', false, false, 'غير متصل — محفوظ على هذا الجهاز'],
  ['an account that has everything', 'saved', true, false, 'محفوظ في حسابك'],
])('the save state of %s', (_name, saveState, online, isLocal, words) => {
  const state: OpenState = { phase: 'open', saveState, autoSave: true }
  const label = <SaveStateLabel {...{ state, online, isLocal }} file={null} words={{} as DocumentWords} />
  // The bare span tag matters: the title and data-longest attributes can hold the same words.
  expect(renderToStaticMarkup(label)).toContain(`<span>${words}</span>`)
})
