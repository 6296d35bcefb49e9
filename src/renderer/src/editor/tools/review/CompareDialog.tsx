// The dialog that compares or combines two documents.

import { useEffect, useState } from 'react'
import { bridge } from '../../../../../bridge'
import { isolate, tr, trWith } from '../../../i18n'
import { extensionOf } from '../../../lib/fileNames'
import { tellDamage } from '../../../lib/openedFile'
import { carriedIn } from '../../../office'
import { type Dialogs, Modal, TextBox } from '../../../ui'
import type { PaneProps } from '../../actions'
import { DEFAULT_LAYOUT } from '../../pageLayout'
import { readSources } from '../../references'
import { readThreads } from '../../review/threads'
import type { DocumentJson } from '../../schema'
import { differingBands } from './comparedBands'
import { comparedDocument, reviserOf, type Side, withPicturesOf } from './comparing'
import { MARKED } from './markupChoices'

/**
 * These extensions serve twice: the file dialog offers them, and a side read from such a file is
 * marked `hasNoPages`.
 */
const WITHOUT_PAGES = ['txt', 'html']
const COMPARE_FILES = [{ name: 'مستندات', extensions: ['docx', 'dodo', ...WITHOUT_PAGES] }]

const WORDS = {
  compare: {
    title: 'مقارنة المستندات',
    result: 'مقارنة: {0}',
    note: 'تُعامل التغييرات المتعقَّبة في الملفين كأنها مقبولة، وتظهر النتيجة مستندًا جديدًا فيه الفروق.',
  },
  combine: {
    title: 'دمج المستندات',
    result: 'دمج: {0}',
    note: 'تبقى التغييرات الموجودة في المستند الأصلي، وتضاف إليها فروق المستند الثاني.',
  },
}

/** The new document has the original's headers and footers, unmarked. */
async function tellBands({ info }: Dialogs, first: Side, revised: Side): Promise<void> {
  const { textsOfBandFields } = await import('../../formats/docx/bandFields')
  // Field texts are gathered from both sides, because `differingBands` compares the two with a
  // single list.
  const fields = [first, revised].flatMap(({ carried }) => textsOfBandFields(carried))
  const differing = differingBands(first, revised, fields)
  if (!differing) return
  // A side whose header and footer have no text gets a dash, so its line is not left empty. Each
  // text is isolated, so that its direction does not disturb the order of the line.
  const line = (side: string, texts: readonly string[]) =>
    `${tr(side)}: ${texts.map(isolate).join(' · ') || '—'}`
  const lines = [
    tr('لا يظهر هذا الفرق في المستند الجديد، ففيه رأس المستند الأصلي وتذييله.'),
    line('المستند الأصلي', differing.was),
    line('المستند المُراجَع', differing.now),
  ]
  await info('اختلف الرأس أو التذييل', lines.join('\n'))
}

/** Null when none was chosen, or it could not be read, which is told. */
async function chooseSide({ info }: Dialogs): Promise<Side | null> {
  // Declared outside the `try` so that the `catch` can tell how far it got. Still empty means that
  // opening itself failed, and the message then goes by the error; once a file was picked, the
  // message names it.
  let name = ''
  try {
    const file = await bridge?.openDataFile(COMPARE_FILES)
    if (!file) return null
    name = file.name
    const { parseDocument } = await import('../../formats/open')
    const { content, layout, comments, carried } = await parseDocument(name, file.data)
    // Told only after parsing succeeded, and awaited, so the user has heard of damage before the
    // side is taken into the dialog.
    await tellDamage(info, file)
    const hasNoPages = WITHOUT_PAGES.includes(extensionOf(name))
    return { name, content, layout, comments, carried, hasNoPages }
  } catch (error) {
    console.warn('[compare]', error)
    const unnamed = String(error).includes('too_large')
      ? 'الملف أكبر من أن يُفتح.'
      : 'لم نتمكن من قراءة الملف.'
    // Not awaited: the caller gets its null at once and can release the buttons while the message
    // is still open.
    void info('تعذّر فتح الملف', name ? trWith('لم نتمكن من قراءة "{0}".', isolate(name)) : unnamed)
    return null
  }
}

