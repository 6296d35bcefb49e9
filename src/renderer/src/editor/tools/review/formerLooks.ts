// The style rules that give text in the original view the look from before its tracked change. That stands in the document as the
// marks that the text had.
import type { MarkJson } from '../../schema'

const CASES: Record<string, [property: string, value: string]> = {
  caps: ['text-transform', 'uppercase'],
  small: ['font-variant-caps', 'small-caps'],
}

function marksIn(before: string): MarkJson[] {
  try {
    const marks = JSON.parse(before)
    return Array.isArray(marks) ? marks : []
  } catch {
    return [] // a damaged record: the text looks as its paragraph does
  }
}

/** Values come from files: what the browser does not take for one of its property is left out. */
function declarations(before: string): string {
  const { style } = document.createElement('span')
  const marks = new Map(marksIn(before).map(mark => [mark?.type, mark?.attrs ?? {}]))
  const set = (property: string, value: unknown) => {
    if (value) style.setProperty(property, String(value))
  }
  const { color, fontFamily, fontSize, fontWeight, fontStyle, letterCase } = marks.get('textStyle') ?? {}
  set('color', color)
  set('font-family', fontFamily)
  const height = (marks.has('subscript') && 'sub') || (marks.has('superscript') && 'super')
  set('font-size', fontSize ?? (height && 'smaller'))
  set('vertical-align', height)
  set('font-weight', marks.has('bold') ? 'bold' : fontWeight)
  set('font-style', marks.has('italic') ? 'italic' : fontStyle)
  if (Object.hasOwn(CASES, letterCase)) set(...CASES[letterCase])
  const lines = [marks.has('underline') && 'underline', marks.has('strike') && 'line-through']
  set('text-decoration-line', lines.filter(Boolean).join(' '))
  set('text-decoration-style', marks.get('underline')?.variant)
  if (marks.has('highlight')) set('background-color', marks.get('highlight')!.color ?? 'yellow')
  return style.cssText
}

export const formerLookRule = (before: string): string =>
  `.workspace .doc-content.rev-display-original .rev-format[data-before="${CSS.escape(before)}"] { ${declarations(before)} }`
