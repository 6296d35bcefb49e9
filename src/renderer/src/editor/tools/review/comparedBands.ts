// The text that compares two documents has no headers and footers: how these differ is told beside it.
import { literal } from '../../../../../common/literal'
import { DEFAULT_LAYOUT } from '../../pageLayout'
import { fieldPieces } from '../../pageLayout/model/bandFields'
import { type BandKind, bandTexts } from '../../pageLayout/model/bands'
import { cleanCarriedPages, heldBands, ownTexts, type PageKind } from '../../pageLayout/model/carried'
import { cleanPartWords, textsOfPart } from '../../pageLayout/model/partWords'
import type { Side } from './comparing'

/** Without the marks, lines and blanks that programs write otherwise. */
const evenText = (text: string): string =>
  text
    .replace(/[\u200e\u200f\u202a-\u202c]/g, '')
    .replace(/\s+/g, ' ')
    .trim()

/** Finds these texts where they are no part of a word or number. */
function wholeTexts(texts: readonly string[]): RegExp {
  const found = texts.map(evenText).filter(Boolean)
  const longestFirst = found.sort((a, b) => b.length - a.length).map(literal)
  return new RegExp(`(?<![\\p{L}\\p{N}])(${longestFirst.join('|') || '(?!)'})(?![\\p{L}\\p{N}])`, 'gu')
}

/** Without what changes by itself, as a date: a file says what its `fields` show. */
const wordsOf = (text: string, fields: RegExp): string =>
  evenText(
    fieldPieces(text)
      .map(piece => (piece.field ? ' ' : piece.text))
      .join(''),
  )
    .replace(fields, ' ')
    .split(' ')
    .filter(word => /[\p{L}\p{N}]/u.test(word))
    .join(' ')

/** What stands in them on any page. */
function textsIn({ layout: settings, carried }: Side, kind: BandKind, fields: RegExp): string[] {
  const layout = { ...DEFAULT_LAYOUT, ...settings }
  const texts = Object.values(bandTexts(layout, kind))
  const pages = cleanCarriedPages(carried)
  const held = pages && heldBands(pages, layout, kind)
  if (held) {
    const changed = cleanPartWords(layout.partWords) ?? []
    const parts = Object.values(pages.sections).flatMap(section => {
      const isShown = (page: PageKind) =>
        held.pages.includes(page) && { default: true, first: section.hasFirst, even: pages.hasEven }[page]
      return Object.entries(section[kind]).flatMap(([page, part]) =>
        isShown(page as PageKind) ? [part] : [],
      )
    })
    for (const part of new Set(parts))
      texts.push(...textsOfPart(changed, part, ownTexts(pages, kind, part) ?? []).map(({ now }) => now))
  }
  return texts.map(text => wordsOf(text, fields)).filter(Boolean)
}

/**
 * What the headers and footers of each side say that those of the other do not; null where they say the same, or one side can have
 * none. `fieldTexts` is what fields show in them.
 */
export function differingBands(
  first: Side,
  revised: Side,
  fieldTexts: readonly string[] = [],
): { was: string[]; now: string[] } | null {
  if (first.hasNoPages || revised.hasNoPages) return null
  const fields = wholeTexts(fieldTexts)
  const [was, now] = [first, revised].map(side =>
    (['header', 'footer'] as const).flatMap(kind =>
      textsIn(side, kind, fields).map(text => ({ kind, text })),
    ),
  )
  const only = (own: typeof was, others: typeof was) => [
    ...new Set(
      own
        .filter(({ kind, text }) => !others.some(other => other.kind === kind && other.text === text))
        .map(({ text }) => text),
    ),
  ]
  const differing = { was: only(was, now), now: only(now, was) }
  return differing.was.length || differing.now.length ? differing : null
}
