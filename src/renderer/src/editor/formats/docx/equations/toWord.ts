// Formulas in LaTeX as Word's equations, by way of MathML. The typesetter is large, so this is loaded at first use.

import { latexToMathml } from '../../../../drawing/latex'
import { attribute, elementsIn, escapeXml, parseXml, tag, textIn, type XmlElement } from '../../../../office'

/**
 * Both prefixes are declared on the equation itself, so the string can be parsed alone, as
 * withReadEquations does.
 */
const NAMES =
  'xmlns:m="http://schemas.openxmlformats.org/officeDocument/2006/math" xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'

/** An element that stands among the runs of a paragraph; null for a formula with a fault. */
export function wordEquation(latex: string): string | null {
  // A throw from the typesetter, the parser or a converter that lacks a child ends here as null,
  // which callers treat like a formula with a fault.
  try {
    const math = parseXml(latexToMathml(latex))
    if (hasFault(math)) return null
    return `<m:oMath ${NAMES}>${row(elementsIn(math))}</m:oMath>`
  } catch (error) {
    console.warn('[equation]', error)
    return null
  }
}

/**
 * The typesetter reports a fault inside its output, as merror at any depth, so the whole tree is
 * searched before anything is converted.
 */
const hasFault = (element: XmlElement): boolean =>
  element.local === 'merror' || elementsIn(element).some(hasFault)

const value = (text: string | number) => ({ 'm:val': text })
const part = (name: string, content: string) => tag(`m:${name}`, {}, content)
/**
 * A setting that is undefined is left out, so the format's default holds; the Pr element itself is
 * written even when it is empty.
 */
const properties = (name: string, settings: Record<string, string | undefined>) =>
  part(
    `${name}Pr`,
    Object.entries(settings)
      .map(([key, text]) => (text === undefined ? '' : tag(`m:${key}`, value(text))))
      .join(''),
  )

const FONT = '<w:rPr><w:rFonts w:ascii="Cambria Math" w:hAnsi="Cambria Math"/></w:rPr>'

/**
 * The look must come before the font, because the schema wants the math properties first and
 * toLatex reads the first rPr. Empty text gives no run at all.
 */
function run(text: string, look = ''): string {
  if (!text) return ''
  return `<m:r>${look && `<m:rPr>${look}</m:rPr>`}${FONT}<m:t xml:space="preserve">${escapeXml(text)}</m:t></m:r>`
}

/**
 * Keys are MathML's mathvariant values. The alphabets carry the upright style as well, so toLatex
 * has to ask for the alphabet before the style.
 */
const LOOKS: Record<string, string> = {
  normal: '<m:sty m:val="p"/>',
  bold: '<m:sty m:val="b"/>',
  'bold-italic': '<m:sty m:val="bi"/>',
  'double-struck': '<m:scr m:val="double-struck"/><m:sty m:val="p"/>',
  script: '<m:scr m:val="script"/><m:sty m:val="p"/>',
  '-tex-calligraphic': '<m:scr m:val="script"/><m:sty m:val="p"/>',
  fraktur: '<m:scr m:val="fraktur"/><m:sty m:val="p"/>',
  'sans-serif': '<m:scr m:val="sans-serif"/><m:sty m:val="p"/>',
  monospace: '<m:scr m:val="monospace"/><m:sty m:val="p"/>',
}

const LARGE = /^[∑∏∐∫-∳⋀-⋃⨀-⨌]$/u
/**
 * These end what a sum or a limit applies to. Plus and minus are not among them, so in \sum a + b
 * both terms belong to the sum.
 */
const RELATIONS = /^[=<>≤≥≠≈≡∼→←⇒⇔,;]$/u
const APPLIED = '\u2061' // stands between a function's name and what it is applied to
const UNSEEN = /^[\u2061-\u2064]?$/
const BARS = new Set(['―', '‾', '¯', '_', '\u0304', '\u0305'])

/**
 * Grouping with a single child is looked through, to any depth; a row of several elements is not a
 * sign and stays as it is.
 */
