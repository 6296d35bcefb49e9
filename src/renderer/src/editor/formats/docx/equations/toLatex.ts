// Word's equations as LaTeX, which is how the editor keeps a formula.
import { attribute, childNamed, elementsIn, textIn, type XmlElement } from '../../../../office'

/**
 * Gets the whole element, not its content, and picks the children it needs by name.
 */
type Converter = (element: XmlElement) => string

/** The content of a child, in braces. */
const group = (element: XmlElement, name: string) => `{${inside(childNamed(element, name))}}`

/**
 * Looks in the first child whose name ends in Pr, leaving out ctrlPr. The result is undefined when
 * that child or the property is absent, which lets callers put the format's default in with ??. A
 * run can hold two children named rPr, and the first one counts; toWord writes the one with the
 * math style before the one with the font.
 */
const setting = (element: XmlElement, name: string): string | undefined => {
  const properties = elementsIn(element).find(({ local }) => local.endsWith('Pr') && local !== 'ctrlPr')
  const found = properties && childNamed(properties, name)
  return found && attribute(found, 'val')
}
/**
 * A property counts as on when it is there, unless its value says otherwise.
 */
const isSet = (element: XmlElement, name: string) => {
  const value = setting(element, name)
  return value !== undefined && !['0', 'off', 'false'].includes(value)
}

/**
 * A sign that is not listed is written as itself by nary, so a rarer operator keeps its letter.
 */
const LARGE: Record<string, string> = {
  '∑': '\\sum',
  '∏': '\\prod',
  '∐': '\\coprod',
  '∫': '\\int',
  '∬': '\\iint',
  '∭': '\\iiint',
  '∮': '\\oint',
  '⋃': '\\bigcup',
  '⋂': '\\bigcap',
  '⋁': '\\bigvee',
  '⋀': '\\bigwedge',
}
/**
 * Accents are listed both as combining marks and as signs that stand alone, since chr may hold
 * either form.
 */
const ACCENTS: Record<string, string> = {
  '\u0302': '\\hat',
  '^': '\\hat',
  '\u0303': '\\tilde',
  '~': '\\tilde',
  '\u0304': '\\bar',
  '\u0305': '\\overline',
  '¯': '\\bar',
  '\u20d7': '\\vec',
  '→': '\\vec',
  '\u0307': '\\dot',
  '\u0308': '\\ddot',
  '\u030c': '\\check',
  '\u0306': '\\breve',
}
const FENCES: Record<string, string> = {
  '': '.',
  '{': '\\{',
  '}': '\\}',
  '⟨': '\\langle',
  '〈': '\\langle',
  '⟩': '\\rangle',
  '〉': '\\rangle',
  '‖': '\\|',
  '⌈': '\\lceil',
  '⌉': '\\rceil',
  '⌊': '\\lfloor',
  '⌋': '\\rfloor',
}
const ALPHABETS: Record<string, string> = {
  'double-struck': '\\mathbb',
  script: '\\mathcal',
  fraktur: '\\mathfrak',
  'sans-serif': '\\mathsf',
  monospace: '\\mathtt',
}
const NAMED = new Set(
  'arccos arcsin arctan arg cos cosh cot coth csc deg det dim exp gcd inf ker lim ln log max min sec sin sinh sup tan tanh'.split(
    ' ',
  ),
)
/**
 * For these a backslash in front would mean something else in LaTeX: a line break or an accent.
 * The other special signs just get the backslash, so 50% becomes 50\%.
 */
const SIGNS: Record<string, string> = { '\\': '\\backslash ', '~': '\\sim ', '^': '\\hat{}' }

