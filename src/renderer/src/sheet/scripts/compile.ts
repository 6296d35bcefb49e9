// A script as written becomes the text that is run: without types, and with a guard in every loop and function.

import { type Node, parse } from 'acorn'
import { generate } from 'astring'
import { transform } from 'sucrase'
import { FAILURES } from './limits'

/** `line` is counted from 1, in the script as written. */
export type Compiled = { code: string } | { error: string; line?: number }

const MAIN = /\bfunction\s+main\s*\(|\b(?:const|let|var)\s+main\s*=/

const GUARDED = new Set([
  'WhileStatement',
  'DoWhileStatement',
  'ForStatement',
  'ForInStatement',
  'ForOfStatement',
  'FunctionDeclaration',
  'FunctionExpression',
  'ArrowFunctionExpression',
])

const treeOf = (text: string) => parse(text, { ecmaVersion: 'latest', sourceType: 'script' })

const [GUARD] = treeOf('__guard()').body

interface Branch {
  type: string
  body: any
  expression?: unknown
}

function putGuard(node: Branch): void {
  if (node.expression === true) return // an arrow function whose body is no statement
  if (node.body.type !== 'BlockStatement') node.body = { type: 'BlockStatement', body: [node.body] }
  const statements: { directive?: string }[] = node.body.body
  // "use strict" counts only at the head of its function.
  statements.splice(
    statements.findLastIndex(({ directive }) => directive !== undefined) + 1,
    0,
    GUARD as object,
  )
}

export function guardLoops(tree: Node): void {
  const left: unknown[] = [tree]
  while (left.length) {
    const node = left.pop()
    if (typeof node !== 'object' || !node) continue
    if (GUARDED.has((node as Branch).type)) putGuard(node as Branch)
    for (const part of Object.values(node)) left.push(part)
  }
}

/** The value of the text's last statement is what `main` returns. */
export function compile(script: string): Compiled {
  try {
    // The stripped text keeps every statement on its line.
    const { code } = transform(script, { transforms: ['typescript'], disableESTransforms: true })
    if (!MAIN.test(code)) return { error: FAILURES.noMain }
    const tree = treeOf(code)
    guardLoops(tree)
    return { code: `${generate(tree)}\n;main(workbook)` }
  } catch (error) {
    if (error instanceof RangeError) return { error: FAILURES.stack }
    const { message, loc } = error as Error & { loc?: { line: number } }
    return { error: message.replace(/ \(\d+:\d+\)$/, ''), line: loc?.line }
  }
}
