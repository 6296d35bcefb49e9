// XPath: picks nodes out of an XML text, in a page, a worker and Node alike.

import { SaxesParser } from 'saxes'
import type { CellValue } from '../../model/records'
import { fail } from '../define'
import { compact, ERR, type Rows } from '../values'

/**
 * One node of the tree that `read` builds. Attributes are kept apart from the children, so walking
 * down does not meet them, yet their parent is the element that carries them.
 */
interface XmlNode {
  kind: 'root' | 'element' | 'attribute' | 'text' | 'comment'
  name: string
  /**
   * Filled for attributes, texts and comments; for the root and elements it stays empty, and
   * textOf gathers their text from below.
   */
  text: string
  children: XmlNode[]
  attributes: XmlNode[]
  parent: XmlNode | null
  /** The place in the document's order. */
  order: number
}

/**
 * What an expression can result in: a set of nodes, a text, a number or a truth value. An array is
 * always a set of nodes, which is how the code below tells them apart.
 */
type XValue = XmlNode[] | string | number | boolean

/**
 * Builds the tree from the parser's events. `at` is the element that is open at the moment: an
 * opening tag moves it down, a closing tag moves it back to the parent.
 */
function read(xml: string): XmlNode {
  let order = 0
  // Each node takes the next number when it is made, so nodes must be made in the order of the
  // document: an element, then its attributes, then what it contains.
  const node = (kind: XmlNode['kind'], name: string, parent: XmlNode | null, text = ''): XmlNode => ({
    kind,
    name,
    text,
    children: [],
    attributes: [],
    parent,
    order: order++,
  })
  const root = node('root', '', null)
  let at = root
  const parser = new SaxesParser()
  // Throwing ends the reading at the first error, so no half-read tree is returned.
  parser.on('error', error => {
    throw error
  })
  parser.on('opentag', ({ name, attributes }) => {
    const element = node('element', name, at)
    for (const [key, value] of Object.entries(attributes)) {
      element.attributes.push(node('attribute', key, element, String(value)))
    }
    at.children.push(element)
    at = element
  })
  parser.on('closetag', () => {
    at = at.parent!
  })
  const addText = (text: string) => {
    const last = at.children.at(-1)
    // Text and CDATA that follow one another become one node, so that `text()` finds them as one.
    // Text outside the outermost element, such as line breaks around it, is dropped.
    if (last?.kind === 'text') last.text += text
    else if (at !== root) at.children.push(node('text', '', at, text))
  }
  parser.on('text', addText)
  parser.on('cdata', addText)
  parser.on('comment', text => {
    at.children.push(node('comment', '', at, text))
  })
  parser.write(xml).close()
  return root
}

/**
 * Joins all text below a node but leaves out comments: an element with "x", a comment and "z"
 * gives "xz". A comment asked for directly does give its text.
 */
function textOf(node: XmlNode): string {
  if (node.kind !== 'element' && node.kind !== 'root') return node.text
  return node.children.map(child => (child.kind === 'comment' ? '' : textOf(child))).join('')
}

/**
 * A set of nodes counts as the text of its first node, and an empty set as an empty text.
 */
const textValue = (value: XValue): string =>
  Array.isArray(value) ? (value[0] ? textOf(value[0]) : '') : String(value)
const numberValue = (value: XValue): number => {
  if (typeof value === 'number' || typeof value === 'boolean') return Number(value)
  const text = textValue(value).trim()
  // An empty text is not a number here, whereas `Number('')` would make it 0.
  return text ? Number(text) : Number.NaN
}
/**
 * A set is true when it holds any node, whatever the node's text. A text is true when it is not
 * empty, so "false" as a text is true.
 */
const truthValue = (value: XValue): boolean => (Array.isArray(value) ? value.length > 0 : Boolean(value))

/**
 * What an expression is worked out against: a node and, within a predicate, its place among the
 * nodes still left, counted from 1, and how many those are.
 */
interface Context {
  node: XmlNode
  position: number
  size: number
}
/**
 * Parsing turns a path into nested functions of this kind. They hold no state of the parser, so a
 * predicate is parsed once and run for as many nodes as needed.
 */
