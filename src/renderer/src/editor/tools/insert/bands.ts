// The menus of the header, the footer and the page numbers.

import { english, tr } from '../../../i18n'
import { type DialogField, type MenuRow, untouched } from '../../../ui'
import type { EditorContext } from '../../actions'
import type { BandKind, DocLayout } from '../../pageLayout'
import { numberSlot } from '../../pageLayout/model/bands'
import { turnedSide } from '../../pageLayout/model/bandWords'
import { letterhead } from '../../pageLayout/model/letterhead'
import { cleanPartWords, textsOfPart } from '../../pageLayout/model/partWords'
import { mainSide } from '../../references/model/ownWords'
import { asOneStep } from '../../undo/steps'

/**
 * Makes the menus and forms for headers, footers and page numbers and turns each choice into a
 * change of the layout. Presets, removals and number places are written straight away, while the
 * forms first wait for an answer and write nothing if there is none. All of them end in write,
 * which makes the change one step for undo. A click in the page comes in through openBand, which
 * picks the form for the words of the band it hit.
 */
const WORDS = {
  header: { edit: 'تعديل الرأس…', title: 'تعديل الرأس', line: 'خط تحت الرأس', remove: 'إزالة الرأس' },
  footer: { edit: 'تعديل التذييل…', title: 'تعديل التذييل', line: 'خط فوق التذييل', remove: 'إزالة التذييل' },
}

/**
 * What a band leaves out counts as empty text or no line, by the defaults of bandSettings.
 */
interface Band {
  right?: string
  center?: string
  left?: string
  line?: boolean
}

/**
 * The prompt is stored as the band's text, and openBand knows it again by comparing with this same
 * string.
 */
const HERE = tr('اكتب هنا')
/** Where a line begins. */
const [START, END] = english ? (['left', 'right'] as const) : (['right', 'left'] as const)

/**
 * The last preset names its sides by START and END, so the title stands on the right in Arabic and
 * on the left in English.
 */
const PRESETS: (Band & { label: string })[] = [
  { label: 'فارغ', center: HERE },
  { label: 'ثلاثة أعمدة', right: HERE, center: HERE, left: HERE },
  { label: 'عنوان المستند', center: '{title}', line: true },
  { label: 'العنوان والتاريخ', [START]: '{title}', [END]: '{date}', line: true },
]

/**
 * For "header" the keys are headerRight, header, headerLeft and headerLine. All four are always
 * set, so a new preset leaves nothing of the old one, and an empty band clears everything.
 */
const bandSettings = (kind: BandKind, { right = '', center = '', left = '', line = false }: Band) => ({
  [`${kind}Right`]: right,
  [kind]: center,
  [`${kind}Left`]: left,
  [`${kind}Line`]: line,
})

/**
 * The values a form showed when it opened go along as seen, next to those it now asks for.
 */
const write = (
  { editor, actions }: EditorContext,
  settings: Partial<DocLayout>,
  seen?: Partial<DocLayout>,
): void => asOneStep(editor, () => actions.setLayout(settings, seen))

/**
 * Forms answer with strings, so the choice travels as "yes" or "no" and is compared with "yes"
 * when read.
 */
const yesOrNo = (chosen: boolean, no: string, yes: string) => ({
  value: chosen ? 'yes' : 'no',
  options: [
    { value: 'no', label: no },
    { value: 'yes', label: yes },
  ],
})

/** The same choice for header, footer and page number, so it stands in the forms of all. */
function firstPageField(layout: DocLayout): DialogField {
  // Asked as if the first page already differed, so the label tells what choosing it would bring,
  // whatever is set now.
  const isOwn = letterhead()?.hasOwnFirst({ ...layout, firstPageDifferent: true })
  const different = isOwn ? 'رأس وتذييل خاصان بها' : 'بدون رأس وتذييل'
  return {
    name: 'first',
    label: 'الصفحة الأولى',
    ...yesOrNo(layout.firstPageDifferent, 'مثل باقي الصفحات', different),
  }
}

const PLACES = [
  ['right', 'يمين'],
  ['center', 'وسط'],
  ['left', 'يسار'],
] as const

/** A text of an opened file's header may have several lines there: each is a field of its own. */
function textFields(place: string, label: string, text: string): DialogField[] {
  // "A\nB" at "left" becomes the fields left0 and left1; a text of one line is left0 alone. The
  // names must differ among all places, since the answer is read by them.
  const lines = text.split('\n')
  if (lines.length === 1) return [{ name: `${place}0`, label, value: text }]
  return lines.map((value, i) => ({ name: `${place}${i}`, label: `${tr(label)} ${i + 1}`, own: true, value }))
}

