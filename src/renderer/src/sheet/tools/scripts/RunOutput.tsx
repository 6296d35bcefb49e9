// What a run printed and returned.

import { memo } from 'react'
import { tr, trWith } from '../../../i18n'
import type { ScriptResult } from '../../scripts'

/** Characters of a returned value: laying out more would hold the window up. */
const MOST_SHOWN = 2_000_000

/** Indentation makes a deeply nested value hundreds of times as long. */
function isShallow(value: unknown, levels = 20): boolean {
  if (typeof value !== 'object' || !value) return true
  return levels > 0 && Object.values(value).every(part => isShallow(part, levels - 1))
}

function resultText(value: unknown): string {
  try {
    const text = JSON.stringify(value, null, isShallow(value) ? 2 : 0)
    return text.length > MOST_SHOWN ? `${text.slice(0, MOST_SHOWN)}\n${tr('… لم تُعرض بقية المخرجات.')}` : text
  } catch {
    return Object.prototype.toString.call(value) // nested too deeply
  }
}

export const RunOutput = memo(({ result }: { result: ScriptResult }) => (
  <>
    {result.ok ? (
      <p className="script-status" role="status" dir="auto">
        {trWith('انتهى التشغيل ({0} ملّي ثانية)', result.ms)}
      </p>
    ) : (
      <p className="script-status failed" role="alert" dir="auto">
        {tr('خطأ')}: <bdi>{result.error}</bdi>
      </p>
    )}
    {result.logs.map((line, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the lines of one run never change
      <p key={index} className="script-log" dir="auto">
        {line}
      </p>
    ))}
    {result.ok && result.result !== undefined && <pre>{resultText(result.result)}</pre>}
  </>
))
