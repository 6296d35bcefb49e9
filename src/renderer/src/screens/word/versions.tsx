// Versions of a text document: shown as a page, and put back into the open document.

import type { Editor } from '@tiptap/core'
import { Extension, generateHTML } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { ySyncPluginKey, yXmlFragmentToProsemirrorJSON } from '@tiptap/y-tiptap'
import { useEffect, useMemo } from 'react'
import * as Y from 'yjs'
import { copyFromPage } from '../../editor/insert/copiedPage'
import { documentExtensions } from '../../editor/live/extensions'
import { lettersIn } from '../../editor/live/lines/letters'
import { KNOWN_LINES } from '../../editor/live/lines/typed'
import { withDirections } from '../../editor/paragraph'
import { findPosition, keepPosition } from '../../editor/positions'
import { type DocumentJson, documentSchema, marksOf, type NodeJson } from '../../editor/schema'
import { TRACK_SKIP } from '../../editor/schema/trackSkip'
import { keyOf, lineageOf, logReturned } from '../../editor/undo/copies'
import { isHalf, noteRestored } from '../../editor/undo/decisions'
import { asOneStep } from '../../editor/undo/steps'
import { asStretches } from '../../editor/undo/told'
import { tellBack } from '../../editor/undo/wishes'
import { tr } from '../../i18n'
import { firstEntry } from '../../lib/entryKeys'
import {
  goBack,
  type ShowNotice,
  tellInterrupted,
  type VersionName,
  watchRestores,
} from '../../lib/restoring'
import { nameOf } from '../../lib/versionNames'
import type { ShowToast } from '../../ui'

/** The shared text has the marks of objects in a line only as an attribute. */
function withMarks(node: NodeJson): NodeJson {
  const { marks } = documentSchema()
  return {
    ...node,
    marks: marksOf(node).filter(({ type }) => Object.hasOwn(marks, type)),
    ...(node.content && { content: node.content.map(withMarks) }),
  }
}

const textOf = (version: Y.Doc) =>
  withMarks(yXmlFragmentToProsemirrorJSON(version.getXmlFragment('default')) as NodeJson)

/** The editor finds the side of a quotation anew each time; here it is written down. */
const QuoteDirection = Extension.create({
  name: 'quoteDirection',
  addGlobalAttributes: () => [{ types: ['blockquote'], attributes: { dir: { default: null } } }],
})

export function VersionPreview({ version, editor }: { version: Y.Doc; editor: Editor }) {
  const html = useMemo(
    () =>
      generateHTML(withDirections(textOf(version) as DocumentJson), [
        ...documentExtensions(),
        QuoteDirection,
      ]).replace(/(?<!-)line-height: ([\d.]+)/g, '$&; --line-factor: $1'),
    [version],
  )
  const copy = (page: Element, data: DataTransfer) =>
    copyFromPage(editor, page, editor.schema.nodeFromJSON(textOf(version)), data)
  return (
    <div
      className="doc-content"
      dangerouslySetInnerHTML={{ __html: html }}
      onCopy={event => {
        if (copy(event.currentTarget, event.clipboardData)) event.preventDefault()
      }}
      onDragStart={event => void copy(event.currentTarget, event.dataTransfer)}
    />
  )
}

interface Line {
  element: Y.XmlElement
  node: PmNode
}

/** The lines of a shared text as a document shows them. */
const linesOf = (holder: Y.XmlFragment, { children }: PmNode): Line[] =>
  holder.toArray().flatMap((element, i) => {
    const node = children[i]
    if (!(element instanceof Y.XmlElement) || element.nodeName !== node?.type.name) return []
    return node.isTextblock ? [{ element, node }] : linesOf(element, node)
  })

const nameOfLine = ({ element }: Line) => keyOf(element._item!.id)

const lettersOf = ({ element, node }: Line) => lettersIn(element, node.type.schema).map(({ id }) => id)

/** The letters of a line that it shows as struck out or put in, and the line where it is so as a whole. */
function trackedIn(line: Line): Y.ID[] {
  const isTracked = line.node.children.flatMap(({ marks, nodeSize }) =>
    Array<boolean>(nodeSize).fill(marks.some(({ type }) => isHalf(type.name))),
  )
  const letters = lettersOf(line).filter((_letter, i) => isTracked[i])
  return line.node.attrs.trackBlock ? [line.element._item!.id, ...letters] : letters
}

