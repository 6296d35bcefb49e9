// An equation written in LaTeX, with sample formulas and ready pieces.

import { useEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { type EquationSpec, svgDataUrl } from '../drawing'
import { tr, trAs } from '../i18n'
import { FieldRow, Modal } from '../ui'
import { type DrawingDialogProps, submitWord } from './fields'
import { NEW_DRAWINGS } from './newDrawings'
import { useLoaded } from './useLoaded'

/**
 * Edits a formula's LaTeX source and shows it typeset while it is typed. The source is the state;
 * the typesetter, loaded on demand, turns it into an SVG or an error, and only a sound result can
 * be previewed or submitted. Sample buttons replace the whole source, while pieces are spliced in
 * at the field's selection. What is handed over holds the source together with the SVG and its
 * size.
 */
interface Formula {
  label: string
  en?: string
  latex: string
}

/**
 * Keeps backslashes as written, so commands need no doubling and the row break in the matrix stays
 * two characters.
 */
const tex = String.raw

const EQUATION_SAMPLES: Formula[] = [
  { label: 'مساحة الدائرة', latex: tex`A = \pi r^2` },
  { label: 'القانون العام', latex: NEW_DRAWINGS.equation.latex },
  { label: 'فيثاغورس', latex: 'a^2 + b^2 = c^2' },
  { label: 'ذات الحدين', latex: tex`(x + a)^n = \sum_{k=0}^{n} \binom{n}{k} x^k a^{n-k}` },
  { label: 'تكامل', latex: tex`\int_{a}^{b} f(x)\,dx` },
  { label: 'مصفوفة', latex: tex`\begin{pmatrix} a & b \\ c & d \end{pmatrix}` },
]

/**
 * From the sign on the button to its command name without the backslash, which is added where the
 * pieces are built.
 */
const SIGNS = {
  π: 'pi',
  θ: 'theta',
  α: 'alpha',
  β: 'beta',
  '∞': 'infty',
  '±': 'pm',
  '×': 'times',
  '÷': 'div',
  '≠': 'neq',
  '≤': 'leq',
  '≥': 'geq',
  '→': 'rightarrow',
}

/**
 * The labels are also the React keys, so they must differ within this list. In the last line the
 * doubled backslash is a single one in the result: π inserts \pi.
 */
const EQUATION_PIECES: Formula[] = [
  { label: 'كسر', en: 'Fraction', latex: tex`\frac{a}{b}` },
  { label: 'جذر', en: 'Root', latex: tex`\sqrt{x}` },
  { label: 'أس', en: 'Power', latex: 'x^{2}' },
  { label: 'دليل', en: 'Subscript', latex: 'x_{i}' },
  { label: 'مجموع', en: 'Sum', latex: tex`\sum_{i=1}^{n}` },
  { label: 'تكامل', latex: tex`\int_{a}^{b}` },
  ...Object.entries(SIGNS).map(([label, name]) => ({ label, latex: `\\${name}` })),
]

const loadTypesetter = () => import('../drawing/latex')

export function EquationDialog({ spec, isChange, onDone, onClose }: DrawingDialogProps<EquationSpec>) {
  const [latex, setLatex] = useState(spec.latex ?? '')
  const field = useRef<HTMLInputElement>(null)
  const typesetter = useLoaded(loadTypesetter)
  // Undefined until the typesetter has arrived; computed again when it does and at each change of
  // the source.
  const result = useMemo(() => typesetter.value?.latexToSvg(latex), [typesetter, latex])
  // Null while loading, after an error and for a blank source. The submit button, the preview and
  // apply all depend on it.
  const sound = result && !result.error && latex.trim() ? result : null

  // What is typed takes the place of the sample, or of the formula to be changed.
  useEffect(() => field.current?.select(), [])

  const insertPiece = (piece: string) => {
    const box = field.current!
    // An untouched sample is selected when the dialog opens, and a piece should replace it rather
    // than join it.
    const isSample = latex === NEW_DRAWINGS.equation.latex
    // A piece joins a formula that nobody has clicked in.
    const isWhole = !isSample && box.selectionStart === 0 && box.selectionEnd === latex.length
    // With "x+1" wholly selected both ends become 3, so \pi gives "x+1\pi". A partial selection is
    // replaced, and a bare caret inserts where it stands.
    const from = isWhole ? latex.length : (box.selectionStart ?? latex.length)
    const to = box.selectionEnd ?? latex.length
    // A letter right behind a command's name would become part of it.
    const gap = /[a-z]$/.test(piece) && /^[a-z]/i.test(latex.slice(to)) ? ' ' : ''
    // The input must hold the new text before the caret is set, or the position would be applied
    // to the old value.
    flushSync(() => setLatex(latex.slice(0, from) + piece + gap + latex.slice(to)))
    box.focus()
    // The caret lands behind the piece and before the added space, if there is one.
    box.setSelectionRange(from + piece.length, from + piece.length)
  }
  const apply = () => sound && onDone({ kind: 'equation', latex, svg: sound.svg, w: sound.w, h: sound.h })

  return (
    <Modal
      wide
      title="معادلة"
      submit={submitWord(isChange)}
      disabled={!sound}
      onSubmit={apply}
      onClose={onClose}
    >
      <div className="dialog-tools">
        {EQUATION_SAMPLES.map(({ label, latex }) => (
          <button key={label} type="button" className="btn" onClick={() => setLatex(latex)}>
            {tr(label)}
          </button>
        ))}
      </div>
      <div className="dialog-tools equation-pieces">
        {EQUATION_PIECES.map(({ label, en, latex }) => (
          <button
            key={label}
            type="button"
            className="btn"
            dir="ltr"
            title={latex}
            onClick={() => insertPiece(latex)}
          >
            <bdi>{trAs(label, en)}</bdi>
          </button>
        ))}
      </div>
      <FieldRow label="المعادلة بصيغة LaTeX">
        <input
          ref={field}
          className="equation-source"
          dir="ltr"
          autoFocus
          spellCheck={false}
          value={latex}
          onChange={event => setLatex(event.target.value)}
        />
      </FieldRow>
      {result?.error && (
        <p className="form-error" role="alert">
          {tr('في الصيغة خطأ:')} <bdi>{tr(result.error)}</bdi>
        </p>
      )}
      {typesetter.state === 'failed' && (
        <p className="form-error" role="alert">
          {tr('حدث خطأ غير متوقع. حاول مرة أخرى.')}
        </p>
      )}
      <div className="drawing-preview equation-preview" translate="no">
        {sound && <img src={svgDataUrl(sound.svg)} alt={latex} />}
      </div>
    </Modal>
  )
}
