// Who is to sign on a signature line.

import type { SignatureSpec } from '../drawing'
import { Modal } from '../ui'
import { type DrawingDialogProps, Preview, submitWord, TextField, useDraft } from './fields'

/**
 * Edits the name, job title and email of the person who is to sign, in a draft that the preview
 * follows. Nothing reaches the caller before submitting, and none of the fields is required here.
 */
export function SignatureDialog({ spec, isChange, onDone, onClose }: DrawingDialogProps<SignatureSpec>) {
  const [line, change] = useDraft(spec)
  return (
    <Modal title="سطر توقيع" submit={submitWord(isChange)} onSubmit={() => onDone(line)} onClose={onClose}>
      <TextField autoFocus label="اسم الموقّع" value={line.name} onChange={name => change({ name })} />
      <TextField label="المسمى الوظيفي" value={line.title} onChange={title => change({ title })} />
      <TextField
        dir="ltr"
        label="البريد الإلكتروني"
        value={line.email}
        onChange={email => change({ email })}
      />
      <Preview spec={line} />
    </Modal>
  )
}
