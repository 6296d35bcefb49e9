// The clipboard: what HTML cannot carry travels beside it as JSON, such as the bytes of an attachment.
import { Extension, isValidCSSStyleValue } from '@tiptap/core'
import { isAllowedUri } from '@tiptap/extension-link'
import { Fragment, Mark, type Node as PmNode, type Schema, Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

export const CLIPBOARD_TYPE = 'application/x-quorvel-document+json'

/** Attributes whose value is a record or a list. All others hold plain values. */
const RECORDS = ['colwidth', 'borders', 'cellPad']

export function sliceToText(slice: Slice): string {
  return JSON.stringify(slice)
}

/** The content that such a text holds; null when this version of the program cannot take it as it is. */
export function sliceFromText(schema: Schema, text: string): Slice | null {
  if (!text) return null
  try {
    const slice = Slice.fromJSON(schema, JSON.parse(text))
    const clean = cleanFragment(slice.content)
    clean.forEach(node => {
      node.check()
    })
    return new Slice(clean, slice.openStart, slice.openEnd)
  } catch (error) {
    console.warn('[clipboard]', error) // the HTML beside it is pasted instead
    return null
  }
}

/** Any page can write this type: values that reading HTML would refuse are refused here too. */
function cleanFragment(fragment: Fragment): Fragment {
  const nodes: PmNode[] = []
  fragment.forEach(node => {
    const marks = Mark.setFrom(node.marks.filter(isSafeMark))
    if (node.isText) nodes.push(node.mark(marks))
    else nodes.push(node.type.create(cleanAttrs(node), cleanFragment(node.content), marks))
  })
  return Fragment.fromArray(nodes)
}

function cleanAttrs(node: PmNode): Record<string, unknown> {
  const entries = Object.entries(node.attrs).filter(
    ([name, value]) => value === null || typeof value !== 'object' || RECORDS.includes(name),
  )
  return Object.fromEntries(entries)
}

function isSafeMark(mark: Mark): boolean {
  if (mark.type.name === 'link') return typeof mark.attrs.href === 'string' && !!isAllowedUri(mark.attrs.href)
  if (mark.type.name !== 'textStyle' && mark.type.name !== 'highlight') return true
  return Object.values(mark.attrs).every(value => value === null || isValidCSSStyleValue(value))
}

function copy(view: EditorView, event: ClipboardEvent): boolean {
  const { selection, tr } = view.state
  const data = event.clipboardData
  if (selection.empty || !data) return false
  const slice = selection.content()
  const { dom, text } = view.serializeForClipboard(slice)
  event.preventDefault()
  data.clearData()
  data.setData('text/html', dom.innerHTML)
  data.setData('text/plain', text)
  data.setData(CLIPBOARD_TYPE, sliceToText(slice))
  if (event.type === 'cut') view.dispatch(tr.deleteSelection().scrollIntoView().setMeta('uiEvent', 'cut'))
  return true
}

const offered = new WeakSet<ClipboardEvent>()

function paste(view: EditorView, event: ClipboardEvent): boolean {
  if (offered.has(event) || view.state.selection.$from.parent.type.spec.code) return false
  let slice = sliceFromText(view.state.schema, event.clipboardData?.getData(CLIPBOARD_TYPE) ?? '')
  if (!slice) return false
  view.someProp('transformPasted', change => {
    slice = change(slice!, view, false)
  })
  // The others still have their say, such as cells pasted over cells.
  offered.add(event)
  if (view.someProp('handlePaste', handle => handle(view, event, slice!))) return true
  const single = slice.openStart === 0 && slice.openEnd === 0 && slice.content.childCount === 1
  const { tr } = view.state
  if (single) tr.replaceSelectionWith(slice.content.firstChild!, false)
  else tr.replaceSelection(slice)
  view.dispatch(tr.scrollIntoView().setMeta('paste', true).setMeta('uiEvent', 'paste'))
  return true
}

export const DocumentClipboard = Extension.create({
  name: 'documentClipboard',
  priority: 1000, // before whoever takes the HTML
  addProseMirrorPlugins: () => [
    new Plugin({ props: { handleDOMEvents: { copy, cut: copy }, handlePaste: paste } }),
  ],
})
