// A document's whole state, encoded in turns. Pictures and videos make a document large, and copying them at once would
// hold up the edits of all other documents.

import { setImmediate as nextTurn } from 'node:timers/promises'
import * as encoding from 'lib0/encoding'
import * as Y from 'yjs'
import { writeValue } from '../../src/common/sync'

export interface WholeState {
  /** In bytes; a long text counts one for each character. */
  leastSize: number
  /** What `Y.encodeStateAsUpdate` gave when the state was taken, whatever the document has become since. */
  encode(): Promise<Uint8Array>
}

type Value = string | Uint8Array

const LONG = 4096
const TURN_BYTES = 1024 * 1024

/** Leaves out long values and notes their places. They can be read later: Yjs replaces values, and never changes one. */
class Outline extends Y.UpdateEncoderV1 {
  readonly gaps: { at: number; value: Value }[] = []

  override writeString(text: string): void {
    if (text.length < LONG) super.writeString(text)
    else this.#leaveOut(text)
  }

  override writeBuf(bytes: Uint8Array): void {
    if (bytes.length < LONG) super.writeBuf(bytes)
    else this.#leaveOut(bytes)
  }

  override writeAny(value: unknown): void {
    writeValue(this, value)
  }

  #leaveOut(value: Value): void {
    this.gaps.push({ at: encoding.length(this.restEncoder), value })
  }
}

/** The document must hold no pending updates: they would be left out. */
export function wholeState(ydoc: Y.Doc): WholeState {
  const encoder = new Outline()
  const outline = Y.encodeStateAsUpdateV2(ydoc, undefined, encoder)
  const { gaps } = encoder
  return {
    leastSize: gaps.reduce((sum, { value }) => sum + value.length, outline.length),
    encode: async () => (gaps.length ? filled(outline, gaps) : outline),
  }
}

async function filled(outline: Uint8Array, gaps: Outline['gaps']): Promise<Uint8Array> {
  let done = 0
  const pace = async (length: number) => {
    done += length
    if (done < TURN_BYTES) return
    done = 0
    await nextTurn()
  }

  const parts: Value[] = []
  let size = outline.length
  let from = 0
  for (const { at, value } of gaps) {
    const slices = slicesOf(value)
    let length = 0
    for (const slice of slices) {
      length += Buffer.byteLength(slice)
      await pace(slice.length)
    }
    const head = encoding.encode(encoder => encoding.writeVarUint(encoder, length))
    parts.push(...slicesOf(outline.subarray(from, at)), head, ...slices)
    size += head.length + length
    from = at
  }
  parts.push(...slicesOf(outline.subarray(from)))

  const state = new Uint8Array(size)
  let end = 0
  for (const part of parts) {
    if (typeof part === 'string') end += Buffer.from(state.buffer, end).write(part)
    else {
      state.set(part, end)
      end += part.length
    }
    await pace(part.length)
  }
  if (end !== size) throw new Error(`${end} of a state's ${size} bytes were written`)
  return state
}

/** A text is never cut between the two halves of a character. */
function slicesOf(value: Value): Value[] {
  const slices: Value[] = []
  for (let from = 0, to = 0; from < value.length; from = to) {
    to = from + TURN_BYTES
    if (typeof value === 'string' && (value.codePointAt(to - 1) ?? 0) > 0xffff) to++
    slices.push(typeof value === 'string' ? value.slice(from, to) : value.subarray(from, to))
  }
  return slices
}
