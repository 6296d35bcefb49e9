// Writing a value into an update, for encoders that have their own way with texts and bytes.

import * as encoding from 'lib0/encoding'
import type { UpdateEncoderV1 } from 'yjs'

const TAG = { bytes: 116, list: 117, record: 118, text: 119 }

/** Writes what `writeAny` does, but all texts and bytes in the value pass the encoder's `writeString` and `writeBuf`. */
export function writeValue(encoder: UpdateEncoderV1, value: unknown): void {
  const { restEncoder } = encoder
  if (typeof value === 'string') {
    encoding.write(restEncoder, TAG.text)
    encoder.writeString(value)
  } else if (typeof value !== 'object' || !value) encoding.writeAny(restEncoder, value as null)
  else if (value instanceof Uint8Array) {
    encoding.write(restEncoder, TAG.bytes)
    encoder.writeBuf(value)
  } else if (Array.isArray(value)) {
    encoding.write(restEncoder, TAG.list)
    encoding.writeVarUint(restEncoder, value.length)
    for (let i = 0; i < value.length; i++) writeValue(encoder, value[i])
  } else {
    const keys = Object.keys(value)
    encoding.write(restEncoder, TAG.record)
    encoding.writeVarUint(restEncoder, keys.length)
    for (const key of keys) {
      encoder.writeString(key)
      writeValue(encoder, (value as Record<string, unknown>)[key])
    }
  }
}
