// What the walk through every control lets pass, and why.

import type { AppKind } from '../../src/common/apps'

/** Presses that rightly leave everything as it is. */
export const QUIET: readonly { app?: AppKind; control: RegExp; why: string }[] = [
  { control: / > Undo > (Undo|Redo)$/, why: 'the walk itself undoes, so there may be no step left for them' },
  {
    control: /(Drop Cap > None|Slide Size > Widescreen.*)$/,
    why: 'in force, and the other choices are dialogs',
  },
  { app: 'word', control: /Change Provider > |All reviewers$/, why: 'in force, and the only choice' },
  {
    app: 'word',
    control: /> Editing: change|All Markup > All Markup$/,
    why: 'in force, and the menu is named after it',
  },
  { app: 'word', control: /> Inside( \w+)? Borders?$/, why: 'one cell has no inside' },
  { app: 'sheet', control: /Arrange > (Bring Forward|Send Backward)$/, why: 'the only object of its sheet' },
  { app: 'sheet', control: /Calculate (Now|Sheet)$/, why: 'calculation is automatic, so all is up to date' },
  { app: 'word', control: /Outline Tools > Expand$/, why: 'an outline opens expanded' },
  { control: /Zoom > (Fit to Window|100%)$/, why: 'the zoom that a document opens with' },
  {
    control: /^View > Window > (Arrange|Cascade|Switch|View Side|Synchronous|Reset|Show)/,
    why: 'they act on the desktop and on other windows, which the walk closes',
  },
]

/** Arabic that belongs on an English screen: by the elements it stands in, or by its words. */
export const ARABIC_BY_RIGHT: readonly { inside?: string; text?: RegExp; why: string }[] = [
  {
    inside: '.doc-content :not([data-ui], [data-ui] *), .pw-words, .pw-words *',
    why: 'what a command writes into a text (a cover, a header, a quick table) is the user’s from then on, and starts in Arabic',
  },
  { text: /\d+ \S+ 20\d\d$/, why: 'a date as it would be written into an Arabic text' },
  { text: /(^|[،,] )صفحة 1( من 1)?$/, why: 'a ready-made header, shown as it would be printed' },
  {
    text: /^(Watermark )?(سري|لا تنسخ|مسودة|نموذج|عاجل)( \w+)?$/,
    why: 'ready watermarks come in both languages',
  },
  { inside: '.language-switch, .language-switch *', why: 'each language is offered in its own words' },
  {
    text: /^(Sort by )?(الاسم|الشركة|العنوان|المدينة)$/,
    why: 'the columns of a new list of recipients are stored under these names',
  },
]

/** Errors on the console that are no fault of a press. */
export const HARMLESS_LOGS: readonly { text: RegExp; why: string }[] = [
  { text: /^Failed to load resource/, why: 'there may be no internet: the program then says so itself' },
  { text: /Browser\.[gs]etWindowBounds/, why: 'the walk closed a window while it was being arranged' },
]