const unwrapped = (element: XmlElement): XmlElement => {
  const inner = elementsIn(element)
  return ['mrow', 'mstyle'].includes(element.local) && inner.length === 1 ? unwrapped(inner[0]) : element
}
/**
 * Anything but an operator gives an empty string, also a place past the end of the row, so callers
 * can look ahead without checking bounds.
 */
const signOf = (element: XmlElement | undefined) => {
  const base = element && unwrapped(element)
  return base?.local === 'mo' ? textIn(base).trim() : ''
}

/** The sign of a sum or an integral with its limits; null for anything else. */
function large(
  element: XmlElement,
): { sign: string; sub?: XmlElement; sup?: XmlElement; isBeside: boolean } | null {
  const [base, first, second] = elementsIn(element)
  const kind = element.local
  const sign = kind === 'mo' ? signOf(element) : signOf(base)
  if (!LARGE.test(sign)) return null
  // The element's name tells where the limits stand: msub, msup and msubsup put them beside the
  // sign, munder, mover and munderover above and below it.
  const isBeside = kind.startsWith('ms') || kind === 'mo'
  if (kind === 'mo') return { sign, isBeside }
  if (kind === 'msub' || kind === 'munder') return { sign, sub: first, isBeside }
  if (kind === 'msup' || kind === 'mover') return { sign, sup: first, isBeside }
  return kind === 'msubsup' || kind === 'munderover' ? { sign, sub: first, sup: second, isBeside } : null
}

const SCRIPTS: Record<string, string[]> = {
  msup: ['sSup', 'sup'],
  msub: ['sSub', 'sub'],
  msubsup: ['sSubSup', 'sub', 'sup'],
}
const BRACKETS: Record<string, string> = { '(': ')', '[': ']' }

/** LaTeX raises only the last bracket of (a + b)²; in Word the power belongs to all that stands in them. */
function raisedBracket(
  elements: readonly XmlElement[],
  from: number,
): { content: string; at: number } | null {
  const open = signOf(elements[from])
  const close = BRACKETS[open]
  if (!close) return null
  // Depth counts brackets of the same kind. In (a + (b))^2 it goes 1, 2, back to 1 at the plain
  // bracket after b, and to 0 at the msup whose base is the last bracket. The elements between
  // become the content of d, and the 2 is its sup.
  let depth = 0
  for (let at = from; at < elements.length; at++) {
    const element = elements[at]
    const [name, ...names] = SCRIPTS[element.local] ?? []
    const [base, ...scripts] = elementsIn(element)
    const sign = signOf(name ? base : element)
    if (sign === open) depth++
    if (sign !== close || --depth > 0) continue
    // The matching bracket has no script, so the pair stays ordinary letters and row writes its
    // elements one by one.
    if (!name) return null
    const settings = properties('d', { begChr: open, endChr: close })
    const whole = part('d', settings + part('e', row(elements.slice(from + 1, at))))
    const raised = scripts.map((script, i) => part(names[i], convert(script)))
    // The caller continues after this place, since the scripted bracket is already used up.
    return { content: part(name, part('e', whole) + raised.join('')), at }
  }
  return null
}

const WORD = /^\p{L}{2,}/u

/** "lim" and its like, with what stands under them. */
const isNamed = (element: XmlElement): boolean =>
  WORD.test(signOf(element)) || (element.local === 'munder' && WORD.test(signOf(elementsIn(element)[0])))

