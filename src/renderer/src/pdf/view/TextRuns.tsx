// The letters of a line as the saved page has them, or the lines of a new text that goes on in several.

import type { CSSProperties } from 'react'
import type { TextBlock } from '../model/analysis'
import type { TextEdit } from '../model/edits'
import { textRuns } from '../model/families'
import { runStyle } from '../model/overlay'

/** Others' remarks are no part of the text: the file has them beside it, and a page's drawing too. */
function remarkStyle(all: TextEdit['links'], own: string | undefined): CSSProperties {
  const styles = (own?.split('-') ?? []).map((i): CSSProperties => {
    const { remark } = all?.[Number(i)] ?? {}
    if (!remark) return {}
    if (remark.kind === 'Highlight') return { background: remark.color }
    const textDecorationLine = remark.kind === 'StrikeOut' ? 'line-through' : 'underline'
    return { textDecorationLine, textDecorationColor: remark.color }
  })
  return Object.assign({}, ...styles)
}

export function TextRuns({ line }: { line: TextBlock | TextEdit }) {
  if ('rows' in line && line.rows)
    return line.rows.map((row, i) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: rows have nothing but their place
      <span key={i} className="pdf-text pdf-row">
        {row}
      </span>
    ))
  const runs = textRuns(line).map((run, i) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: runs have nothing but their place
    <span key={i} style={{ ...runStyle(run, line.size), ...remarkStyle(line.links, run.part?.links) }}>
      {run.text}
    </span>
  ))
  if (!line.isAmongArabic) return runs
  return (
    <span dir="rtl">
      <span dir={line.rtl ? 'rtl' : 'ltr'}>{runs}</span>
    </span>
  )
}
