// The dialog that makes or changes one source.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { ChoiceBox, Modal, TextBox } from '../../../ui'
import {
  authorsText,
  type CitationSource,
  cleanSource,
  emptySource,
  FIELD_LABELS,
  makeTag,
  parseAuthors,
  SOURCE_TYPES,
} from '../../references'

/**
 * With `initial` the dialog changes a source, without it makes a new one. `taken` may include the
 * tag of `initial` itself. `onDone` gets `initial` back as `seen`, so that the caller can tell
 * what the user started from.
 */
interface SourceDialogProps {
  initial?: CitationSource
  taken: readonly string[]
  onDone: (source: CitationSource, seen?: CitationSource) => void
  onClose: () => void
}

const TYPES = SOURCE_TYPES.map(({ id, label }) => ({ value: id, label }))

export function SourceDialog({ initial, taken, onDone, onClose }: SourceDialogProps) {
  const [draft, setDraft] = useState(initial ?? emptySource('book'))
  // The text is kept as typed, apart from the draft. Were it parsed and written back at each key,
  // an unfinished "Smith," could change under the caret.
  const [typedAuthors, setTypedAuthors] = useState(authorsText(draft.authors))
  // Spreads the draft of this render, so a handler must put all it changes into one call: a second
  // call in the same handler would undo the first.
  const change = (patch: Partial<CitationSource>) => setDraft({ ...draft, ...patch })

  // Names that came from a file may hold a comma: they are read anew only when they were changed.
  const authors = typedAuthors === authorsText(draft.authors) ? draft.authors : parseAuthors(typedAuthors)
  // The source's own tag doesn't count as taken. With A and B taken and A being edited, only B is
  // left, so keeping A is no duplicate.
  const others = taken.filter(tag => tag !== initial?.tag)
  // A generated tag isn't written into the draft but shown as the placeholder. It thus keeps
  // following the authors and other fields until the user types one.
  const tag = draft.tag.trim() || makeTag({ ...draft, authors }, others)
  const source = cleanSource({ ...draft, authors, tag })
  const isDuplicate = !!source && others.includes(source.tag)
  // Decides only which fields are shown. Changing the type leaves the other values in the draft,
  // so they are there again on changing back. An unknown type gets the fields of the first one.
  const { fields } = SOURCE_TYPES.find(({ id }) => id === draft.type) ?? SOURCE_TYPES[0]

  return (
    <Modal
      wide
      title={initial ? 'تعديل المصدر' : 'إنشاء مصدر'}
      submit="موافق"
      disabled={!draft.title.trim() || isDuplicate || !source}
      onSubmit={() => source && onDone(source, initial)}
      onClose={onClose}
    >
      <div className="field-grid">
        <ChoiceBox
          label="نوع المصدر"
          options={TYPES}
          value={draft.type}
          onChange={type => change({ type })}
        />
        <TextBox
          label="المؤلفون (الاسم الأخير، الأول؛ ثم التالي)"
          value={typedAuthors}
          onChange={setTypedAuthors}
          autoFocus
        />
        {fields.map(field => (
          <TextBox
            key={field}
            label={FIELD_LABELS[field]}
            value={draft[field]}
            onChange={value => change({ [field]: value })}
          />
        ))}
        <TextBox
          label="الاسم المرجعي"
          placeholder={tag}
          value={draft.tag}
          onChange={tag => change({ tag })}
        />
      </div>
      {isDuplicate && (
        <p className="form-error" role="alert">
          {tr('هذا الاسم المرجعي مستخدم لمصدر آخر.')}
        </p>
      )}
    </Modal>
  )
}
