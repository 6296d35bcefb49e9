// Content controls as records: their prompts and items, and their form in files that cannot hold controls.
import { type DocumentJson, displayValue, type NodeJson } from '../../schema'

/** The prompt of an empty control that has none of its own. */
export const CONTROL_PLACEHOLDER: Record<string, string> = {
  text: 'انقر هنا لإدخال نص.',
  checkbox: '',
  combo: 'اختر عنصرًا.',
  dropdown: 'اختر عنصرًا.',
  date: 'انقر لإدخال تاريخ.',
  picture: 'انقر لاختيار صورة',
}
export const CONTROL_NAMES = {
  rich: 'نص منسق',
  text: 'نص عادي',
  picture: 'صورة',
  repeat: 'مقطع مكرر',
  checkbox: 'خانة اختيار',
  combo: 'قائمة مركبة',
  dropdown: 'قائمة منسدلة',
  date: 'منتقي التاريخ',
}
export type ControlKind = 'text' | 'checkbox' | 'combo' | 'dropdown' | 'date' | 'picture'
export type ControlBlockKind = 'rich' | 'repeat'

/** The item texts of a list control. */
export function optionsOf(attrs: Record<string, any>): string[] {
  try {
    const options = JSON.parse(attrs.options)
    return Array.isArray(options) ? options.map(String) : []
  } catch {
    return [] // a damaged file or an older document
  }
}

/** The document without controls, each replaced by what it says or holds. */
export function controlsAsText(doc: DocumentJson): DocumentJson {
  return { ...doc, content: doc.content.flatMap(plainForm) }
}

function plainForm(node: NodeJson): NodeJson[] {
  if (node.type === 'contentControl') {
    const attrs = node.attrs ?? {}
    if (attrs.kind === 'picture') return attrs.value ? [{ type: 'image', attrs: { src: attrs.value } }] : []
    const text = displayValue(attrs)
    return text ? [{ type: 'text', text }] : []
  }
  const content = node.content?.flatMap(plainForm)
  if (node.type === 'controlBlock') return content ?? []
  return [content ? { ...node, content } : node]
}