/**
 * Shows the three texts, the line and the first page in one form, then joins the lines again and
 * writes the band. The layout is the one from before the form opened.
 */
async function headerFooterDialog(context: EditorContext, kind: BandKind): Promise<void> {
  const { layout, dialogs } = context.actions
  const texts = { right: layout[`${kind}Right`], center: layout[kind], left: layout[`${kind}Left`] }
  const places = PLACES.map(([place, label]) => textFields(place, label, texts[place]))
  const fields = [
    ...places.flat(),
    { name: 'line', label: WORDS[kind].line, ...yesOrNo(layout[`${kind}Line`], 'بلا خط', 'مع خط') },
    firstPageField(layout),
  ]
  const answer = await dialogs.form(WORDS[kind].title, fields, 'حفظ')
  if (!answer) return
  // Serves both the answer and the untouched fields, so the two are trimmed and joined alike and
  // differ only where something was typed.
  const read = (typed: Record<string, string>) => {
    // The names are taken in the order of PLACES, so a change of order there must be made here,
    // too.
    const [right, center, left] = places.map(own => {
      const lines = own.map(({ name }) => typed[name].trim())
      // Blank lines between or after others stay, so each text keeps its line; if all are blank
      // the result is empty rather than a row of line breaks.
      return lines.some(Boolean) ? lines.join('\n') : ''
    })
    return { right, center, left, line: typed.line === 'yes' }
  }
  const settingsOf = (typed: Record<string, string>) => ({
    ...bandSettings(kind, read(typed)),
    firstPageDifferent: typed.first === 'yes',
  })
  const { right, center, left } = read(answer)
  // A translated text takes the words of its page number along.
  const side = turnedSide(Object.values(texts).join(' '), [right, center, left].join(' '))
  // The words change only if the text turned to the other direction, this band holds the page
  // number and there was text before. Otherwise nothing is spread into the settings.
  const isTranslated = side && numberSlot(layout, kind) && Object.values(texts).some(Boolean)
  const words = isTranslated && ({ pageNumberWords: side === 'ltr' ? 'en' : 'ar' } as const)
  write(context, { ...settingsOf(answer), ...words }, settingsOf(untouched(fields)))
}

/** A header or footer that an opened file has for some pages alone: each of its texts is a field. */
async function ownWordsDialog(
  context: EditorContext,
  kind: BandKind,
  part: string,
  texts: readonly string[],
): Promise<void> {
  const { layout, dialogs } = context.actions
  const all = cleanPartWords(layout.partWords) ?? []
  const own = textsOfPart(all, part, texts)
  const label = (i: number) => `${tr('نص')} ${i + 1}`
  const fields = own.map(({ id, now }, i) => ({ name: id, label: label(i), own: true, value: now }))
  const answer = await dialogs.form(WORDS[kind].title, fields, 'حفظ')
  if (!answer) return
  // The list is written as a whole, so the words of other parts have to be carried over.
  const others = all.filter(one => !own.some(({ id }) => id === one.id))
  // Only words that differ from the original are kept: if "A" was changed to "B", typing "A" again
  // removes the entry.
  const changed = own.flatMap(({ id, was }) => {
    const now = answer[id].trim()
    return now === was ? [] : [{ id, now }]
  })
  write(context, { partWords: [...others, ...changed] }, { partWords: all })
}

/** A click on a prompt, or two anywhere in a header or footer, open it: its words stand in a form, not on the page. */
export function openBand(context: EditorContext, { target, type }: MouseEvent): void {
  const band = target instanceof Element && target.closest<HTMLElement>('.pw-header, .pw-footer')
  // Clicks outside the bands and documents that can't be edited open nothing.
  if (!band || !context.editor.isEditable) return
  const isPrompt = target.closest('.pw-slot')?.textContent === HERE
  // A single click counts only on a prompt and any other event only beside one, so a double click
  // on a prompt does not ask for the form once more.
  if (type === 'click' ? !isPrompt : isPrompt) return
  const kind = band.matches('.pw-header') ? 'header' : 'footer'
  // Without a part, or where the letterhead has no texts for it, the general form opens.
  const { part = '' } = band.dataset
  const texts = letterhead()?.textsOf(kind, part)
  void (part && texts ? ownWordsDialog(context, kind, part, texts) : headerFooterDialog(context, kind))
}

