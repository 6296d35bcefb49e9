// A form's value is one, however many places show it: corrected in one of them, it reads so in all at once. There is one edit
// for them, which goes to the place where the value was typed last.

import { useCallback, useMemo, useRef } from 'react'
import type { PageContent, TextBlock } from '../model/analysis'
import { editOf, type PdfEdit, type TextEdit } from '../model/edits'
import { framed } from '../model/framed'
import { type PageBox, toPdfRect } from '../model/geometry'
import { retyped } from '../model/parts'
import { textEditOf } from './blockEdits'
import type { DrawingHolder, PdfPageProps } from './PdfPage'

type Shared = Pick<PdfPageProps, 'edits' | 'apply' | 'onTyping'>

const PLACE = '@' // between the edit's key and the line that shows it elsewhere

const keyOf = (key: string) => key.split(PLACE)[0]!

const isSameLine = (edit: TextEdit, { fieldName, field, fieldAt }: TextBlock) =>
  !!fieldName && edit.fieldName === fieldName && edit.field === field && edit.fieldAt === fieldAt

type OwnEdits = Pick<PdfPageProps, 'index' | 'edits' | 'values'>

interface SharingPage extends OwnEdits {
  content: PageContent
  box: PageBox
  canvas?: HTMLCanvasElement | null
}

/** The page's edits with those that its fields share with other places. `old`: their lines, as the page first had them. */
export function withSharedValues(
  { index, edits, values, content, box, canvas = null }: SharingPage,
  old = new Map<string, TextEdit>(),
): readonly PdfEdit[] {
  const { width } = box
  const others = content.texts.flatMap(block => {
    const value = values.find(edit => isSameLine(edit, block))
    const rect = toPdfRect(box, block)
    if (!value || editOf(edits, 'text', index, rect)) return []
    const line = old.get(block.id) ?? textEditOf(block, rect, { index, width, canvas, lines: content.texts })
    old.set(block.id, line)
    return framed({ ...retyped(line, value.text), key: `${value.key}${PLACE}${block.id}` }, width)
  })
  return others.length ? [...edits, ...others] : edits
}

/** As `withSharedValues`, once the page was read; the same list as long as nothing on the page changes. */
export function useShownEdits(
  { index, edits, values }: OwnEdits,
  content: PageContent | null,
  box: PageBox | null,
  holder: DrawingHolder,
): readonly PdfEdit[] {
  const old = useRef(new Map<string, TextEdit>()) // the next drawing leaves these lines out
  return useMemo(() => {
    if (!content || !box || !values.length) return edits
    const canvas = holder.current?.querySelector('canvas')
    return withSharedValues({ index, edits, values, content, box, canvas }, old.current)
  }, [index, edits, values, content, box, holder])
}

export function useSharedValues(
  { index, edits, values, apply, onTyping }: PdfPageProps,
  content: PageContent | null,
  box: PageBox | null,
  holder: DrawingHolder,
): Shared {
  return {
    edits: useShownEdits({ index, edits, values }, content, box, holder),
    apply: useCallback(
      (key: string, edit: PdfEdit | null) => apply(keyOf(key), edit && { ...edit, key: keyOf(key) }),
      [apply],
    ),
    onTyping: useCallback(
      (line: PdfEdit | null) => onTyping(line && { ...line, key: keyOf(line.key) }),
      [onTyping],
    ),
  }
}
