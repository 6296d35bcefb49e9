// The way into a run. The script tools are loaded when a pane of scripts opens, not with the screen.

import type { ScriptContext, ScriptOutcome, ScriptResult } from './contract'

/** Gets the tools ready while a script is being written or chosen. What fails here fails again in the run, and is told. */
export function prepareScripts(): void {
  import('./runner').then(({ rehearse }) => rehearse()).catch(() => undefined)
}

/** Never throws. What a script wrote before it failed stays, as one undo step. */
export async function runScript(script: string, context: ScriptContext): Promise<ScriptResult> {
  const began = performance.now()
  const logs: string[] = []
  const outcome = await import('./runner')
    .then(({ execute }) => execute(script, context, logs, began))
    .catch((error): ScriptOutcome => ({ ok: false, error: String(error?.message ?? error) }))
  return { ...outcome, logs, ms: Math.round(performance.now() - began) }
}
