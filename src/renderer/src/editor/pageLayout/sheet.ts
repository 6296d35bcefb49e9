// The sheet that pages stand on: its width, the margins beside the text, and the size of the printed paper.
import { SHEET_GAP } from './draw/sheets'
import { type DocLayout, effectiveLayout, pageBox } from './model'

/**
 * The style sheet of the element around an editor (`sheet`) and of the editor itself. The paper is the document's page;
 * nothing may be drawn outside it.
 */
export function sheetCss(layout: DocLayout, sheet = '.page-sheet', content = '.doc-content'): string {
  const { w, h, left, right, contentH, textW } = pageBox(effectiveLayout(layout))
  const color = layout.pageColor || 'var(--paper)'
  return [
    `@page { size: ${w}px ${h}px; margin: 0 }`,
    `${sheet} { position: relative; isolation: isolate; width: ${w}px; --page-step: ${h + SHEET_GAP}px;` +
      ` --text-height: ${contentH}px; --text-width: ${textW}; --sheet-height: ${h}px;` +
      ` --page-color: ${color}; background: var(--page-color) }`,
    `${sheet} ${content} { position: relative; padding: 0 ${right}px 0 ${left}px }`,
    ...(layout.cellLines ? [`${content} :is(td, th) { --line-room: var(--half-line) }`] : []),
    // Whatever reaches over the paper's edge would make the browser print everything smaller.
    `@media print { ${sheet} { --page-step: ${h - 0.44}px; overflow-x: clip }` +
      ` html:has(${sheet}) { background: ${color} } }`, // the last sheet ends some px above the paper's edge
  ].join('\n')
}
