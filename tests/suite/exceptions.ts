// What the walk through every control lets pass, and why.

import type { AppKind } from '../../src/common/apps'

/** Presses that rightly leave everything as it is. */
export const QUIET: readonly { app?: AppKind; control: RegExp; why: string }[] = [
  { control: / > Undo > (Undo|Redo)$/, why: 'the walk itself undoes, so there may be no step left for them' },
  { control: /(Drop Cap > None|Slide Size > Widescreen.*)$/, why: 'in force, and the other choices are dialogs' },
]

/** Arabic that belongs on an English screen: by the elements it stands in, or by its words. */
export const ARABIC_BY_RIGHT: readonly { inside?: string; text?: RegExp; why: string }[] = [
  {
    inside: '.doc-content :not([data-ui], [data-ui] *), .pw-words, .pw-words *',
    why: 'what a command writes into a text (a cover, a header, a quick table) is the user’s from then on, and starts in Arabic',
  },
  { text: /\d+ \S+ 20\d\d$/, why: 'a date as it would be written into an Arabic text' },
  { text: /(^|، )صفحة 1( من 1)?$/, why: 'a ready-made header, shown as it would be printed' },
  { text: /^(Watermark )?(سري|لا تنسخ|مسودة|نموذج|عاجل)( \w+)?$/, why: 'ready watermarks come in both languages' },
  { inside: '.language-switch, .language-switch *', why: 'each language is offered in its own words' },
]
