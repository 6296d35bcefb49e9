// Prompts: lines of covers and templates that wait to be written over. They carry the words they came with, so that one
// in which somebody wrote is a line like any other.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { NodeJson } from './json'

/** Every line of it becomes a prompt. */
export function asPrompt(node: NodeJson): NodeJson {
  const { type, attrs, content = [] } = node
  if (type !== 'paragraph' && type !== 'heading') return { ...node, content: content.map(asPrompt) }
  const prompt = content.map(({ text = '' }) => text).join('')
  return prompt.trim() ? { ...node, attrs: { ...attrs, prompt } } : node
}

/** Where its words begin that are to be written over: a label such as "Date: " stays before them. */
export const promptStart = (prompt: string): number => /^.*: (?=.)/.exec(prompt)?.[0].length ?? 0

/** The words to be written over, by their places in the line. */
export function promptIn({ attrs, textContent, children }: PmNode): { from: number; to: number } | null {
  const hasObjects = children.some(({ isText, type }) => !isText && type.name !== 'bookmark')
  if (!attrs.prompt || attrs.prompt !== textContent || hasObjects) return null
  return { from: promptStart(textContent), to: textContent.length }
}
