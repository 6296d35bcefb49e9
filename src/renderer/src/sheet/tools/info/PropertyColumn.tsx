// The Info page's column of properties.

import { type ReactNode, useEffect, useRef, useState } from 'react'
import * as Y from 'yjs'
import { bridge } from '../../../../../bridge'
import { tr, trAs, uiLocale } from '../../../i18n'
import { loggedChanges } from '../../changeLog'
import { useController, useWatch } from '../../commands'
import { oneLine } from '../parts'
import { changeDocProps, FIELDS, type FieldName, formatSize } from './properties'

/**
 * Lists a workbook's properties, dates and people, and lets its text fields be edited in place.
 * Values come from the stored record, the change log and the document's entry in the store; an
 * edit goes through `changeDocProps`, and the watched record then brings the new value back.
 * `Field` swaps a button for an input while it is edited, and each way out of the input ends in
 * its blur handler.
 */
const FIRST: readonly FieldName[] = ['title', 'tags', 'category']
const MORE: readonly FieldName[] = ['subject', 'comments', 'status', 'company', 'manager']

const dates = new Intl.DateTimeFormat(uiLocale, { dateStyle: 'short', timeStyle: 'short' })
/**
 * Undefined and NaN give the substitute text. Zero counts as a real time and would be shown as a
 * date in 1970.
 */
const dateText = (time: number | undefined, otherwise: string) =>
  Number.isFinite(time) ? dates.format(time) : otherwise

/** Of the linked file, or else of the workbook itself. */
function useSize(path: string | null): string {
  const { book } = useController()
  const [size, setSize] = useState('')
  // Runs on opening and when the workbook or the path changes, not at each edit, so the size is
  // that of the moment of measuring.
  useEffect(() => {
    const measure = async () => {
      // Without a path, a bridge or a result this stays empty, and the length of the encoded Yjs
      // document is shown instead.
      const file = path ? await bridge?.files.info(path) : null
      // The page is drawn first: a large workbook takes a moment.
      await new Promise(resolve => setTimeout(resolve))
      setSize(formatSize(file?.size ?? Y.encodeStateAsUpdate(book.ydoc).length))
    }
    measure().catch(error => console.error('[info]', error))
  }, [book, path])
  return size
}

export function PropertyColumn({ path }: { path: string | null }) {
  const { screen, changedAt } = useController()
  const props = useWatch(({ book }) => book.prop('docProps'))
  // The author of the newest logged change. When that is missing or empty, the stored `lastBy` is
  // shown, and failing that the name of the current user.
  const lastAuthor = useWatch(({ book }) => loggedChanges(book).at(-1)?.author)
  const [showsAll, setShowsAll] = useState(false)
  const size = useSize(path)
  // May be missing, hence the optional reads below. For the last change the later of the store's
  // time and `changedAt` counts; if both are 0, `|| undefined` turns that into a dash.
  const entry = screen.store.get(screen.docId)
  return (
    <aside className="info-properties">
      <h2>{tr('الخصائص')}</h2>
      <Line label={trAs('الحجم', 'Size')}>
        <bdi dir="ltr">{size}</bdi>
      </Line>
      {(showsAll ? [...FIRST, ...MORE] : FIRST).map(name => (
        <Field key={name} name={name} value={props?.[name]} />
      ))}
      <h2>{tr('التواريخ المرتبطة')}</h2>
      <Line label={trAs('آخر تعديل', 'Last Modified')}>
        {dateText(Math.max(entry?.updatedAt ?? 0, changedAt) || undefined, '—')}
      </Line>
      <Line label={tr('تاريخ الإنشاء')}>{dateText(entry?.createdAt, '—')}</Line>
      <Line label={tr('آخر طباعة')}>{dateText(props?.lastPrinted, tr('أبدًا'))}</Line>
      <h2>{tr('الأشخاص المرتبطون')}</h2>
      <Field name="author" value={props?.author} />
      <Line label={tr('آخر تعديل بواسطة')}>
        <bdi dir="auto">{lastAuthor || props?.lastBy || screen.session.user.name}</bdi>
      </Line>
      {path && (
        <>
          <h2>{tr('المستندات المرتبطة')}</h2>
          <button type="button" className="link-btn" onClick={() => void bridge?.files.show(path)}>
            {tr('فتح موقع الملف')}
          </button>
        </>
      )}
      <button
        type="button"
        className="link-btn info-more"
        aria-expanded={showsAll}
        onClick={() => setShowsAll(!showsAll)}
      >
        {tr(showsAll ? 'إظهار خصائص أقل' : 'إظهار كل الخصائص')}
      </button>
    </aside>
  )
}

function Line({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="info-line">
      <span>{label}</span>
      <div>{children}</div>
    </div>
  )
}

function Field({ name, value = '' }: { name: FieldName; value: string | undefined }) {
  const { book } = useController()
  const { label, en, invitation } = FIELDS[name]
  const [isEdited, setEdited] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  // The input holds one line, so editing starts from this form while the button shows the full
  // value.
  const shown = oneLine(value)
  const end = (text: string) => {
    setEdited(false)
    // Compared with the text the input began with, not with `value`, so just leaving the field
    // does not replace a text of several lines. An emptied input sends '', which removes the
    // field.
    if (text.trim() !== shown) changeDocProps(book, { [name]: text.trim() })
  }
  return (
    <Line label={trAs(label, en)}>
      {isEdited ? (
        <input
          ref={input => input?.focus()}
          dir="auto"
          aria-label={trAs(label, en)}
          defaultValue={shown}
          onBlur={event => end(event.target.value)}
          onKeyDown={event => {
            // Keeps typing from the key handlers of the elements around the field. Listeners that
            // capture on the window have already run by now.
            event.stopPropagation()
            // Enter and Escape also serve to accept or drop a candidate while text is being
            // composed; then they must not end the edit.
            if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return
            event.preventDefault()
            // With the first text back in place, the blur below finds no difference and writes
            // nothing.
            if (event.key === 'Escape') event.currentTarget.value = shown
            // Saving happens in `onBlur` alone, so Enter needs no call to `end` of its own.
            event.currentTarget.blur()
            // The button is not there until React has drawn the field again, so the focus waits
            // for the next frame.
            requestAnimationFrame(() => button.current?.focus())
          }}
        />
      ) : (
        <button ref={button} type="button" className="info-value" onClick={() => setEdited(true)}>
          {value ? <bdi dir="auto">{value}</bdi> : <i>{tr(invitation)}</i>}
        </button>
      )}
    </Line>
  )
}