type Step = (context: Context) => XValue

/**
 * The sticky flag makes each match start exactly where the last one ended. Longer marks stand
 * before shorter ones, so "//" is not read as two slashes. A name takes in hyphens and dots: "a-b"
 * is one name, "a - b" a subtraction. It takes in a single colon but not a double one, which ends
 * an axis.
 */
const TOKEN =
  /\s*(?:(\d+(?:\.\d*)?|\.\d+)|"([^"]*)"|'([^']*)'|(\/\/|::|\.\.|!=|<=|>=|[/@.()[\]|=<>,+*-])|([\p{L}_][\p{L}\p{N}_.-]*(?::(?!:)(?:[\p{L}_][\p{L}\p{N}_.-]*|\*))?))/uy

/**
 * The kind keeps a quoted 'or' apart from the operator; `text` has lost the quotes.
 */
interface Token {
  kind: 'number' | 'text' | 'mark' | 'name'
  text: string
}

function tokensOf(path: string): Token[] {
  const tokens: Token[] = []
  // The expression is shared and remembers its position, so each path has to start it at 0 again.
  TOKEN.lastIndex = 0
  while (TOKEN.lastIndex < path.trimEnd().length) {
    // A character that fits no token fails here. Without that, `lastIndex` would fall back to 0
    // and the loop would start over.
    const [, number, double, single, mark, name] = TOKEN.exec(path) ?? fail()
    if (number !== undefined) tokens.push({ kind: 'number', text: number })
    else if (mark !== undefined) tokens.push({ kind: 'mark', text: mark })
    else if (name !== undefined) tokens.push({ kind: 'name', text: name })
    else tokens.push({ kind: 'text', text: double ?? single })
  }
  return tokens
}

/**
 * Nearest first, so the last one is the root.
 */
const above = (node: XmlNode): XmlNode[] => (node.parent ? [node.parent, ...above(node.parent)] : [])
const below = (node: XmlNode): XmlNode[] => node.children.flatMap(child => [child, ...below(child)])
const siblings = (node: XmlNode) => (node.kind === 'attribute' ? [] : (node.parent?.children ?? []))

/**
 * Axes that lead backwards list the nearest node first, because predicates count along the axis:
 * `ancestor::*[1]` is the parent element. The result is put into the document's order only
 * afterwards, by `walk`.
 */
const AXES: Readonly<Record<string, (node: XmlNode) => XmlNode[]>> = {
  child: node => node.children,
  attribute: node => node.attributes,
  self: node => [node],
  parent: node => (node.parent ? [node.parent] : []),
  ancestor: above,
  'ancestor-or-self': node => [node, ...above(node)],
  descendant: below,
  'descendant-or-self': node => [node, ...below(node)],
  'following-sibling': node => siblings(node).filter(other => other.order > node.order),
  'preceding-sibling': node =>
    siblings(node)
      .filter(other => other.order < node.order)
      .reverse(),
}

/**
 * Arguments arrive worked out, and one that was left out is undefined; several functions then use
 * the node of the context instead.
 */
