// The workbook's scripts, the latest first, each to be opened or run.

import { useEffect } from 'react'
import { tr, trAs, whenOf } from '../../../i18n'
import { IconButton, PaneHead, stop } from '../../../ui'
import { type HostedProps, type SidePane, useController, useWatch } from '../../commands'
import { cleanScripts, prepareScripts } from '../../scripts'
import { runStored } from './running'

/**
 * Lists the scripts stored in the workbook and follows the stored property, so saving or deleting
 * one elsewhere redraws the list. A click on a row opens the script through the automate command,
 * while the play button beside it runs the stored script by name without opening the editor.
 */
export const SCRIPTS_LIST: SidePane = { slot: 'side', View: ScriptsList }

const TITLE = 'كل السكربتات'

/**
 * Named above before its declaration, so it has to remain a hoisted function.
 */
function ScriptsList({ onClose }: HostedProps<void>) {
  const ctl = useController()
  const stored = useWatch(({ book }) => book.prop('scripts'))
  // The stored property passes through cleanScripts before its fields are relied on. Times of 200,
  // 0 and 300 come out as 300, 200, 0, and a script with time 0 is listed without a date.
  // Object.values makes a new array, so sorting in place changes nothing stored.
  const scripts = Object.values(cleanScripts(stored)).sort((a, b) => b.at - a.at)
  const run = trAs('تشغيل', 'Run')
  useEffect(prepareScripts, [])
  return (
    <aside className="side-pane" aria-label={tr(TITLE)}>
      <PaneHead icon="code" title={TITLE} onClose={onClose} />
      <div className="pane-body">
        {scripts.length ? (
          <ul>
            {scripts.map(({ name, at }) => (
              <li key={name} className="pane-line ruled">
                <button
                  type="button"
                  className="pane-row script-row"
                  onMouseDown={stop}
                  onClick={() => ctl.cmd.automate.openScript(name)}
                >
                  <bdi dir="auto">{name}</bdi>
                  {at > 0 && (
                    <small className="hint">
                      <bdi>{whenOf(at)}</bdi>
                    </small>
                  )}
                </button>
                <IconButton icon="play" name={run} title={run} onClick={() => runStored(ctl, name)} />
              </li>
            ))}
          </ul>
        ) : (
          <p className="hint">
            {tr('لا توجد سكربتات في هذا المصنف. أنشئ واحدًا من «سكربت جديد» أو جرّب أحد أمثلة المعرض.')}
          </p>
        )}
      </div>
    </aside>
  )
}
