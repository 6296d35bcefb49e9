// The text, style and font of a WordArt.

import { WORDART_STYLES, type WordArtSpec } from '../drawing'
import { ChoiceBox, Modal } from '../ui'
import { type DrawingDialogProps, Preview, submitWord, TextField, useDraft } from './fields'

/**
 * Edits the text, style and font of a WordArt in a draft that the preview follows, and hands the
 * draft over on submit. The fonts are a fixed list in which each name serves as both value and
 * label.
 */
const FONTS = [
  'Segoe UI',
  'Arial',
  'Tahoma',
  'Georgia',
  'Times New Roman',
  'Sakkal Majalla',
  'Traditional Arabic',
  'Arabic Typesetting',
  'Impact',
].map(name => ({ value: name, label: name }))

/**
 * A text that is missing or only spaces disables submitting; the text itself is handed over
 * untrimmed.
 */
export function WordArtDialog({ spec, isChange, onDone, onClose }: DrawingDialogProps<WordArtSpec>) {
  const [art, change] = useDraft(spec)
  const styles = WORDART_STYLES.map(({ id, label, en }) => ({ value: id, label, en }))
  return (
    <Modal
      submit={submitWord(isChange)}
      title="WordArt"
      disabled={!art.text?.trim()}
      onSubmit={() => onDone(art)}
      onClose={onClose}
    >
      <TextField autoFocus label="النص" value={art.text} onChange={text => change({ text })} />
      <ChoiceBox label="النمط" options={styles} value={art.style} onChange={style => change({ style })} />
      <ChoiceBox label="الخط" options={FONTS} value={art.font} onChange={font => change({ font })} />
      <Preview spec={art} />
    </Modal>
  )
}