const FUNCTIONS: Readonly<Record<string, (args: XValue[], context: Context) => XValue>> = {
  last: (_, { size }) => size,
  position: (_, { position }) => position,
  count: ([nodes]) => (Array.isArray(nodes) ? nodes.length : fail()),
  name: ([nodes], { node }) => (Array.isArray(nodes) ? (nodes[0]?.name ?? '') : node.name),
  'local-name': ([nodes], { node }) =>
    (Array.isArray(nodes) ? (nodes[0]?.name ?? '') : node.name).replace(/^.*:/, ''),
  string: ([value], { node }) => (value === undefined ? textOf(node) : textValue(value)),
  concat: args => args.map(textValue).join(''),
  contains: ([text, part]) => textValue(text).includes(textValue(part)),
  'starts-with': ([text, part]) => textValue(text).startsWith(textValue(part)),
  'substring-before': ([text, part]) => {
    const at = textValue(text).indexOf(textValue(part))
    return at < 0 ? '' : textValue(text).slice(0, at)
  },
  'substring-after': ([text, part]) => {
    const at = textValue(text).indexOf(textValue(part))
    return at < 0 ? '' : textValue(text).slice(at + textValue(part).length)
  },
  substring: ([text, from, length]) => {
    const start = Math.round(numberValue(from))
    const end = length === undefined ? Number.POSITIVE_INFINITY : start + Math.round(numberValue(length))
    // Positions count from 1, and both numbers are rounded first: substring("12345", 1.5, 2.6)
    // starts at 2 and ends before 2 + 3 = 5, which gives "234". Where a number is NaN the
    // comparisons fail and nothing is left.
    return [...textValue(text)].filter((_, i) => i + 1 >= start && i + 1 < end).join('')
  },
  'string-length': ([text], { node }) => [...(text === undefined ? textOf(node) : textValue(text))].length,
  'normalize-space': ([text], { node }) =>
    (text === undefined ? textOf(node) : textValue(text)).trim().replace(/\s+/g, ' '),
  translate: ([text, from, to]) => {
    const [old, next] = [[...textValue(from)], [...textValue(to)]]
    // A character without a partner in the third text is dropped: translate("bar", "abc", "AB")
    // gives "BAr", and any "c" would vanish.
    return [...textValue(text)]
      .map(char => (old.includes(char) ? (next[old.indexOf(char)] ?? '') : char))
      .join('')
  },
  boolean: ([value]) => truthValue(value),
  not: ([value]) => !truthValue(value),
  true: () => true,
  false: () => false,
  number: ([value], { node }) => numberValue(value ?? [node]),
  sum: ([nodes]) =>
    Array.isArray(nodes) ? nodes.reduce((total, each) => total + Number(textOf(each)), 0) : fail(),
  floor: ([value]) => Math.floor(numberValue(value)),
  ceiling: ([value]) => Math.ceil(numberValue(value)),
  round: ([value]) => Math.round(numberValue(value)),
}

type Pair = (a: XValue, b: XValue) => XValue

/** A set of nodes compares as any of its nodes does. */
const compared =
  (test: (a: any, b: any) => boolean, isOrder: boolean): Pair =>
  (a, b) => {
    // An empty set has no sides, so each comparison with it is false, "!=" included. With several
    // nodes, "=" and "!=" can both be true, as different nodes may satisfy them.
    const sides = (value: XValue) => (Array.isArray(value) ? value.map(textOf) : [value])
    return sides(a).some(x =>
      sides(b).some(y => {
        if (isOrder || typeof x === 'number' || typeof y === 'number')
          return test(numberValue(x), numberValue(y))
        return typeof x === 'boolean' || typeof y === 'boolean'
          ? test(truthValue(x), truthValue(y))
          : test(x, y)
      }),
    )
  }
const counted =
  (f: (a: number, b: number) => number): Pair =>
  (a, b) =>
    f(numberValue(a), numberValue(b))

/** From the loosest to the tightest. */
const OPERATORS: readonly Readonly<Record<string, Pair>>[] = [
  { or: (a, b) => truthValue(a) || truthValue(b) },
  { and: (a, b) => truthValue(a) && truthValue(b) },
  { '=': compared((a, b) => a === b, false), '!=': compared((a, b) => a !== b, false) },
  {
    '<': compared((a, b) => a < b, true),
    '>': compared((a, b) => a > b, true),
    '<=': compared((a, b) => a <= b, true),
    '>=': compared((a, b) => a >= b, true),
  },
  { '+': counted((a, b) => a + b), '-': counted((a, b) => a - b) },
  { '*': counted((a, b) => a * b), div: counted((a, b) => a / b), mod: counted((a, b) => a % b) },
]

/**
 * A node reached by several ways stays once, and the document's order replaces that of the axis or
 * of the union's parts.
 */
const inOrder = (nodes: XmlNode[]) => [...new Set(nodes)].sort((a, b) => a.order - b.order)

/**
 * Reads the tokens by recursive descent, from the loosest operator down to single steps. The
 * methods share the cursor `at`, and each leaves it just behind what it has read. They return
 * functions and look at no XML themselves.
 */
class PathParser {
  private readonly tokens: Token[]
  private at = 0