/** What a line of a version is now, with its letters. */
function writtenAs(line: Line, now: Line | undefined): [Y.ID, Y.ID][] {
  if (!now?.node.eq(line.node)) return []
  const letters = lettersOf(now)
  return [
    [line.element._item!.id, now.element._item!.id],
    ...lettersOf(line).map((id, n): [Y.ID, Y.ID] => [id, letters[n]]),
  ]
}

/**
 * One ordinary edit: it can be undone, and protection applies. It is not tracked, or both texts would stand there, unless
 * the document allows tracked changes alone. Lines and letters of the version are the same ones for everybody. False when it was refused.
 */
export function restoreVersion(editor: Editor, version: Y.Doc, name: VersionName): boolean {
  const { state, schema, view, storage } = editor
  const doc = schema.nodeFromJSON(textOf(version))
  if (doc.content.eq(state.doc.content)) return true
  const change = state.tr.replaceWith(0, state.doc.content.size, doc.content)
  if (storage.editProtection.mode !== 'tracked') change.setMeta(TRACK_SKIP, true)
  if (!state.applyTransaction(change).transactions.length) return false
  const { doc: ydoc, type } = ySyncPluginKey.getState(state)!
  const standing = new Map(linesOf(type, state.doc).map(line => [nameOfLine(line), line.node]))
  const lines = linesOf(version.getXmlFragment('default'), doc)
  const known = lines.filter(line => standing.has(nameOfLine(line)))
  change.setMeta(KNOWN_LINES, new Map(known.map(line => [line.node, standing.get(nameOfLine(line))!])))
  const replace = () => {
    const { clientID, store } = ydoc
    const start = Y.getState(store, clientID)
    const heirOf = lineageOf(ydoc).heirs()
    const hasStayed = (line: Line) => standing.get(nameOfLine(line))?.eq(line.node)
    const changed = [...lines.entries()].filter(([, line]) => !hasStayed(line))
    const stood = new Set(
      changed
        .flatMap(([, line]) => lettersOf(line))
        .filter(heirOf)
        .map(keyOf),
    )
    view.dispatch(change)
    const now = linesOf(type, view.state.doc)
    // Letters that were there in any form are told of by the edit.
    const again = changed
      .flatMap(([i, line]) => writtenAs(line, now[i]))
      .filter(([id, { client, clock }]) => client === clientID && clock >= start && !stood.has(keyOf(id)))
    logReturned(ydoc, again)
    const tracked = new Set(changed.flatMap(([, line]) => trackedIn(line)).map(keyOf))
    noteRestored(
      ydoc,
      again.map(([letter]) => letter),
      letter => !tracked.has(keyOf(letter)),
    )
    const letters = asStretches(again.map(([, letter]) => letter))
    tellBack(ydoc, lineageOf(ydoc), letters, letters, true)
  }
  asOneStep(editor, () => goBack(ydoc, name, Y.encodeStateVector(version), ySyncPluginKey, replace))
  return true
}

/** The keys among the words do what they would have done there: Tab leads to the next cell, or is a letter. */
function typeKeys(view: EditorView, words: string): void {
  for (let left = words; left; ) {
    const { entry, key, rest } = firstEntry(left)
    if (entry) view.dispatch(view.state.tr.insertText(entry))
    if (key) {
      const press = { key: key.split('+').at(-1), shiftKey: key.startsWith('Shift+') }
      view.someProp('handleKeyDown', handle => handle(view, new KeyboardEvent('keydown', press)))
    }
    left = rest
  }
}

/** Whoever is writing when another device goes back to a version is told. Answers the function that stops it. */
export const watchVersions = ({ view }: Editor, ydoc: Y.Doc, notify: ShowNotice): (() => void) =>
  watchRestores(ydoc, version => {
    const message = tr(`أُعيد المستند على جهاز آخر إلى النسخة «${nameOf(version)}».`)
    const writeHere = () => {
      const place = keepPosition(view.state, view.state.selection.head)
      return (words: string) => {
        const { state } = view
        const $at = state.doc.resolve(findPosition(state, place) ?? state.doc.content.size)
        view.dispatch(state.tr.setSelection(TextSelection.near($at, -1)).scrollIntoView())
        view.focus()
        typeKeys(view, words)
      }
    }
    const isInDocument = (target: Element) => view.dom.contains(target)
    tellInterrupted(ydoc, { message, isInDocument, writeHere }, notify)
  })

export function useRestoreNotice(editor: Editor | null, ydoc: Y.Doc, toast: ShowToast): void {
  useEffect(() => (editor ? watchVersions(editor, ydoc, toast) : undefined), [editor, ydoc, toast])
}