export function CompareDialog({ kind, editor, actions, onClose }: PaneProps & { kind: keyof typeof WORDS }) {
  const { title, layout, ydoc, reviewAuthor, dialogs } = actions
  const words = WORDS[kind]
  // Null means different things in the two states: here it stands for the open document, while for
  // `revised` it means that nothing was chosen yet, which keeps the dialog from being submitted.
  const [original, setOriginal] = useState<Side | null>(null)
  const [revised, setRevised] = useState<Side | null>(null)
  const [label, setLabel] = useState(reviewAuthor)
  const [isBusy, setBusy] = useState(false)
  // Starts loading the readers as soon as the dialog appears, ahead of the first file. `void`
  // matters: an effect may return only a cleanup function or nothing, not a promise.
  useEffect(() => void import('../../formats/readers').then(({ prepareReading }) => prepareReading()), [])

  const chooseRevised = (side: Side) => {
    setRevised(side)
    // The changes are hers who made them, unless another name was typed.
    if (label === reviewAuthor) setLabel(reviserOf(side.content) || reviewAuthor)
  }
  const submit = async () => {
    if (!revised) return
    // The open document is captured on submitting, not when the dialog opened, so it is compared
    // as it stands now. It is given the same shape as a side read from a file, with its sources
    // placed in the layout.
    const first = original ?? {
      name: title || tr('مستند'),
      content: editor.state.doc.toJSON() as DocumentJson,
      layout: { ...layout, importedSources: [...readSources(ydoc)] },
      comments: [...readThreads(ydoc).values()],
      carried: carriedIn(ydoc),
    }
    setBusy(true) // one press makes one document
    const { asReturned } = await import('../../formats/returned')
    // The defaults come first in the spread, so they fill only what the side's own layout lacks.
    const returned = await asReturned(first.content, { ...DEFAULT_LAYOUT, ...first.layout })
    // Three contents meet here: the original, the original as `asReturned` gives it, and the
    // revised one. The result replaces only the revised side's content; `first` goes into the
    // comparison as it was.
    const content = withPicturesOf(first.content, returned, revised.content)
    // A name of blanks only counts as none, and the current reviewer's name is used.
    const result = comparedDocument(kind, first, { ...revised, content }, label.trim() || reviewAuthor)
    onClose()
    // Awaited before the new document opens, so that the notice about headers and footers comes
    // first. It compares the sides as they were chosen.
    await tellBands(dialogs, first, revised)
    actions.setReview(MARKED)
    // Content and layout are separate arguments of `openNewDocument`; whatever else the result
    // holds travels in `more`. That is spread after `name`, so a name in it would win.
    const { content: text, layout: pages, ...more } = result
    actions.openNewDocument(words.result, text, pages, { name: first.name, ...more })
  }
  // Both choosers share the busy flag with the submit button, so two files cannot be read at once,
  // nor a comparison begun midway. Null, after a cancelled or failed choice, leaves the earlier
  // side in place.
  const chooser = (take: (side: Side) => void) => (
    <button
      type="button"
      className="btn"
      onClick={async () => {
        if (isBusy) return
        setBusy(true)
        const side = await chooseSide(dialogs)
        setBusy(false)
        if (side) take(side)
      }}
    >
      {tr('اختيار ملف…')}
    </button>
  )
  return (
    <Modal
      title={words.title}
      submit="موافق"
      disabled={!revised || isBusy}
      onSubmit={submit}
      onClose={onClose}
    >
      <section className="compare-side">
        <h3>{tr('المستند الأصلي')}</h3>
        <p translate="no">
          {original ? isolate(original.name) : trWith('هذا المستند ({0})', isolate(title || tr('بلا عنوان')))}
        </p>
        <button type="button" className="btn" disabled={!original} onClick={() => setOriginal(null)}>
          {tr('هذا المستند')}
        </button>
        {chooser(setOriginal)}
      </section>
      <section className="compare-side">
        <h3>{tr('المستند المُراجَع')}</h3>
        <p translate="no">{revised ? isolate(revised.name) : tr('لم يُختر بعد')}</p>
        {chooser(chooseRevised)}
      </section>
      <TextBox label="تسمية التغييرات باسم" value={label} onChange={setLabel} />
      <p className="hint">{tr(words.note)}</p>
    </Modal>
  )
}