/** Elements side by side. What a sum, an integral or a limit is of goes up to the next relation. */
function row(elements: readonly XmlElement[]): string {
  const out: string[] = []
  for (let i = 0; i < elements.length; i++) {
    // Brackets are tried first: once the opening one is written as a letter, its power could no
    // longer take in the whole group.
    const bracket = raisedBracket(elements, i)
    if (bracket) {
      out.push(bracket.content)
      i = bracket.at
      continue
    }
    const operator = large(elements[i])
    let end = i + 1
    // End is the place of the next relation or the end of the row. For \sum x_i^2 = y, with the
    // sum at 0, it is 2: the operand is element 1, and the loop goes on at the equals sign.
    while (end < elements.length && !RELATIONS.test(signOf(elements[end]))) end++
    // With the invisible sign after a name, the function takes the one element behind it, and the
    // sign itself is not written.
    if (!operator && signOf(elements[i + 1]) === APPLIED && elements[i + 2]) {
      const name = part('fName', convert(elements[i]))
      out.push(part('func', name + part('e', row(elements.slice(i + 2, i + 3)))))
      i += 2
      continue
    }
    // A limit has no such sign, so it takes what stands before the next relation, as a sum does.
    if (!operator && end > i + 1 && isNamed(elements[i])) {
      const name = part('fName', convert(elements[i]))
      out.push(part('func', name + part('e', row(elements.slice(i + 1, end)))))
      i = end - 1
      continue
    }
    if (!operator) {
      out.push(convert(elements[i]))
      continue
    }
    const { sign, sub, sup, isBeside } = operator
    const settings = properties('nary', {
      chr: sign,
      limLoc: isBeside ? 'subSup' : 'undOvr',
      subHide: sub ? undefined : '1',
      supHide: sup ? undefined : '1',
    })
    // Both limits are written even when one is missing: the element then stays empty and subHide
    // or supHide keeps Word from showing a box for it.
    const limits = part('sub', sub ? convert(sub) : '') + part('sup', sup ? convert(sup) : '')
    out.push(part('nary', settings + limits + part('e', row(elements.slice(i + 1, end)))))
    i = end - 1
  }
  return out.join('')
}

/**
 * Children are matched to names by position, so the names must follow MathML's order: base, then
 * sub, then sup.
 */
const scripts =
  (name: string, ...names: string[]) =>
  (element: XmlElement) =>
    part(
      name,
      elementsIn(element)
        .map((inner, i) => part(names[i], convert(inner)))
        .join(''),
    )

const limit = (name: string, base: string, script: XmlElement) =>
  part(name, part('e', base) + part('lim', convert(script)))

function above(base: string, script: XmlElement, isAccent: boolean): string {
  // The order of the cases matters: bars and braces have elements of their own in Word and would
  // otherwise become accents or limits. What is left over, such as a label, stands above as a
  // limit.
  const sign = signOf(script)
  if (BARS.has(sign)) return part('bar', properties('bar', { pos: 'top' }) + part('e', base))
  if (sign === '⏞')
    return part(
      'groupChr',
      properties('groupChr', { chr: sign, pos: 'top', vertJc: 'bot' }) + part('e', base),
    )
  if (isAccent && sign)
    return part('acc', properties('acc', { chr: COMBINING[sign] ?? sign }) + part('e', base))
  return limit('limUpp', base, script)
}

/**
 * Word's accents are combining marks, while the typesetter gives signs that stand alone. A sign
 * not listed is passed on unchanged.
 */
const COMBINING: Record<string, string> = {
  '^': '\u0302',
  '~': '\u0303',
  '→': '\u20d7',
  '˙': '\u0307',
  '¨': '\u0308',
  ˇ: '\u030c',
  '˘': '\u0306',
}

/**
 * An underbrace with a label is nested: the inner munder becomes the groupChr, and the label
 * outside it goes to limLow with that groupChr as its base.
 */
function below(base: string, script: XmlElement): string {
  const sign = signOf(script)
  if (BARS.has(sign)) return part('bar', properties('bar', { pos: 'bot' }) + part('e', base))
  if (sign === '⏟')
    return part(
      'groupChr',
      properties('groupChr', { chr: sign, pos: 'bot', vertJc: 'top' }) + part('e', base),
    )
  return limit('limLow', base, script)
}

