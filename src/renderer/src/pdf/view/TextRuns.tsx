// The letters of a line as the saved page has them, or the lines of a new text that goes on in several.

import type { TextBlock } from '../model/analysis'
import type { TextEdit } from '../model/edits'
import { textRuns } from '../model/families'
import { runStyle } from '../model/overlay'

export function TextRuns({ line }: { line: TextBlock | TextEdit }) {
  if ('rows' in line && line.rows)
    return line.rows.map((row, i) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: rows have nothing but their place
      <span key={i} className="pdf-text pdf-row">
        {row}
      </span>
    ))
  return textRuns(line).map((run, i) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: runs have nothing but their place
    <span key={i} style={runStyle(run, line.size)}>
      {run.text}
    </span>
  ))
}