const escaped = (text: string) =>
  text.replace(/[\\{}$&#^_%~]/g, sign => SIGNS[sign] ?? `\\${sign}`).replace(/[\u2061-\u2064]/g, '')

/**
 * Object.hasOwn keeps text from the file from matching names that objects inherit, such as
 * "constructor".
 */
const known = (table: Record<string, string>, sign: string, otherwise: string) =>
  Object.hasOwn(table, sign) ? table[sign] : otherwise

/**
 * group gives {} both for a missing child and for an empty one, and neither leaves a script
 * behind.
 */
const script = (sign: '_' | '^', content: string) => (content === '{}' ? '' : sign + content)

const CONVERTERS: Record<string, Converter> = {
  r: run => {
    const text = elementsIn(run)
      .filter(({ local }) => local === 't')
      .map(textIn)
      .join('')
    if (!text) return ''
    // Plain text goes into \text, where braces, backslashes and dollar signs would be read as
    // commands, so they are dropped.
    if (isSet(run, 'nor') || setting(run, 'nor') === '') return `\\text{${text.replace(/[{}\\$]/g, '')}}`
    const alphabet = ALPHABETS[setting(run, 'scr') ?? '']
    const style = setting(run, 'sty')
    // Function names are tested before the alphabets and styles, because "lim" also carries the
    // upright style and would otherwise end as \mathrm{lim}. The space after the command keeps a
    // following letter from joining its name.
    if (NAMED.has(text.trim())) return `\\${text.trim()} `
    if (alphabet) return `${alphabet}{${escaped(text)}}`
    if (style === 'b') return `\\mathbf{${escaped(text)}}`
    if (style === 'bi') return `\\boldsymbol{${escaped(text)}}`
    // \mathrm is for runs of letters alone; an upright "x1" or "+" is written without it.
    return style === 'p' && /^\p{L}+$/u.test(text) ? `\\mathrm{${escaped(text)}}` : escaped(text)
  },
  f: fraction => {
    const [above, below] = [group(fraction, 'num'), group(fraction, 'den')]
    const type = setting(fraction, 'type')
    if (type === 'lin' || type === 'skw') return `${above}/${below}`
    return type === 'noBar' ? `{${above}\\atop${below}}` : `\\frac${above}${below}`
  },
  sSup: power => `${group(power, 'e')}^${group(power, 'sup')}`,
  sSub: index => `${group(index, 'e')}_${group(index, 'sub')}`,
  sSubSup: both => `${group(both, 'e')}_${group(both, 'sub')}^${group(both, 'sup')}`,
  // The scripts hang on an empty base, which puts them in front of the real one.
  sPre: before => `{}_${group(before, 'sub')}^${group(before, 'sup')}${group(before, 'e')}`,
  rad: root => {
    const degree = inside(childNamed(root, 'deg'))
    return `\\sqrt${degree ? `[${degree}]` : ''}${group(root, 'e')}`
  },
  nary: operator => {
    const sign = setting(operator, 'chr') ?? '∫'
    const limits = setting(operator, 'limLoc')
    // Integrals usually carry their limits beside them and the other operators above and below, so
    // a command is written just where the file departs from that: ∫ with undOvr gets \limits, ∑
    // with subSup gets \nolimits. Without scripts the command is left out, as it would have
    // nothing to place.
    const place =
      limits === 'undOvr' && sign === '∫'
        ? '\\limits'
        : limits === 'subSup' && sign !== '∫'
          ? '\\nolimits'
          : ''
    const scripts = script('_', group(operator, 'sub')) + script('^', group(operator, 'sup'))
    return `${known(LARGE, sign, escaped(sign))}${scripts && place}${scripts}${group(operator, 'e')}`
  },
  d: fences => {
    // A fence without a table entry stands for itself: begChr "{" gives \left\{, while a missing
    // one falls back to "(".
    const sign = (name: string, usual: string) => {
      const own = setting(fences, name) ?? usual
      return known(FENCES, own, own)
    }
    const parts = elementsIn(fences).filter(({ local }) => local === 'e')
    const between = setting(fences, 'sepChr') ?? '|'
    return `\\left${sign('begChr', '(')} ${parts.map(inside).join(` ${escaped(between)} `)}\\right${sign('endChr', ')')} `
  },
  func: call => `${inside(childNamed(call, 'fName'))}${group(call, 'e')}`,
  acc: accent => known(ACCENTS, setting(accent, 'chr') ?? '\u0302', '\\hat') + group(accent, 'e'),
  bar: line => (setting(line, 'pos') === 'top' ? '\\overline' : '\\underline') + group(line, 'e'),
  groupChr: brace => {
    const isAbove = setting(brace, 'pos') === 'top'
    return (isAbove ? '\\overbrace' : '\\underbrace') + group(brace, 'e')
  },
  m: matrix =>
    rows(
      'matrix',
      elementsIn(matrix)
        .filter(({ local }) => local === 'mr')
        .map(cells),
    ),
  // In Word's text an & marks where the lines align. The run converter has escaped it, and turning
  // \& back into & makes it the column mark of aligned.
  eqArr: array =>
    rows(
      'aligned',
      elementsIn(array)
        .filter(({ local }) => local === 'e')
        .map(row => inside(row).replaceAll('\\&', '&')),
    ),
  limLow: limit => {
    const base = inside(childNamed(limit, 'e'))
    const isOperator = /^\\(lim|max|min|sup|inf|sum|prod|underbrace)\b/.test(base)
    return isOperator ? `${base}_${group(limit, 'lim')}` : `\\underset${group(limit, 'lim')}{${base}}`
  },
  limUpp: limit => {
    const base = inside(childNamed(limit, 'e'))
    return base.startsWith('\\overbrace')
      ? `${base}^${group(limit, 'lim')}`
      : `\\overset${group(limit, 'lim')}{${base}}`
  },
  borderBox: box => `\\boxed${group(box, 'e')}`,
  phant: hidden => `\\phantom${group(hidden, 'e')}`,
}

const cells = (row: XmlElement) => elementsIn(row).map(inside).join(' & ')
const rows = (kind: string, lines: readonly string[]) =>
  `\\begin{${kind}}${lines.join('\\\\ ')}\\end{${kind}}`

/**
 * A missing child gives an empty string, so converters need not check which children an element
 * has.
 */
function inside(element: XmlElement | undefined): string {
  return element ? elementsIn(element).map(equationLatex).join('') : ''
}

/** For `m:oMath` and everything in it. */
export function equationLatex(element: XmlElement): string {
  // Elements without a converter, such as oMath or e, are passed through to what they hold.
  // Property elements are dropped, since the converters read them through setting.
  const { local } = element
  if (Object.hasOwn(CONVERTERS, local)) return CONVERTERS[local](element)
  return local.endsWith('Pr') ? '' : inside(element)
}
