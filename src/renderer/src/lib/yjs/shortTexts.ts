// Makes Yjs write and read short texts faster.
//
// Every cell of a workbook or table is written with its key and the names of its fields, each through a `TextEncoder` and
// back through a `TextDecoder`. In a browser those calls cost more than all else that is done for the cell. Letters of one
// or two bytes, as Latin and Arabic ones are, need no encoder, and plain ASCII no decoder.

import { utf8TextDecoder } from 'lib0/string'
import { UpdateEncoderV1 } from 'yjs'
import { writeValue } from '../../../../common/sync'

const SHORT = 32

/** Their length takes one byte. Most formulas are no longer. */
const ONE_BYTE = 127

const { writeString } = UpdateEncoderV1.prototype

UpdateEncoderV1.prototype.writeString = function (text) {
  const { cbuf, cpos } = this.restEncoder
  const { length } = text
  if (length > ONE_BYTE || cpos + 2 * length >= cbuf.length) return writeString.call(this, text)
  let end = cpos + 1
  for (let i = 0; i < length; i++) {
    const code = text.charCodeAt(i)
    if (code > 0x7ff) return writeString.call(this, text)
    if (code > 0x7f) cbuf[end++] = 0xc0 | (code >> 6)
    cbuf[end++] = code > 0x7f ? 0x80 | (code & 0x3f) : code
  }
  const size = end - cpos - 1
  if (size > ONE_BYTE) return writeString.call(this, text)
  cbuf[cpos] = size
  this.restEncoder.cpos = end
}

UpdateEncoderV1.prototype.writeKey = UpdateEncoderV1.prototype.writeString

UpdateEncoderV1.prototype.writeAny = function (value) {
  writeValue(this, value)
}

const decoder = utf8TextDecoder as TextDecoder
const decode = decoder.decode.bind(decoder)

decoder.decode = (bytes, options) => {
  if (!(bytes instanceof Uint8Array) || bytes.length > SHORT) return decode(bytes, options)
  for (const byte of bytes) if (byte > 0x7f) return decode(bytes, options)
  return String.fromCharCode.apply(null, bytes as unknown as number[])
}
