// The script editor: one script's name and code, and what its last run gave.

import { type KeyboardEvent, useEffect, useState } from 'react'
import { tr, trAs } from '../../../i18n'
import { chordsOf } from '../../../lib/chords'
import { useDraft } from '../../../lib/drafts'
import { Icon, IconButton, stop } from '../../../ui'
import { type HostedProps, type SidePane, useController } from '../../commands'
import { prepareScripts, type ScriptResult } from '../../scripts'
import { CodeBox } from './CodeBox'
import { deleteEdited, draftOf, type EditedScript, saveEdited } from './editing'
import { RunOutput } from './RunOutput'
import { runCode } from './running'

/**
 * Edits one script, keeps unsaved typing as a draft, and runs the code as it stands, saved or not.
 * opened is the script as the pane received or last saved it, and kept is the stored text of the
 * draft. What is shown is derived from both: the draft if it can be read, otherwise opened. Typing
 * therefore writes to kept alone, and a save empties kept and moves opened forward.
 */
export const SCRIPT_EDITOR: SidePane<EditedScript> = { slot: 'side', View: ScriptEditor }

const named = (label: string) => ({ name: tr(label), title: tr(label) })

/**
 * This must stay a function declaration: SCRIPT_EDITOR above names it before this point, which
 * works only because declarations are hoisted.
 */
function ScriptEditor({ args, onClose }: HostedProps<EditedScript>) {
  const ctl = useController()
  const [opened, setOpened] = useState(args)
  // The draft is filed under the saved name where there is one, so typing a new name does not lose
  // it.
  const [kept, keep] = useDraft(`script:${opened.saved?.name ?? opened.name}`)
  const draft = draftOf(kept) ?? opened
  const [result, setResult] = useState<ScriptResult | 'busy' | null>(null)
  const isBusy = result === 'busy'
  // The name is compared trimmed, as it is saved: "Sum " still counts as saved under "Sum". For a
  // script never saved the first comparison is false, so draft.saved.name is not reached.
  const isSaved = draft.saved?.code === draft.code && draft.saved.name === draft.name.trim()
  useEffect(prepareScripts, [])

  async function run() {
    // The button is disabled during a run, but Ctrl+Enter comes here without it.
    if (isBusy) return
    setResult('busy')
    setResult(await runCode(ctl, draft.code))
  }
  const change = (fields: Partial<EditedScript>) => {
    const next = { ...draft, ...fields }
    const isChanged = next.code !== opened.code || next.name !== opened.name
    // Typing back to exactly what was opened empties the draft, so no leftover is restored next
    // time.
    keep(isChanged ? JSON.stringify(next) : '')
  }
  const save = () => {
    const next = saveEdited(ctl, draft)
    // saveEdited gives back the very same object when it saved nothing, so identity is the test.
    // The draft then stays as typed.
    if (next === draft) return
    // Comes before setOpened: keep still belongs to the former name here, and the new name would
    // move it to another key.
    keep('')
    setOpened(next)
  }
  const copy = () => navigator.clipboard.writeText(draft.code).catch(() => ctl.toast('تعذّر النسخ'))
  const remove = async () => {
    // A script that was never saved also gets here after a yes; then just its draft is discarded.
    if (!(await deleteEdited(ctl, draft))) return
    keep('')
    onClose()
  }

  function onKeyDown(event: KeyboardEvent) {
    const chords = chordsOf(event.nativeEvent)
    // Ctrl+S works even with an empty name, when the button is disabled; saveEdited then returns
    // the draft unchanged.
    const act = chords.includes('Ctrl+Enter') ? run : chords.includes('Ctrl+S') && save
    if (!act) return
    event.preventDefault()
    // Keeps key handlers further out from acting on the same chord.
    event.stopPropagation()
    act()
  }

  return (
    <aside
      className="side-pane script-editor"
      aria-label={tr('محرر التعليمات البرمجية')}
      onKeyDown={onKeyDown}
    >
      <header className="pane-head">
        <Icon name="code" size={18} />
        <input
          dir="auto"
          spellCheck={false}
          aria-label={tr('اسم السكربت')}
          value={draft.name}
          onChange={({ target }) => change({ name: target.value })}
        />
        <IconButton icon="close" {...named('إغلاق')} onClick={onClose} />
      </header>
      <div className="script-tools">
        <button type="button" className="btn primary" disabled={isBusy} onMouseDown={stop} onClick={run}>
          <Icon name={isBusy ? 'refresh' : 'play'} size={16} className={isBusy ? 'turning' : undefined} />
          {trAs('تشغيل', 'Run')}
        </button>
        <button type="button" className="btn" disabled={!draft.name.trim()} onMouseDown={stop} onClick={save}>
          <Icon name="save" size={16} />
          {tr(isSaved ? 'محفوظ' : 'حفظ السكربت')}
        </button>
        <IconButton icon="copy" {...named('نسخ')} onClick={copy} />
        <IconButton icon="trash" {...named('حذف')} disabled={!draft.saved && !kept} onClick={remove} />
      </div>
      <CodeBox code={draft.code} onChange={code => change({ code })} />
      <div className="script-output" dir="ltr" translate="no">
        {!result && (
          <p className="hint" dir="auto">
            {tr('النتائج تظهر هنا. اضغط «تشغيل» (Ctrl+Enter).')}
          </p>
        )}
        {result && !isBusy && <RunOutput result={result} />}
      </div>
    </aside>
  )
}