const CONVERTERS: Record<string, (element: XmlElement) => string> = {
  mi: element => {
    const text = textIn(element)
    // A single letter without a listed variant gets no style and so Word's usual slant. A longer
    // name is one word and is set upright.
    return run(text, LOOKS[attribute(element, 'mathvariant')] ?? (text.length > 1 ? LOOKS.normal : ''))
  },
  mn: element => run(textIn(element), LOOKS[attribute(element, 'mathvariant')]),
  mo: element => {
    const text = textIn(element)
    return UNSEEN.test(text) ? '' : run(text, WORD.test(text) ? LOOKS.normal : '')
  },
  mtext: element => run(textIn(element), '<m:nor/>'),
  // Spaces of up to 0.2 are dropped, so the 0.167em of \, leaves nothing, and a wider one becomes
  // an em space. A width that is no number fails the comparison and is dropped too.
  mspace: element => (Number.parseFloat(attribute(element, 'width')) > 0.2 ? run('\u2003', '<m:nor/>') : ''),
  mfrac: element => {
    const [top, bottom] = elementsIn(element)
    const isBare = /^0/.test(attribute(element, 'linethickness'))
    const type = properties('f', { type: isBare ? 'noBar' : 'bar' })
    return part('f', type + part('num', convert(top)) + part('den', convert(bottom)))
  },
  // The root may hold several elements side by side, so they are read as a row. The empty degree
  // is hidden.
  msqrt: element =>
    part('rad', `${properties('rad', { degHide: '1' })}<m:deg/>${part('e', row(elementsIn(element)))}`),
  // MathML puts the base before the degree; Word wants the degree first.
  mroot: element => {
    const [base, degree] = elementsIn(element)
    return part('rad', part('deg', convert(degree)) + part('e', convert(base)))
  },
  msup: scripts('sSup', 'e', 'sup'),
  msub: scripts('sSub', 'e', 'sub'),
  msubsup: scripts('sSubSup', 'e', 'sub', 'sup'),
  mover: element => {
    const [base, script] = elementsIn(element)
    return above(convert(base), script, script.local === 'mo' || attribute(element, 'accent') === 'true')
  },
  munder: element => {
    const [base, script] = elementsIn(element)
    return below(convert(base), script)
  },
  // The part below is built first and becomes the base of the part above. Passing false keeps a
  // sign on top a limit, unless it is a bar or a brace.
  munderover: element => {
    const [base, under, over] = elementsIn(element)
    return above(below(convert(base), under), over, false)
  },
  mtable: element => {
    const lines = elementsIn(element).map(line => elementsIn(line).filter(({ local }) => local === 'mtd'))
    const sides = attribute(element, 'columnalign').split(/\s+/)
    // The widest line sets the number of columns; the 0 keeps a table without lines from giving
    // minus infinity.
    const count = Math.max(0, ...lines.map(({ length }) => length))
    // Lines that stand under each other at their signs: in cells of their own these would lack their left sides.
    if (/^right\b/.test(attribute(element, 'columnalign')))
      return part('eqArr', lines.map(line => part('e', row(line.flatMap(elementsIn)))).join(''))
    // Alignments repeat when there are fewer of them than columns: "left center" over three
    // columns gives left, center, left.
    const columns = Array.from({ length: count }, (_, i) =>
      part(
        'mc',
        part('mcPr', tag('m:count', value(1)) + tag('m:mcJc', value(sides[i % sides.length] || 'center'))),
      ),
    )
    const content = lines.map(line => part('mr', line.map(cell => part('e', row(elementsIn(cell)))).join('')))
    return part('m', part('mPr', part('mcs', columns.join(''))) + content.join(''))
  },
  menclose: element => part('borderBox', part('e', row(elementsIn(element)))),
  mphantom: element =>
    part('phant', properties('phant', { show: '0' }) + part('e', row(elementsIn(element)))),
}

const FENCE = ['OPEN', 'CLOSE']

/** A row between two signs that grow with it is one thing in Word. */
function fenced(elements: readonly XmlElement[]): string | null {
  // The typesetter marks growing brackets with these classes. Both ends must carry them, and the
  // signs are trimmed since line breaks around them would end up in begChr and endChr.
  const [first, last] = [elements[0], elements.at(-1)]
  const classes = [first, last].map(element => (element ? attribute(element, 'data-mjx-texclass') : ''))
  if (elements.length < 2 || !FENCE.every((name, i) => classes[i] === name)) return null
  const settings = properties('d', { begChr: textIn(first).trim(), endChr: textIn(last!).trim() })
  return part('d', settings + part('e', row(elements.slice(1, -1))))
}

/**
 * Elements without a converter, such as mrow and mstyle, are just groups: fenced if their ends say
 * so, otherwise a plain row.
 */
function convert(element: XmlElement): string {
  const { local } = element
  if (Object.hasOwn(CONVERTERS, local)) return CONVERTERS[local](element)
  const inner = elementsIn(element)
  return fenced(inner) ?? row(inner)
}