  constructor(path: string) {
    this.tokens = tokensOf(path)
  }

  parse(): Step {
    const step = this.operators(0)
    // Tokens left over mean that the path was not understood as a whole: "a b" fails.
    return this.at === this.tokens.length ? step : fail()
  }

  private isAt(text: string, ahead = 0): boolean {
    const token = this.tokens[this.at + ahead]
    return token?.text === text && (token.kind === 'mark' || token.kind === 'name')
  }
  private next(text: string): boolean {
    if (!this.isAt(text)) return false
    this.at++
    return true
  }

  /**
   * Reads a chain of operators of one level, whose operands are chains of the next tighter level.
   * It groups from the left: 8 - 3 - 2 is (8 - 3) - 2 = 3.
   */
  private operators(level: number): Step {
    if (level === OPERATORS.length) return this.negated()
    let left = this.operators(level + 1)
    for (;;) {
      // An operator is looked for only behind an operand. That is why "and" or "*" can be an
      // operator here and a step's name test elsewhere. At the end of the tokens the empty text is
      // no operator, and the chain ends.
      const { text = '', kind } = this.tokens[this.at] ?? {}
      if (kind === 'text' || !Object.hasOwn(OPERATORS[level], text)) return left
      this.at++
      // `a` keeps the function that `left` holds now. Were `left` itself used in the new function,
      // it would call itself without end after the assignment.
      const [a, b, apply] = [left, this.operators(level + 1), OPERATORS[level][text]]
      left = context => apply(a(context), b(context))
    }
  }

  /**
   * A minus binds tighter than "*" but looser than "|". Several in a row work by recursion.
   */
  private negated(): Step {
    if (this.next('-')) {
      const step = this.negated()
      return context => -numberValue(step(context))
    }
    const ways = [this.path()]
    while (this.next('|')) ways.push(this.path())
    if (ways.length === 1) return ways[0]
    return context =>
      inOrder(
        ways.flatMap(way => {
          const nodes = way(context)
          return Array.isArray(nodes) ? nodes : fail()
        }),
      )
  }

  private path(): Step {
    const token = this.tokens[this.at] ?? fail()
    // A name before a bracket is a function, except for the three tests of a node's kind, which
    // belong to a step.
    const isCall =
      token.kind === 'name' && this.isAt('(', 1) && !['text', 'node', 'comment'].includes(token.text)
    if (token.kind === 'number' || token.kind === 'text' || isCall || this.isAt('(')) {
      const first = this.primary()
      const filtered = this.isAt('[') ? this.filtered(first) : first
      return this.isAt('/') || this.isAt('//') ? this.steps(filtered) : filtered
    }
    if (this.isAt('/') || this.isAt('//')) {
      // The root has nothing above it and stands for itself.
      const root: Step = ({ node }) => [above(node).at(-1) ?? node]
      // A lone slash means the root. If a step could follow, the slash is left for `steps` to
      // read.
      if (this.isAt('/') && !this.startsStep(1)) {
        this.at++
        return root
      }
      return this.steps(root)
    }
    return this.steps(context => [context.node], true)
  }

  private startsStep(ahead: number): boolean {
    const token = this.tokens[this.at + ahead]
    return token?.kind === 'name' || ['@', '.', '..', '*'].includes(token?.text ?? '')
  }

  private primary(): Step {
    const token = this.tokens[this.at++]
    if (token.kind === 'number') return () => Number(token.text)
    if (token.kind === 'text') return () => token.text
    if (token.text === '(') {
      const inner = this.operators(0)
      return this.next(')') ? inner : fail()
    }
    const run = Object.hasOwn(FUNCTIONS, token.text) ? FUNCTIONS[token.text] : fail()
    // `path` has already seen this bracket, so it is skipped unchecked.
    this.at++ // the opening bracket
    const args: Step[] = []
    while (!this.next(')')) {
      if (args.length && !this.next(',')) fail()
      args.push(this.operators(0))
    }
    return context =>
      run(
        args.map(arg => arg(context)),
        context,
      )
  }