function removeBand(context: EditorContext, kind: BandKind): void {
  const { removedBands = [] } = context.actions.layout
  // The set keeps a kind from being listed twice: removing the header when it is already there
  // leaves one entry.
  write(context, { ...bandSettings(kind, {}), removedBands: [...new Set([...removedBands, kind])] })
}

/**
 * Writes the preset over the band's four settings and notes the kind in newBands, again once at
 * most.
 */
function chooseBand(context: EditorContext, kind: BandKind, preset: Band): void {
  const { newBands = [] } = context.actions.layout
  write(context, { ...bandSettings(kind, preset), newBands: [...new Set([...newBands, kind])] })
}

export const bandMenu = (context: EditorContext, kind: BandKind): MenuRow[] => [
  { label: WORDS[kind].edit, run: () => headerFooterDialog(context, kind) },
  'line',
  ...PRESETS.map(preset => ({ label: preset.label, run: () => chooseBand(context, kind, preset) })),
  'line',
  { label: WORDS[kind].remove, run: () => removeBand(context, kind) },
]

/**
 * Label, edge of the page and alignment, in the order in which pageNumberMenu takes them apart.
 */
const NUMBER_PLACES = [
  ['أسفل الصفحة: وسط', 'bottom', 'center'],
  ['أسفل الصفحة: يمين', 'bottom', 'right'],
  ['أسفل الصفحة: يسار', 'bottom', 'left'],
  ['أعلى الصفحة: وسط', 'top', 'center'],
  ['أعلى الصفحة: يمين', 'top', 'right'],
  ['أعلى الصفحة: يسار', 'top', 'left'],
] as const

const NUMBER_FORMATS = [
  { value: 'decimal', label: '1، 2، 3', en: '1, 2, 3' },
  { value: 'arabic', label: '١، ٢، ٣', en: '١, ٢, ٣' },
  { value: 'roman', label: 'i، ii، iii', en: 'i, ii, iii' },
  { value: 'pageOfPages', label: 'صفحة 1 من 5' },
]

/**
 * Sets format, first number and first page together. Applying the form also turns the numbers on,
 * even if nothing in it was changed.
 */
async function pageNumberOptions(context: EditorContext): Promise<void> {
  const { layout, dialogs } = context.actions
  const answer = await dialogs.form(
    'تنسيق أرقام الصفحات',
    [
      {
        name: 'format',
        label: 'الشكل',
        en: 'Format',
        options: NUMBER_FORMATS,
        value: layout.pageNumberFormat,
      },
      { name: 'start', label: 'البدء من', type: 'number', value: String(layout.pageNumberStart) },
      firstPageField(layout),
    ],
    'تطبيق',
  )
  if (!answer) return
  const start = Number(answer.start)
  // A start of 2.6 becomes 3, while -1 or a text that is no number becomes 1.
  const changes = {
    firstPageDifferent: answer.first === 'yes',
    pageNumberStart: Number.isFinite(start) && start >= 0 ? Math.round(start) : 1,
  }
  // Whoever changes only these leaves the words of a received file, and whoever changes nothing wants those of the text.
  const isOther =
    changes.firstPageDifferent !== layout.firstPageDifferent ||
    changes.pageNumberStart !== layout.pageNumberStart
  // With only the start changed from 1 to 5, isOther is true and the format is the same, so the
  // words stay. With nothing changed, isOther is false and they are set by the direction of the
  // text.
  const isChosen = answer.format !== layout.pageNumberFormat || !isOther
  const made: Partial<DocLayout> = {
    ...changes,
    pageNumbers: true,
    pageNumberFormat: answer.format as DocLayout['pageNumberFormat'],
    ...(isChosen && { pageNumberWords: mainSide(context.editor.state.doc) === 'ltr' ? 'en' : 'ar' }),
  }
  write(context, made, layout)
}

/**
 * A place turns the numbers on but leaves their format and start alone. Removal only turns them
 * off, so the other settings are still there when a place is chosen again.
 */
export const pageNumberMenu = (context: EditorContext): MenuRow[] => [
  ...NUMBER_PLACES.map(([label, pageNumberPos, pageNumberAlign]) => ({
    label,
    run: () => write(context, { pageNumbers: true, pageNumberPos, pageNumberAlign }),
  })),
  'line',
  { label: 'تنسيق الأرقام…', run: () => pageNumberOptions(context) },
  { label: 'إزالة الأرقام', run: () => write(context, { pageNumbers: false }) },
]
