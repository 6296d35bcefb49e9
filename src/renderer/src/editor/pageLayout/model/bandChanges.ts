// What was set in an opened file's own header or footer: each setting changes there what it names, and all else stays as it
// came. Only another one that is chosen for it, or its removal, takes its place.

import { type BandNumber, type NumberChange, numberTexts } from './bandNumbers'
import type { BandKind } from './bands'
import {
  addedWords,
  type BandPlace,
  type BandWords,
  changedTexts,
  textsIn,
  withChangedWords,
} from './bandWords'
import type { DocLayout } from './settings'

/** What the document says of a header or footer. */
export interface BandSettings {
  texts: Record<BandPlace, string>
  /** Between it and the text of the page. */
  hasLine: boolean
  number: BandNumber | null
}

export const bandSettingsOf = (layout: DocLayout, kind: BandKind): BandSettings => {
  const hasNumber = layout.pageNumbers && layout.pageNumberPos === (kind === 'header' ? 'top' : 'bottom')
  const isOfPages = layout.pageNumberFormat === 'pageOfPages'
  return {
    texts: { left: layout[`${kind}Left`], center: layout[kind], right: layout[`${kind}Right`] },
    hasLine: layout[`${kind}Line`],
    number: hasNumber
      ? { place: layout.pageNumberAlign, words: isOfPages ? layout.pageNumberWords : null }
      : null,
  }
}

export interface BandChanges {
  texts: readonly BandWords[]
  number?: NumberChange
  hasLine?: boolean
}

const NO_CHANGES: BandChanges = { texts: [] }

export const hasChanges = (changes: BandChanges): boolean =>
  changes.texts.length > 0 || changes.number !== undefined || changes.hasLine !== undefined

/** `lines` are those of the file; null where they don't have the texts that were changed, or would show nothing any more. */
export function bandChanges(
  was: BandSettings,
  now: BandSettings,
  lines: () => readonly string[],
): BandChanges | null {
  const isSame = (name: keyof BandSettings) => JSON.stringify(was[name]) === JSON.stringify(now[name])
  if (isSame('texts') && isSame('number') && isSame('hasLine')) return NO_CHANGES
  const changes: BandChanges = {
    texts: isSame('texts') ? [] : changedTexts(was.texts, now.texts),
    ...(!isSame('number') && {
      number: {
        was: was.number,
        now: now.number,
        isAlone: !!now.number && now.texts[now.number.place] !== '',
      },
    }),
    ...(!isSame('hasLine') && { hasLine: now.hasLine }),
  }
  const there = lines()
  const words = there.some(isShown) && wordsFor(there, changes)
  if (!words) return null
  const left = withChangedWords(
    there.map(line => [line]),
    words,
  )
  return left.flat().some(isShown) || addedWords(words).length ? changes : null
}

const isShown = (line: string) => /[^\s\u200e\u200f]/.test(line)

/** What is written anew in these lines; null where they don't have the texts that were changed. */
export function wordsFor(lines: readonly string[], { texts, number }: BandChanges): BandWords[] | null {
  const numbers = number ? numberTexts(lines, number) : []
  const own = textsIn(lines, texts, numbers)
  return own && [...numbers, ...own]
}