  /**
   * Strings steps together, each one starting from the nodes of the one before. A relative path
   * has no slash before its first step, which `isFirst` allows for.
   */
  private steps(start: Step, isRelative = false): Step {
    let from = start
    for (let isFirst = isRelative; ; isFirst = false) {
      if (!isFirst) {
        // A double slash first collects the nodes and all below them, and the next step runs from
        // each. So `//a[1]` gives each "a" that is the first in its parent, not just the first in
        // the document.
        if (this.next('//')) from = walk(from, AXES['descendant-or-self'], () => true, [])
        else if (!this.next('/')) return from
      }
      from = this.step(from)
    }
  }

  private step(from: Step): Step {
    if (this.next('.')) return from
    if (this.next('..')) return walk(from, AXES.parent, () => true, [])
    let axis = 'child'
    if (this.next('@')) axis = 'attribute'
    else if (this.isAt('::', 1)) {
      axis = this.tokens[this.at].text
      this.at += 2
    }
    const token = this.tokens[this.at++] ?? fail()
    // A name or "*" means attributes on the attribute axis and elements on the others, so texts
    // and comments never match it. Names compare as written, prefix included.
    const kind = axis === 'attribute' ? 'attribute' : 'element'
    let test = (node: XmlNode) => node.kind === kind && (token.text === '*' || node.name === token.text)
    if (this.next('(')) {
      if (!this.next(')')) fail()
      test = token.text === 'node' ? () => true : node => node.kind === token.text
    } else if (token.kind !== 'name' && token.text !== '*') fail()
    return walk(from, AXES[axis] ?? fail(), test, this.predicates())
  }

  private predicates(): Step[] {
    const list: Step[] = []
    while (this.next('[')) {
      list.push(this.operators(0))
      if (!this.next(']')) fail()
    }
    return list
  }

  /**
   * Here the predicates count through the whole set and not anew for each parent: `(//a)[1]` is
   * one node at most.
   */
  private filtered(first: Step): Step {
    const predicates = this.predicates()
    return context => {
      const nodes = first(context)
      return Array.isArray(nodes) ? filter(nodes, predicates) : fail()
    }
  }
}

function walk(
  from: Step,
  axis: (node: XmlNode) => XmlNode[],
  test: (node: XmlNode) => boolean,
  predicates: readonly Step[],
): Step {
  return context => {
    const nodes = from(context)
    if (!Array.isArray(nodes)) return fail()
    const found = nodes.flatMap(node => {
      const reached = axis(node)
      // What an axis reaches is counted before the test, since nodes that fail the test cost time
      // too.
      visits += reached.length
      return visits > MOST_VISITS ? fail(ERR.num) : filter(reached.filter(test), predicates)
    })
    return inOrder(found)
  }
}

/** A predicate within a predicate goes through all nodes for each node: no path may hold the window for minutes. */
const MOST_VISITS = 1_000_000
/**
 * Shared by all walks of one selectXml call, nested predicates included, and set back to 0 when
 * the next call begins.
 */
let visits = 0

function filter(nodes: XmlNode[], predicates: readonly Step[]): XmlNode[] {
  return predicates.reduce(
    (left, predicate) =>
      left.filter((node, i) => {
        const value = predicate({ node, position: i + 1, size: left.length })
        // A number is compared with the node's place, so `[2]` is short for `[position() = 2]`;
        // other values count as true or false.
        return typeof value === 'number' ? value === i + 1 : truthValue(value)
      }),
    nodes,
  )
}

/** The texts of the nodes that a path selects, one below the other; what reads as a number is one. */
export function selectXml(xml: string, path: string): CellValue | Rows {
  visits = 0
  // The path is parsed before the XML is read, so a faulty path fails without that work.
  const nodes = new PathParser(path).parse()({ node: read(xml), position: 1, size: 1 })
  // A path that results in a number or text, such as `count(//a)`, fails just as one that finds
  // nothing.
  if (!Array.isArray(nodes) || !nodes.length) return fail()
  return compact(
    nodes.map(node => {
      const text = textOf(node)
      // Blank text would turn into 0 and therefore stays text, as does whatever is not a finite
      // number.
      return [text.trim() && Number.isFinite(Number(text)) ? Number(text) : text]
    }),
  )
}
